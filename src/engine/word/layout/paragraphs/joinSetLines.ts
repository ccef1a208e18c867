// Joins the lines of a wrapped paragraph that is centred or set against its far edge.
import type { Alignment } from '../../../../shared/text/paragraphs';
import type { LayoutBand, Span, WordParagraph } from '../../../../shared/word/pageLayout';
import { isParagraph } from '../../measures/blocks';
import { middleX, width } from '../../measures/boxes';
import { isNear, spread } from '../../measures/numbers';
import { hasInk } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';
import { emsToSpare, endOf, farAligned, isPlainText, lineAlign, lineSize, lookKey, meanStep, remake } from './lineMeasures';

/** Changes the band. */
export function joinSetLines({ blocks, column }: LayoutBand, areaOf: (column: number) => Span, nextId: NextId): void {
  // The index stays put after a join, so the grown paragraph is tried against the next block and
  // can take in line after line.
  for (let index = 0; index + 1 < blocks.length;) {
    const [above, below] = [blocks[index]!, blocks[index + 1]!];
    const arePair = isParagraph(above) && isParagraph(below) && column[index] === column[index + 1];
    if (!arePair || !goesOn(above, below, areaOf(column[index]!))) {
      index++;
      continue;
    }
    const lines = [...above.lines, ...below.lines];
    // `goesOn` has already found an alignment for `above`, and both paragraphs have lines, so
    // `meanStep` never divides by zero here.
    blocks.splice(index, 2, { ...remake(above, lines, nextId()), align: setAlignment(above)!, leading: meanStep(lines) });
    // `column` runs parallel to `blocks`: without this, later blocks would be looked up in the
    // wrong column.
    column.splice(index + 1, 1);
  }
}

function setAlignment(paragraph: WordParagraph): Alignment | undefined {
  const { lines, rtl, side, marker, tabs } = paragraph;
  if (!isPlainText(paragraph) || side || marker || tabs) return undefined;
  const align = lineAlign(paragraph);
  if (align === 'centre' || align === farAligned(rtl)) return align;
  // Several lines taken for justified count as set against the far edge when their ends differ by
  // at most 1.
  const endsLineUp = align === 'justified' && lines.length > 1 && spread(lines.map(line => endOf(line, rtl))) <= 1;
  return endsLineUp ? farAligned(rtl) : undefined;
}

function goesOn(above: WordParagraph, below: WordParagraph, [x0, x1]: Span): boolean {
  const { rtl, leading } = above;
  const align = setAlignment(above);
  if (!align || align !== setAlignment(below) || rtl !== below.rtl) return false;

  const [last, first] = [above.lines.at(-1)!, below.lines[0]!];
  const size = lineSize(last);
  const step = first.baseline - last.baseline;
  // At size 10 the step must lie between 9 and 16. Only a paragraph of several lines has a leading
  // to compare with.
  if (step < 0.9 * size || step > 1.6 * size || (above.lines.length > 1 && !isNear(step, leading, 0.15 * leading))) return false;

  const isCentred = align === 'centre';
  const linesUp = isCentred
    ? isNear(middleX(last.bbox), middleX(first.bbox), 1.5)
    : isNear(endOf(last, rtl), endOf(first, rtl), 1);
  const roomBefore = rtl ? x1 - last.bbox[2] : last.bbox[0] - x0;
  // A line that had ample room for the next word ended on purpose. With 30 free, a word 15 wide
  // and size 10, (30 - 15) / 10 - 0.28 = 1.22 ems, so the lines join. Without a word to measure,
  // Infinity keeps them apart.
  const spare = emsToSpare(isCentred ? x1 - x0 - width(last.bbox) : roomBefore, last, first) ?? Infinity;
  return linesUp && spare <= 2 && lookKey(last.runs.find(hasInk)) === lookKey(first.runs.find(hasInk));
}
