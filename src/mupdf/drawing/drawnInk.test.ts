import { beforeAll, expect, test } from 'vitest';
import { pdfOfPages } from '../../../test/support/fixtures/pdfFile';
import { drawInk, findInk, type InkPiece } from './drawnInk';
import { mupdf } from '../library';
import { startMuPDFInNode } from '../node';

beforeAll(() => startMuPDFInNode());

const pageOf = (content: string) =>
  mupdf.Document.openDocument(pdfOfPages([{ size: [100, 60], content }]), 'application/pdf').loadPage(0);
const LOOK = { reach: 8, contrast: 48 };
const boxes = (pieces: InkPiece[]) => pieces.map(({ x0, y0, x1, y1 }) => [x0, y0, x1, y1]);

test('text is left out, filled or stroked, and all else is found in its pieces', () => {
  // A "V" whose arms meet only at their foot, an "H", and letters that are text.
  const content = `BT /F1 20 Tf 5 5 Td (Text) Tj 1 Tr 40 0 Td (Line) Tj ET
    10 40 2 10 re f 16 40 2 10 re f 12 38 4 2 re f  30 40 2 10 re 36 40 2 10 re 30 44 8 2 re f`;
  const picture = drawInk(pageOf(content), { scale: 2 });
  expect([picture.width, picture.height]).toEqual([200, 120]);
  expect(boxes(findInk(picture, LOOK)('dark'))).toEqual([
    [20, 20, 36, 44],
    [60, 20, 76, 40],
  ]);
  expect(findInk(drawInk(pageOf(content), { scale: 2, withText: true }), LOOK)('dark').length).toBeGreaterThan(8);
});

test('letters are parted from the rules that they touch', () => {
  const picture = drawInk(pageOf('10 40 60 1 re f 20 10 1 40 re f 30 35 4 5 re f 40 41 4 5 re f'), { scale: 1 });
  expect(findInk(picture, LOOK)('dark')).toHaveLength(1);
  expect(boxes(findInk(picture, { ...LOOK, longest: 30 })('dark'))).toEqual([
    [40, 14, 44, 19],
    [30, 20, 34, 25],
  ]);
});

test('a row of letters is no rule, though all that is white between them counts as light', () => {
  const letters = Array.from({ length: 12 }, (_, at) => `${10 + 6 * at} 20 4 9 re f`).join(' ');
  const picture = drawInk(pageOf(letters), { scale: 1 });
  expect(findInk(picture, { ...LOOK, longest: 30 })('dark').map(({ ink }) => ink)).toEqual(Array(12).fill(36));
});

test('light ink on a dark ground is found, in a part of the page that is told in pixels of its own', () => {
  const page = pageOf('0.2 g 0 0 100 60 re f 1 g 50 30 4 4 re f');
  const picture = drawInk(page, { scale: 1, bounds: [40, 10, 80, 50] });
  expect(picture.origin).toEqual([40, 10]);
  expect(findInk(picture, LOOK)('light')).toEqual([{ x0: 10, y0: 16, x1: 14, y1: 20, ink: 16 }]);
});
