// Cuts into its lines a paragraph that is in truth a column of a table's entries.
import type { WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { neighbours } from '../../measures/groups';
import { isNear } from '../../measures/numbers';
import { ENDS_IN_HYPHEN, lineText, wordCount } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';
import { ownedLines } from '../pageWork';
import { isPlainText, remake } from '../paragraphs/lineMeasures';

export function splitColumnsOfCells(paragraphs: WordParagraph[], nextId: NextId): WordParagraph[] {
  const columns = new Set(paragraphs.filter(cellLines));
  const entries = ownedLines([...columns]);

  const hasNeighbour = (own: WordLine, column: WordParagraph) =>
    entries.some(
      ({ line, paragraph }) =>
        paragraph !== column &&
        isNear(line.baseline, own.baseline, Math.max(1.5, 0.15 * column.size)) &&
        (line.bbox[0] >= own.bbox[2] + 1 || line.bbox[2] <= own.bbox[0] - 1),
    );

  return paragraphs.flatMap(paragraph => {
    const { lines } = paragraph;
    if (lines.length < 2 || !columns.has(paragraph)) return paragraph;
    const paired = lines.filter(line => hasNeighbour(line, paragraph)).length;
    return paired >= Math.max(2, 0.8 * lines.length) ? lines.map(line => remake(paragraph, [line], nextId())) : paragraph;
  });
}

/** Short lines, few of which go on from the one before. */
export function cellLines(paragraph: WordParagraph): boolean {
  if (!isPlainText(paragraph) || paragraph.side || paragraph.tabs) return false;
  const texts = paragraph.lines.map(line => lineText(line).trim());
  if (texts.some(text => wordCount(text) > 6) || texts.join(' ').split(/\s+/).length > 4 * texts.length) return false;
  const goingOn = neighbours(texts).filter(([above, text]) => /^\p{Ll}/u.test(text) || ENDS_IN_HYPHEN.test(above));
  return goingOn.length <= 0.3 * (texts.length - 1);
}
