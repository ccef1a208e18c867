// Reads a page's lines once more, by the PDF library's own eyes, to compare the finished layout with them.
import type { PDFPage } from 'mupdf';
import { readText } from '../../../mupdf/readText';
import type { Box } from '../../../shared/word/pageLayout';
import { bounds, transformRect, type Matrix } from '../../base/geometry';
import { Grid } from '../../base/Grid';
import { holdsCentre } from '../measures/boxes';
import type { SeenLetter } from './primitives';

/** `hidden` are the places of the letters that nobody sees. */
export function seenLines(page: PDFPage, pageToLayout: Matrix, hidden: Box[]): SeenLetter[][] {
  const places = new Grid<Box>(16);
  for (const box of hidden) places.add(box, box);
  return readText(page).map(({ chars }) =>
    chars.flatMap(({ c: text, quad: [x0, y0, x1, y1, x2, y2, x3, y3], size, isInvisible }): SeenLetter[] => {
      if (!text.trim() || isInvisible) return [];
      const corners = bounds([
        [x0, y0],
        [x1, y1],
        [x2, y2],
        [x3, y3],
      ]);
      const bbox = transformRect(corners, pageToLayout);
      return places.near(bbox).some(place => holdsCentre(place, bbox)) ? [] : [{ text, bbox, size }];
    }),
  );
}
