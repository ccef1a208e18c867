// One open editor: a paragraph or a new box, and all that the person has done to it and not yet applied.
import type { OnPage } from '../../../../shared/operations/core';
import type { NewTextBox, PageFont } from '../../../../shared/operations/text';
import type { Matrix, Point } from '../../../../shared/pageSpaces';
import type { GrowthRoom } from '../../../../shared/text/growth';
import type { Alignment, Paragraph, TextStyle } from '../../../../shared/text/paragraphs';
import type { PageGeometry } from '../../../host/types';
import type { KeysAhead } from '../../../viewer/edit-overlay/KeysAhead';
import type { ShownLine, TypedEdit } from '../editor/shownLines';
import type { Marks, StyledText, TextRange } from '../editor/styledText';
import type { EditHistory, TextSurface } from '../editor/TextSurface';
import type { CoverPicture } from './coverPicture';

/** Whether what is typed and clicked in it now is its own. */
export const isReady = ({ editing, keys }: TextSession) => editing && keys.isOver;

/** By `swapKey`, the fonts that the edit will get. With `keepsOwn` some of the text stays in the document's font. */
export type FontSwap = Record<string, { names: string[]; keepsOwn: boolean }>;

export interface TextSession extends OnPage {
  page: PageGeometry;
  /** As it was when the editor opened. Either this or `box` is there. */
  paragraph?: Paragraph;
  box?: NewTextBox;
  toPage: Matrix<'layout', 'shown'>;
  grow?: GrowthRoom;
  /** Of the click that opened it, until the caret stands there. */
  point?: Point<'page'>;
  preview?: CoverPicture;
  fonts: PageFont[];
  /** By font key, the name of the face that was made from the document's own font. */
  faces: Record<string, string>;

  /** The truth about the text: the editor only shows it. */
  content: StyledText;
  /** How the engine sets it. Without any, the browser breaks the text. */
  lines: ShownLine[];
  /** What was typed, so that an answer to an older text can follow. Begun anew by any other change. */
  edits: TypedEdit[];
  /** Of the first row, in layout space; of a new box, from the engine's first answer on. */
  baseline?: number;
  /** Its own, for as long as it is open, also out of sight. */
  readonly history: EditHistory;
  /** The content at the start. */
  readonly original: StyledText;
  /** The last stretch that was selected, since a field of the inspector takes the selection away. */
  savedRange?: TextRange;
  /** How the next letter will look, while the caret stays there. */
  typing?: { at: number; marks: Marks };
  style: TextStyle;
  alignment: Alignment;
  leading: number;
  /** What was typed before it was there, and comes first. */
  readonly keys: KeysAhead;
  /** Once the width grip was used. */
  width?: number;
  /** The x between which the engine aligns the text, once that was asked for. */
  frame?: [left: number, right: number];
  /** While it is dragged. */
  offset?: Point<'shown'>;

  dirty: boolean;
  /** False while it is being applied. */
  editing: boolean;
  notice?: string;
  swap?: FontSwap;
  /** The engine's notices that were shown. */
  told: Set<string>;
  /** While it is on the screen. */
  surface?: TextSurface;
  /** Settles once its caret stands; with nothing when it was closed before. */
  readonly shown: PromiseWithResolvers<TextSurface | undefined>;
  /** After a save, the editor that comes in its place, once it has what was typed meanwhile. */
  next?: Promise<TextSession | undefined>;

  /** Applies and closes it. False when that failed: it is still open then, and the person was told. */
  commit(): Promise<boolean>;
  /** Frees what it holds. */
  release(): void;
}

/** An editor whose page has gone out of view doesn't appear. */
const LONGEST_WAIT_MILLISECONDS = 5000;

export function whenShown({ shown }: TextSession): Promise<TextSurface | undefined> {
  const tooLate = new Promise<undefined>(resolve => setTimeout(resolve, LONGEST_WAIT_MILLISECONDS));
  return Promise.race([shown.promise, tooLate]);
}

/** Text of one font of the page may have been given several families. */
export function swapKey({ fontKey = '', family = '' }: Pick<TextStyle, 'fontKey' | 'family'>): string {
  return `${fontKey}/${family}`;
}

/** Whether it gets wider with its text, instead of wrapping. */
export function growsAlongLine({ grow, width, box }: Pick<TextSession, 'grow' | 'width' | 'box'>): boolean {
  return grow !== undefined && width === undefined && box?.autoWidth !== false;
}

/** Marks the notices as told, and answers those that were not, as one text. */
export function untold({ told }: TextSession, notices: string[]): string {
  const fresh = notices.filter(notice => !told.has(notice));
  for (const notice of fresh) told.add(notice);
  return fresh.join(' ');
}
