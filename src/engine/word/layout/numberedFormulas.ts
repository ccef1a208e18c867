// Keeps a formula and its number on one line, in a row of a table without lines.
import type { Box, Span, WordPicture, WordTable } from '../../../shared/word/pageLayout';
import { boxAround, byLeft, holdsCentre } from '../../base/boxes';
import { freePictures, linesIn, ownWork, take, type PageWork } from './pageWork';
import { remake } from './paragraphs/lineMeasures';
import { rowTable } from './sideBySide';

/**
 * Marks what it uses as taken in a copy of the work, so the caller has to go on with the returned
 * work; in the one passed in, those pictures still count as free.
 */
export function numberedFormulas(before: PageWork): { formulas: WordTable[]; work: PageWork } {
  const work = ownWork(before);
  const formulas = freePictures(work).flatMap(picture => {
    const numbers = numbersOf(picture, work);
    // A picture without numbers is not taken and stays free for later passes.
    if (!numbers.length) return [];
    take([picture, ...linesIn(numbers)], work);
    // Sorted by where they stand on the page, so a number printed left of its formula gets the
    // left cell.
    const cells = [[picture], numbers].sort((a, b) => byLeft({ bbox: boxAround(a) }, { bbox: boxAround(b) }));
    const columns = cells.map((blocks): Span => {
      const [left, , right] = boxAround(blocks);
      return [left, right];
    });
    // Nothing of it reaches into the gutter between two columns.
    return { ...rowTable(columns, cells, work.nextId), bbox: boxAround(cells.flat()) };
  });
  return { formulas, work };
}

function numbersOf({ formula }: WordPicture, { paragraphs, nextId }: PageWork) {
  const isNumber = (box: Box) => formula?.numbers.some(number => holdsCentre(box, number)) ?? false;
  return paragraphs.flatMap(paragraph => {
    const lines = paragraph.lines.filter(({ bbox }) => isNumber(bbox));
    // Each line becomes a paragraph with an id of its own, even where several come from one
    // paragraph. A formula with several numbers has them all in one cell.
    return lines.map(line => remake(paragraph, [line], nextId()));
  });
}
