// Parts the first row of a table from its headings, when the detection read a figure as the next line of them all.
import type { WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { isNear } from '../../measures/numbers';
import { isFigure, lineText } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';
import { cutParagraph, isPlainText } from './lineMeasures';

/** Other figures stand on within the paragraph's own width. */
export function rowsOfFigures(paragraphs: WordParagraph[], nextId: NextId): WordParagraph[] {
  const figures = paragraphs.flatMap(({ lines }) => lines).filter(line => isFigure(lineText(line)));
  return paragraphs.flatMap(paragraph => {
    if (paragraph.lines.length < 2 || paragraph.rtl || !isPlainText(paragraph)) return paragraph;
    const beginsRow = (line: WordLine) =>
      figures.includes(line) &&
      figures.some(
        ({ baseline, bbox }) => isNear(baseline, line.baseline, 1) && bbox[0] > line.bbox[2] && bbox[0] < paragraph.bbox[2],
      );
    const parts = cutParagraph(paragraph, beginsRow, nextId);
    return parts.length > 1
      ? parts.map(part => ({ ...part, lines: part.lines.with(-1, { ...part.lines.at(-1)!, softEnd: undefined }) }))
      : parts;
  });
}
