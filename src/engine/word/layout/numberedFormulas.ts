// Keeps a formula and its number on one line, in a row of a table without lines.
import type { Box, Span, WordPicture, WordTable } from '../../../shared/word/pageLayout';
import { boxAround, byLeft, holdsCentre } from '../measures/boxes';
import { freePictures, takeLines, type PageWork } from './pageWork';
import { remake } from './paragraphs/lineMeasures';
import { rowTable } from './sideBySide';

/** Takes them. */
export function numberedFormulas(work: PageWork): WordTable[] {
  return freePictures(work).flatMap(picture => {
    const numbers = numbersOf(picture, work);
    if (!numbers.length) return [];
    takeLines(numbers, work);
    work.taken.pictures.add(picture);
    const cells = [[picture], numbers].sort((a, b) => byLeft({ bbox: boxAround(a) }, { bbox: boxAround(b) }));
    const columns = cells.map((blocks): Span => {
      const [left, , right] = boxAround(blocks);
      return [left, right];
    });
    // Nothing of it reaches into the gutter between two columns.
    return { ...rowTable(columns, cells, work.nextId), bbox: boxAround(cells.flat()) };
  });
}

function numbersOf({ formula }: WordPicture, { paragraphs, nextId }: PageWork) {
  const isNumber = (box: Box) => formula?.numbers.some(number => holdsCentre(box, number)) ?? false;
  return paragraphs.flatMap(paragraph => {
    const lines = paragraph.lines.filter(({ bbox }) => isNumber(bbox));
    return lines.map(line => remake(paragraph, [line], nextId()));
  });
}
