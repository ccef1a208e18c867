// Cuts paragraphs where a line ended on purpose: for Word, the next one is a paragraph of its own.
import type { Span, WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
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
  function runsOnInCell(line: WordLine, next: WordLine): boolean {
    if (!cell || isRead) return false;
    const goesOn = /[\p{L},]\s*$/u.test(lineText(line)) && /^\s*\p{Ll}/u.test(lineText(next));
    if (!goesOn && (cell.isColumn || wordCount(lineText(line)) <= MOST_LABEL_WORDS)) return false;
    const [left, right] = cell.inside;
    return (emsToSpare((rtl ? -left : right) - endOf(line, rtl), line, next) ?? 0) <= MOST_TO_SPARE;
  }
  const isCutBefore = (line: WordLine, above: WordLine) => !above.softEnd && !runsOnInCell(above, line);
  return cutParagraph(paragraph, isCutBefore, nextId);
}
