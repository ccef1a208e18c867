// Cuts paragraphs so that every list item starts one, and gives each item its marker.
import type { ListMarker, WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { middleY, overlapX, type Boxed } from '../../../base/boxes';
import { best, isNear } from '../../../base/numbers';
import { standLevel } from '../../measures/rows';
import { lineText } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';
import { ownedLines, type OwnedLine } from '../pageWork';
import {
  byBaseline,
  cutParagraph,
  endOf,
  isPlainText,
  lineSize,
  remake,
  startAligned,
  startOf,
} from '../paragraphs/lineMeasures';
import { countsItem, loneSign, signAt, type LineSign } from './signs';

/** For a line, the small shape that is drawn in front of it, and the sign that looks like it. */
export type DrawnBullets = Map<WordLine, Boxed & { text: string }>;

/** In text sizes, above the baseline. */
const HIGHEST_DOT = 0.6;

const startEdge = ({ bbox }: Boxed, rtl: boolean) => bbox[rtl ? 2 : 0];

export function markers(paragraphs: WordParagraph[], drawnBullets: DrawnBullets, nextId: NextId): WordParagraph[] {
  const list = [...paragraphs];
  attachLoneSigns(list, nextId);
  attachDrawnBullets(list, drawnBullets, nextId);
  const items = list.flatMap(paragraph => splitItems(paragraph, nextId));

  const weak = new Set<WordParagraph>();
  const marked = items.map(item => {
    const found = !item.marker && item.lines[0] && signAt(item.lines[0]);
    const marker = found && markerOf(item, found);
    if (!marker) return item;
    const made = { ...item, marker };
    if (found.isWeak) weak.add(made);
    return made;
  });
  return marked.map(item => (weak.has(item) && !isConfirmed(item, weak, marked) ? { ...item, marker: undefined } : item));
}

/** A sign that stands in a paragraph of its own becomes the marker of the nearest line behind it. */
function attachLoneSigns(list: WordParagraph[], nextId: NextId): void {
  const lone = new Set(list.filter(loneSign));
  for (const alone of [...lone].sort((a, b) => byBaseline(a.lines[0]!, b.lines[0]!))) {
    const sign = loneSign(alone)!;
    const reach = Math.max(4 * alone.size, 36);
    const { baseline } = alone.lines[0]!;
    const middle = middleY(alone.bbox);
    // A small dot is raised to the middle of its line's letters. Word sets it as large as them, which needs room.
    const isLevel = (line: WordLine) =>
      standLevel(line.baseline, baseline, alone.size) ||
      (sign.kind === 'bullet' &&
        middle < line.baseline &&
        middle > line.baseline - HIGHEST_DOT * lineSize(line) &&
        startOf(line, line.rtl) - startOf(alone, line.rtl) > lineSize(line));
    const gapTo = ({ line, paragraph: { rtl } }: OwnedLine) => startOf(line, rtl) - endOf(alone, rtl);

    const texts = list.filter(other => other.lines.some(isLevel) && !lone.has(other) && isPlainText(other));
    const candidates = ownedLines(texts)
      .filter(({ line, paragraph }) => isLevel(line) && !(paragraph.marker && paragraph.lines[0] === line))
      .filter(candidate => gapTo(candidate) >= -0.5 && gapTo(candidate) <= reach);
    const nearest = best(candidates, candidate => -gapTo(candidate));
    if (!nearest || !countsItem(sign, lineText(nearest.line))) continue;

    const { rtl } = nearest.paragraph;
    const marker = { ...sign, x: startEdge(alone, rtl), textX: startEdge(nearest.line, rtl) };
    cutBefore(list, nearest, nextId, owner => ({ ...asItem(owner), marker, numberStop: undefined }));
    list.splice(list.indexOf(alone), 1);
  }
}

function attachDrawnBullets(list: WordParagraph[], drawnBullets: DrawnBullets, nextId: NextId): void {
  for (const [line, { bbox, text }] of [...drawnBullets].sort(([a], [b]) => byBaseline(a, b))) {
    const paragraph = list.find(({ lines }) => lines.includes(line));
    if (!paragraph) continue;
    const { rtl } = paragraph;
    const marker: ListMarker = { kind: 'bullet', text, x: startEdge({ bbox }, rtl), textX: startEdge(line, rtl) };
    cutBefore(list, { line, paragraph }, nextId, owner => ({ ...asItem(owner), marker: owner.marker ?? marker }));
  }
}

/** Without its sign, a single line may stand in the middle of its cell by chance. */
const asItem = (owner: WordParagraph): WordParagraph =>
  owner.lines.length === 1 && owner.align === 'centre' ? { ...owner, align: startAligned(owner.rtl) } : owner;

/** In the list, the paragraph that now begins with the line becomes what `change` makes of it. */
function cutBefore(
  list: WordParagraph[],
  { line, paragraph }: OwnedLine,
  nextId: NextId,
  change: (owner: WordParagraph) => WordParagraph,
): void {
  const index = paragraph.lines.indexOf(line);
  const before = index > 0 ? [remake(paragraph, paragraph.lines.slice(0, index), nextId())] : [];
  const owner = index > 0 ? remake(paragraph, paragraph.lines.slice(index), nextId()) : paragraph;
  list.splice(list.indexOf(paragraph), 1, ...before, change(owner));
}

function splitItems(paragraph: WordParagraph, nextId: NextId): WordParagraph[] {
  const { lines, rtl } = paragraph;
  if (lines.length < 2 || !isPlainText(paragraph)) return [paragraph];
  const signs = lines.map(signAt);
  const starts = lines.map(line => startOf(line, rtl));

  function areAlike(a: number, b: number): boolean {
    const [one, other] = [signs[a]?.sign, signs[b]?.sign];
    if (!one || one.kind !== other?.kind || !isNear(starts[a]!, starts[b]!, 2)) return false;
    return one.kind === 'bullet' ? one.text === other.text : one.pattern === other.pattern;
  }
  const isNextItem = (index: number) => areAlike(0, index) || (signs[index]?.sign.kind === 'bullet' && !signs[index].isWeak);
  return cutParagraph(paragraph, (_line, _above, index) => isNextItem(index), nextId);
}

function markerOf(item: WordParagraph, { sign, length }: LineSign): ListMarker {
  const { rtl, lines, numberStop, size } = item;
  const after = rtl ? undefined : textAfterSign(lines[0]!, length);
  const x = startEdge(lines[0]!, rtl);
  const usualRoom = (sign.kind === 'number' ? 1.6 : 1.2) * size;
  const stop = !rtl && numberStop !== undefined ? item.bbox[0] + numberStop : lines[1] && startEdge(lines[1], rtl);
  return { ...sign, x, textX: after ?? stop ?? (rtl ? x - usualRoom : x + usualRoom), strip: length };
}

/** Where the first letter stands that follows `length` characters, if that is known. */
function textAfterSign({ runs }: WordLine, length: number): number | undefined {
  let offset = length;
  for (const [index, { text, xs }] of runs.entries()) {
    if (offset <= text.length) {
      const letter = text.slice(offset).search(/\S/);
      if (letter < 0) return runs[index + 1]?.x0;
      return xs?.length === text.length ? xs[offset + letter] : undefined;
    }
    offset -= text.length;
  }
}

/** A weak sign needs another like it at the same place, or a list item just above. */
function isConfirmed(item: WordParagraph, weak: Set<WordParagraph>, items: WordParagraph[]): boolean {
  const { text, x, textX } = item.marker!;
  if (text === 'o' && textX - x < 0.95 * item.size) return false;
  if ([...weak].some(other => other !== item && other.marker!.text === text && isNear(other.marker!.x, x, 2))) return true;

  const top = item.bbox[1];
  const endsJustAbove = ({ bbox }: Boxed) =>
    bbox[3] <= top + 1 && top - bbox[3] <= 2 * item.size && overlapX(bbox, item.bbox) > 0;
  const above = best(items.filter(endsJustAbove), ({ bbox }) => bbox[3]);
  return above?.marker !== undefined && !weak.has(above);
}
