// How a paragraph of one line goes on once it needs a second: as the text around it does.
import { clustersOf } from '../../paragraphs/lineText';
import { isItemStart } from '../../paragraphs/listMarkers';
import type { PageLine, PageParagraph } from '../../paragraphs/runs';

/** Of the text size: 12 points aren't 11.5, but are 11.96, as converters leave them. */
const SAME_SIZE = 0.03;
/** In text sizes, about a third of a page: paragraphs that stand further above or below tell nothing of this one's steps. */
const REACH = 20;
/** In points: the later lines of such items begin below their numbers. */
const SAME_START = 1;

export function withNextLines(paragraphs: readonly PageParagraph[]): PageParagraph[] {
  // The parts of a formula stand closer than lines.
  const isText = ({ lines }: PageParagraph) => lines.length > 1 && lines.every(({ text }) => /[\p{L}\p{N}]/u.test(text));
  const longer = paragraphs.filter(paragraph => isText(paragraph) && !paragraph.boxTag && !paragraph.turned);
  const itemsGoOnBelowNumber = goOnBelowNumber(longer);
  return paragraphs.map(paragraph => {
    const { lines, boxTag, turned, direction } = paragraph;
    if (lines.length !== 1 || boxTag || turned) return paragraph;
    const leading = nearestLeading(paragraph, longer) ?? paragraph.leading;
    const belowText = itemsGoOnBelowNumber ? undefined : textStart(lines[0]!);
    const hangingIndent = direction === 'ltr' ? (usualInset(paragraph, longer) ?? belowText) : undefined;
    return { ...paragraph, leading, ...(hangingIndent && { hangingIndent }) };
  });
}

function nearestLeading({ layoutBBox: box, dominantStyle }: PageParagraph, longer: readonly PageParagraph[]): number | undefined {
  const { size } = dominantStyle;
  let [nearest, found] = [REACH * size, undefined as number | undefined];
  for (const { layoutBBox: other, dominantStyle, leading } of longer) {
    const distance = Math.max(0, other[1] - box[3], box[1] - other[3]);
    if (distance > nearest || Math.abs(dominantStyle.size - size) > SAME_SIZE * size) continue;
    [nearest, found] = [distance, leading];
  }
  return found;
}

/** How longer items of the same kind go on: in contracts, "(a)" may hang where "4." doesn't. Below zero, further out than they begin. */
function usualInset({ layoutBBox: [left], dominantStyle: { size }, text }: PageParagraph, longer: readonly PageParagraph[]) {
  const alike = longer.filter(
    ({ direction, dominantStyle, lines }) =>
      direction === 'ltr' &&
      Math.abs(dominantStyle.size - size) <= SAME_SIZE * size &&
      Math.abs(lines[0]!.layoutBBox[0] - left) <= SAME_START,
  );
  const kind = numberKind(text);
  const ofKind = kind ? alike.filter(other => numberKind(other.text) === kind) : [];
  const insets = (ofKind.length > 0 ? ofKind : alike).map(
    ({ lines: [first, second] }) => second!.layoutBBox[0] - first!.layoutBBox[0],
  );
  const usual = insets.sort((a, b) => a - b)[insets.length >> 1] ?? 0;
  return ofKind.length > 0 || usual < -SAME_START ? usual : undefined;
}

/** Nothing for what is no item. */
function numberKind(text: string): string {
  const [number = ''] = text.trim().split(/\s/, 1);
  return isItemStart(number) ? number.replace(/\p{L}+/gu, 'a').replace(/\d+/g, '1') : '';
}

function goOnBelowNumber(longer: readonly PageParagraph[]): boolean {
  const items = longer.filter(({ direction, lines }) => direction === 'ltr' && textStart(lines[0]!) !== undefined);
  const below = items.filter(({ lines: [first, second] }) => second!.layoutBBox[0] <= first!.layoutBBox[0] + SAME_START);
  return 2 * below.length > items.length;
}

/** Of an item, how far from its line's start the text behind the number begins. Many programs write both in one run. */
function textStart({ runs, text }: PageLine): number | undefined {
  const [lead, number] = /^\s*(\S{1,10})\s+(?=\S)/.exec(text) ?? [];
  if (!lead || !isItemStart(number!)) return undefined;
  const drawn = clustersOf(runs).filter(cluster => cluster.text.trim());
  let letters = number!.length;
  const first = drawn.find(cluster => (letters -= cluster.text.trim().length) < 0);
  return first && first.start - drawn[0]!.start;
}
