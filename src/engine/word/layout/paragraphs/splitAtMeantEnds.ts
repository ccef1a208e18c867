// Cuts paragraphs where a line ended on purpose: for Word, the next one is a paragraph of its own.
import type { Span, WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { neighbours } from '../../../base/groups';
import { lineText, wordCount } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';
import { cutParagraph, emsToSpare, endOf, isPlainText } from './lineMeasures';

/** More are no label and no line of an address. */
const MOST_LABEL_WORDS = 5;
/** In text sizes: a cell's text rarely reaches its edge. */
const MOST_TO_SPARE = 2;

export interface CellRoom {
  inside: Span;
  /** It holds a column of the page, and no entry of a table. */
  isColumn: boolean;
}

/** `cell` is the one in which the paragraph stands. Among the short entries of a column, its full lines looked meant. */
export function splitAtMeantEnds(paragraph: WordParagraph, nextId: NextId, cell?: CellRoom): WordParagraph[] {
  const { field, rtl, lines } = paragraph;
  if (field) return cutParagraph(paragraph, () => true, nextId);
  if (lines.length < 2 || !isPlainText(paragraph)) return [paragraph];
  const isRead = lines.some(({ softEnd }) => softEnd);
  const [left, right] = cell?.inside ?? [0, 0];
  const isFull = (line: WordLine, next: WordLine) =>
    (emsToSpare((rtl ? -left : right) - endOf(line, rtl), line, next) ?? 0) <= MOST_TO_SPARE;
  // Of an address, only the longest line looks full.
  const areFull = neighbours(lines).every(([line, next]) => isFull(line, next));
  function runsOnInCell(line: WordLine, next: WordLine): boolean {
    if (!cell || isRead) return false;
    const goesOn = /[\p{L},]\s*$/u.test(lineText(line)) && /^\s*\p{Ll}/u.test(lineText(next));
    if (!goesOn && (cell.isColumn || !areFull || wordCount(lineText(line)) <= MOST_LABEL_WORDS)) return false;
    return isFull(line, next);
  }
  const isCutBefore = (line: WordLine, above: WordLine) => !above.softEnd && !runsOnInCell(above, line);
  return cutParagraph(paragraph, isCutBefore, nextId);
}
