// Where an editor's frame hangs on its page, in points of the page's reading frame.
import type { Point, Rect } from '../../../../shared/pageSpaces';
import { growthAnchor, growthBox, type GrowthAnchor } from '../../../../shared/text/growth';
import type { Paragraph } from '../../../../shared/text/paragraphs';
import { inverse, transformRect } from '../../../geometry';
import { growsAlongLine, type TextSession } from '../session/TextSession';
import { editorLines } from './paragraphContent';

export interface FrameGeometry {
  anchor: GrowthAnchor;
  /** The point that stays put: on the first baseline, so that the letters stand where the page has them in any font. */
  at: Point<'layout'>;
  /** Of a fixed frame; of a growing one, the widest that it may become. */
  width: number;
  grows: boolean;
}

export function frameBox({ paragraph, box, toPage }: TextSession): Rect<'layout'> {
  return paragraph?.layoutBBox ?? transformRect(inverse(toPage), box!.bbox);
}

function firstBaseline(paragraph: Paragraph): number {
  const emptyLines = editorLines(paragraph).findIndex(line => line !== undefined);
  return paragraph.lines[0]!.layoutBaseline - emptyLines * paragraph.leading;
}

export function frameGeometry(session: TextSession): FrameGeometry {
  const { paragraph, grow, alignment, style } = session;
  const [left, top, right] = frameBox(session);
  const baseline = paragraph ? firstBaseline(paragraph) : top + style.size;
  if (!grow || !growsAlongLine(session))
    return { anchor: 'left', at: [left, baseline], width: session.width ?? right - left, grows: false };
  const anchor = growthAnchor(alignment, paragraph?.direction ?? 'ltr');
  const { at, width } = growthBox(grow, anchor);
  return { anchor, at: [at, baseline], width, grows: true };
}
