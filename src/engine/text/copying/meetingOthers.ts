// Tells whether an edited paragraph, once its lines are broken, runs into the text around it.
import { standsBelow } from '../editing/overlap';
import { isBlankLine, type PageParagraph } from '../../paragraphs/runs';
import type { Flow, FlownLine } from './flowLines';
import type { EditedParagraph } from './paragraphRoom';
import { turnedEnds } from './readingSpace';

/** In leadings: paragraphs that stand further apart are told from each other by that. */
const LEAST_APART = 1.1;
/** In text sizes: how far apart the baselines of one line may lie, and by how much letters that meet may reach into each other. */
const [SAME_LINE, ON_TEXT] = [0.5, 0.2];
/** Of the text size: other text is never read as one with this. */
const SAME_SIZE = 0.15;

/** In layout space. */
interface LinePlace {
  baseline: number;
  ends: [left: number, right: number];
}

/** Whether more of its lines lie on other text than did before. */
export function runsIntoText({ paragraph, paragraphs }: EditedParagraph, { lines }: Flow): boolean {
  const others = paragraphs.filter(other => other !== paragraph && !other.lines.every(isBlankLine));
  const { size } = paragraph.dominantStyle;
  const onText = (places: LinePlace[]) => places.filter(place => liesOnText(place, others, size)).length;
  const before = paragraph.lines.map(({ layoutBaseline, ends }) => ({ baseline: layoutBaseline, ends }));
  return onText(lines.map(line => placeOf(paragraph, line))) > onText(before);
}

/** The same, or whether it has grown down to something else. */
export function meetsOthers(edited: EditedParagraph, flow: Flow): boolean {
  if (runsIntoText(edited, flow)) return true;
  const { model, paragraph } = edited;
  const before = edited.lines.at(-1)!.baseline;
  const { baseline } = flow.lines.at(-1)!;
  if (baseline <= before + 0.5) return false;
  const [left, right] = [Math.min(...flow.lines.map(line => line.left)), Math.max(...flow.lines.map(line => line.right))];
  const { ends: sides } = placeOf(paragraph, { baseline, left, right });
  const { size } = paragraph.dominantStyle;
  return (
    standsBelow(model, paragraph, { from: paragraph.layoutBBox[3], sides, lastBaseline: baseline, size }) ||
    takesDistance(edited, [before, baseline], sides)
  );
}

function placeOf(
  { direction }: PageParagraph,
  { baseline, left, right }: Pick<FlownLine, 'baseline' | 'left' | 'right'>,
): LinePlace {
  return { baseline, ends: turnedEnds([left, right], direction === 'rtl') };
}

/** Words set in a frame stand in a gap of the line, and the next column begins behind it. */
function liesOnText({ baseline, ends: [start, end] }: LinePlace, others: readonly PageParagraph[], size: number): boolean {
  return others.some(({ lines }) =>
    lines.some(
      ({ layoutBaseline, ends: [left, right] }) =>
        Math.abs(layoutBaseline - baseline) < SAME_LINE * size && Math.min(end, right) - Math.max(start, left) > ON_TEXT * size,
    ),
  );
}

/** What stood apart below would be read as one with this text, and could not be told from it again. */
function takesDistance(
  { paragraph, paragraphs }: EditedParagraph,
  [before, now]: [number, number],
  [left, right]: LinePlace['ends'],
): boolean {
  const { size } = paragraph.dominantStyle;
  const least = LEAST_APART * paragraph.leading;
  const isSameText = (other: PageParagraph) =>
    other !== paragraph && Math.abs(other.dominantStyle.size - size) <= SAME_SIZE * size;
  return paragraphs
    .filter(isSameText)
    .some(({ lines }) =>
      lines.some(
        ({ layoutBaseline: next, layoutBBox: box }) =>
          next - before > least && next > now && next - now <= least && box[0] < right && box[2] > left,
      ),
    );
}
