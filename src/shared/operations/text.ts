// Arguments and results of the operations on paragraphs.
import type { OpResult } from '../documents';
import type { Matrix, Point, QuarterTurn, Rect } from '../pageSpaces';
import type { GrowthRoom } from '../text/growth';
import type { Alignment, Paragraph, TextStyle } from '../text/paragraphs';
import type { OnDocument, OnPage } from './core';

export interface PageFont {
  key: string;
  baseName: string;
  bold: boolean;
  italic: boolean;
}

export interface PageParagraphs {
  /** The document's revision, at which the page was read. */
  revision: number;
  paragraphs: Paragraph[];
  fonts: PageFont[];
  userToPage: Matrix<'user', 'shown'>;
  rotate: QuarterTurn;
  layoutToPage: Matrix<'layout', 'shown'>;
}

export interface TextSpan {
  text: string;
  style?: Partial<TextStyle>;
}

export interface NewTextBox {
  bbox: Rect<'shown'>;
  /** It grows along its line, instead of wrapping at its width. */
  autoWidth: boolean;
  /** A point of the first baseline. Without it, the baseline lies one text size below the top. */
  baseline?: Point<'shown'>;
}

/** Names a paragraph or a new box. The other optional fields are sent only when the user changed them. */
export interface TextEditRequest extends OnPage {
  paragraphId?: string;
  box?: NewTextBox;
  expectedRevision: number;
  spans: TextSpan[];
  style?: Partial<TextStyle>;
  width?: number;
  alignment?: Alignment;
  leading?: number;
}

export interface TextMoveResult extends OpResult {
  notices: string[];
}

export interface TextCommitResult extends OpResult {
  /** 1: corrected in place, in its own font but for words with letters that it lacks. 2: set anew as a text box. */
  tier: 1 | 2;
  notices: string[];
  overlap: boolean;
  paragraphId?: string;
  lineCount: number;
  elapsedMs: number;
}

/** The document's own font, one of this computer, or one that comes with the app. */
export type FontSource = 'original' | 'system' | 'bundled';

/** A line as it will stand on the page. Lengths are points in layout space. */
export interface PlannedLine {
  /** Its stretch of the request's joined text, without the break that ends it. */
  start: number;
  end: number;
  x: number;
  width: number;
  baseline: number;
}

export interface FontPlan {
  /** The edit stays in place. Then there are no fonts, and notices only where a word has letters that its font lacks. */
  kept: boolean;
  /** How the engine breaks and places the text; the editor shows just that. */
  lines?: PlannedLine[];
  /** In layout space, the x between which the lines were aligned, when that was asked for. */
  frame?: [left: number, right: number];
  /** `fontKey` is empty for text that names no font of the page. `wanted` is the family of its style. */
  fonts: { fontKey: string; wanted: string; family: string; source: FontSource }[];
  notices: string[];
}

export interface PreviewFace {
  source: FontSource;
  fontKey: string;
  family: string;
  bytes: Uint8Array<ArrayBuffer>;
  bold: boolean;
  italic: boolean;
}

export interface TextPreview {
  /** The page as shown, without the paragraph; and its size in pixels. */
  png: Uint8Array<ArrayBuffer>;
  width: number;
  height: number;
  /** What the picture shows. */
  area: Rect<'shown'>;
  faces: PreviewFace[];
  notices: string[];
  elapsedMs: number;
  /** When the paragraph grows along its line. */
  grow?: GrowthRoom;
}

export interface SystemFont {
  family: string;
  /** As the system names it: "Bold Italic". */
  style: string;
  bytes: Uint8Array | ArrayBuffer;
}

export interface ParagraphsOnPage extends OnPage {
  paragraphIds: string[];
  /** The ids of objects that are selected with them, and change by themselves: with the text in them. Other underlines go along. */
  objectIds?: string[];
}

export interface TextOperations {
  'text.paragraphs'(args: OnPage): PageParagraphs;
  /** Answers how many faces the worker now holds. */
  /** The first letter that no font at hand can draw in a form field or on a redaction box. */
  'text.lacking'(args: OnDocument & { text: string }): string | null;
  'text.registerFonts'(args: OnDocument & { fonts: SystemFont[] }): { registered: number };
  /** `scale` is pixels a point, from 0.25 to 4. With `area`, only that part of the page is drawn. */
  'text.preview'(args: OnPage & { paragraphId: string; scale?: number; area?: Rect<'shown'> }): TextPreview;
  'text.commit'(args: TextEditRequest): TextCommitResult;
  /** How the edit would be set: where its lines end, and in which fonts. */
  'text.fonts'(args: TextEditRequest): FontPlan;
  /** The room of a new box of automatic width. */
  'text.room'(args: OnPage & { bbox: Rect<'shown'>; size?: number }): GrowthRoom;
  /** A matrix that only scales sets the one paragraph anew at another width; any other moves the paragraphs. */
  'text.transform'(args: ParagraphsOnPage & { matrix: Matrix<'page'> }): TextMoveResult | TextCommitResult;
  'text.delete'(args: ParagraphsOnPage): OpResult;
}
