// Where an editor's frame hangs on its page, and its lines in it, in points of the page's reading frame.
import type { PlannedLine } from '../../../../shared/operations/text';
import type { Point, Rect } from '../../../../shared/pageSpaces';
import { growthAnchor, growthBox, type GrowthAnchor } from '../../../../shared/text/growth';
import { inverse, transformRect } from '../../../geometry';
import { growsAlongLine, type TextSession } from '../session/TextSession';
import { placedLines, rowsOf, type ShownLine } from './shownLines';

export interface FrameGeometry {
  anchor: GrowthAnchor;
  /** The point that stays put: on the first baseline, so that the letters stand where the page has them in any font. */
  at: Point<'layout'>;
  /** Of a fixed frame; of a growing one, the widest that it may become. */
  width: number;
  grows: boolean;
}

type FramedSession = Pick<
  TextSession,
  'paragraph' | 'box' | 'toPage' | 'grow' | 'width' | 'frame' | 'alignment' | 'style' | 'leading' | 'content' | 'baseline'
>;

export function frameBox({ paragraph, box, toPage }: Pick<TextSession, 'paragraph' | 'box' | 'toPage'>): Rect<'layout'> {
  return paragraph?.layoutBBox ?? transformRect(inverse(toPage), box!.bbox);
}

export function frameGeometry(session: FramedSession): FrameGeometry {
  const { paragraph, grow, alignment, style, baseline } = session;
  const [ownLeft, top, ownRight] = frameBox(session);
  const [left, right] = session.frame ?? [ownLeft, ownRight];
  const y = baseline ?? top + style.size;
  if (!grow || !growsAlongLine(session))
    return { anchor: 'left', at: [left, y], width: session.width ?? right - left, grows: false };
  const anchor = growthAnchor(alignment, paragraph?.direction ?? 'ltr');
  if (session.frame) return { anchor, at: [left + heldShare(session) * (right - left), y], width: right - left, grows: true };
  const { at, width } = growthBox(grow, anchor);
  return { anchor, at: [at, y], width, grows: true };
}

/** Where on a line its alignment holds it, from 0 to 1 along it. */
export function heldShare({ alignment, paragraph }: Pick<TextSession, 'alignment' | 'paragraph'>): number {
  return { left: 0, centre: 0.5, right: 1 }[growthAnchor(alignment, paragraph?.direction ?? 'ltr')];
}

/** Takes over how the engine sets the session's text. */
export function placeLines(session: FramedSession, planned: PlannedLine[]): { lines: ShownLine[]; baseline?: number } {
  const { content, leading } = session;
  const { at, width, grows } = frameGeometry(session);
  const share = heldShare(session);
  const heldAt = at[0] + (grows ? 0 : share * width);
  const lines = placedLines(planned, content.text, leading, (x, own) => x + share * own - heldAt);
  const rowsAbove = rowsOf(content.text, lines).findIndex(({ line }) => line !== undefined);
  return { lines, baseline: planned[0] && planned[0].baseline - rowsAbove * leading };
}
