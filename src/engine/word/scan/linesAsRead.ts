// Reads a page's lines once more, by the PDF library's own eyes, to compare the finished layout with them.
import type { PDFDocument, PDFPage } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { TEXT_OPTIONS } from '../../../mupdf/text/readText';
import type { TextChar } from '../../../shared/operations/core';
import type { Box } from '../../../shared/word/pageLayout';
import { bounds, transformRect, type Matrix } from '../../base/geometry';
import { Grid } from '../../base/Grid';
import { pageLines, sightOn } from '../../letters/pageLines';
import { holdsCentre } from '../../base/boxes';
import { neighbours } from '../../base/groups';
import { isNear } from '../../base/numbers';
import type { ReadLetter } from './primitives';

/** The letters of such a font are those of the keys. InDesign states that of a bullet twice. */
const isDingbat = ({ font }: TextChar) => /wingdings|dingbats|marlett/i.test(font);

/** In points. */
const NO_WIDTH = 0.01;

export const textAsRead = (page: PDFPage): string[] =>
  destroyAfter(page.toStructuredText(TEXT_OPTIONS), text => text.asText()).split('\n');

/** `hidden` are the places of the letters that nobody sees. */
export function linesAsRead(
  pdf: PDFDocument,
  index: number,
  page: PDFPage,
  pageToLayout: Matrix,
  visible: Box,
  hidden: Box[],
): ReadLetter[][] {
  const places = new Grid<Box>(16);
  for (const box of hidden) places.add(box, box);
  const lines = pageLines(page, sightOn(pdf, index)).map(({ chars }) => withoutStated(chars));
  const statedTwice = new Set(
    neighbours(lines.flat()).flatMap(pair => (pair[0].c === pair[1].c && pair.some(isDingbat) ? pair : [])),
  );
  return lines.map(chars =>
    chars.flatMap((char): ReadLetter[] => {
      const { c: text, quad, size, isInvisible } = char;
      const [x0, y0, x1, y1, x2, y2, x3, y3] = quad;
      if (!text.trim() || isInvisible || isDingbat(char) || statedTwice.has(char)) return [];
      const corners = bounds([
        [x0, y0],
        [x1, y1],
        [x2, y2],
        [x3, y3],
      ]);
      const bbox = transformRect(corners, pageToLayout);
      const isHidden = !holdsCentre(visible, bbox) || places.near(bbox).some(place => holdsCentre(place, bbox));
      return isHidden ? [] : [{ text, bbox, size }];
    }),
  );
}

/**
 * Of a text that a tag of the file states, the library may give all letters on the first glyph, and then the glyphs' own. Only the first
 * of them has a width, and the glyph's own stands in the same place.
 */
function withoutStated(chars: TextChar[]): TextChar[] {
  const wide = chars.flatMap(({ quad }, at) => (Math.hypot(quad[2] - quad[0], quad[3] - quad[1]) > NO_WIDTH ? at : []));
  const stated = neighbours(wide).filter(
    ([at, next]) => next > at + 1 && chars[at]!.quad.every((edge, side) => isNear(edge, chars[next]!.quad[side]!, NO_WIDTH)),
  );
  return stated.length ? chars.filter((_, index) => !stated.some(([from, to]) => index >= from && index < to)) : chars;
}
