// Finds the headings, and gives them up to three levels by their sizes.
import type { PageLayout, WordBlock, WordParagraph, WordRun } from '../../../shared/word/pageLayout';
import { colourGap } from '../../base/colours';
import { largest, toHalfPoints } from '../../base/numbers';
import { blocksOf, isParagraph, isRowOfTexts, withMarkerAsText } from '../measures/blocks';
import { hasLetters, inkCount, paragraphText, runsOf, wordCount, wordsIn } from '../measures/texts';

export type WordLook = Pick<WordRun, 'size' | 'font' | 'lineHeight' | 'bold' | 'color'>;

const MONEY_OR_SHARE = /[£$€¥] ?\d|\d[\d,.]* ?[%£€]/;

const letteredRuns = (paragraph: WordParagraph) => runsOf(paragraph).filter(hasLetters);
const sizeOf = (paragraph: WordParagraph) => largest(letteredRuns(paragraph).map(run => run.size));

export function lookOf({ size, font, lineHeight, bold, color }: WordRun): WordLook {
  return { size: toHalfPoints(size), font, lineHeight, bold, color };
}

/** Marks the headings, and answers the look of each level's first. */
export function headings(pages: PageLayout[], body: WordLook): WordLook[] {
  const found = pages.flatMap(page => headingsIn(blocksOf(page), body));
  const sizes = [...new Set(found.map(heading => toHalfPoints(sizeOf(heading))))].sort((a, b) => b - a);

  const looks: WordLook[] = [];
  for (const paragraph of found) {
    const size = toHalfPoints(sizeOf(paragraph));
    const level = Math.min(sizes.indexOf(size), 2);
    const { runs } = paragraph.lines[0]!;
    looks[level] ??= { ...lookOf(runs.find(hasLetters) ?? runs[0]!), size };
    Object.assign(paragraph, withMarkerAsText(paragraph), { heading: level + 1, numberStop: undefined });
  }
  return looks;
}

/** Also those of texts that stand side by side, but not what heads the column of a table. */
function headingsIn(blocks: WordBlock[], body: WordLook): WordParagraph[] {
  const flow = blocks.filter(block => !isParagraph(block) || (!block.side && !block.isContinuation && block.lines.length > 0));
  return flow.flatMap((block, index) => {
    if (isParagraph(block)) {
      const isItem = countsOn(flow[index - 1], block) || countsOn(block, flow[index + 1]);
      return !isItem && isHeading(block, flow[index + 1], body) ? [block] : [];
    }
    return block.type === 'table' && isRowOfTexts(block) ? block.cells.flatMap(cell => headingsIn(cell.blocks, body)) : [];
  });
}

/** Between the numbers of two headings stands some text. */
function countsOn(above: WordBlock | undefined, below: WordBlock | undefined): boolean {
  const [first, next] = [above, below].map(block => (block && isParagraph(block) ? block.marker : undefined));
  return next?.value !== undefined && first?.value === next.value - 1 && first.pattern === next.pattern;
}

function isHeading(paragraph: WordParagraph, next: WordBlock | undefined, body: WordLook): boolean {
  const { lines, field, onPicture, marker } = paragraph;
  if (!next || lines.length > 3 || field || onPicture || marker?.kind === 'bullet') return false;
  const text = paragraphText(paragraph).trim();
  if (!readsAsHeading(text)) return false;

  const size = sizeOf(paragraph);
  if (isParagraph(next) && runsOf(next).some(run => run.size > size + 0.25)) return false;
  if (size >= 1.08 * body.size) return true;

  const runs = letteredRuns(paragraph);
  const isBold = size >= 0.95 * body.size && runs.every(run => run.bold);
  const isColoured = size >= 1.04 * body.size && runs.every(run => colourGap(run.color, body.color) > 0.25);
  const leadsIntoText = !isParagraph(next) || next.lines.length >= 2 || wordsIn(next) >= 8 || next.marker !== undefined;
  return (isBold || isColoured) && !/[.!?;:,]$/.test(text) && leadsIntoText;
}

function readsAsHeading(text: string): boolean {
  const words = wordCount(text);
  if (words < 1 || words > 20 || inkCount(text) < 2 || (words > 6 && /[.;,]$/.test(text))) return false;
  return !MONEY_OR_SHARE.test(text) && (text.match(/\p{N}/gu)?.length ?? 0) <= 0.4 * text.length;
}
