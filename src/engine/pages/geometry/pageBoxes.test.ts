import { beforeAll, expect, test } from 'vitest';
import { objectOf } from '../../../../test/support/fixtures/contentFixture';
import { startMuPDFInNode } from '../../../mupdf/node';
import { point, type Point, type Rect } from '../../base/geometry';
import { cropBox, pageToVisual, visualSize } from './pageBoxes';

beforeAll(startMuPDFInNode);

// prettier-ignore
test.each([
  { entries: '/MediaBox[0 0/A 9]',                                crop: [0, 0, 612, 792], size: [612, 792] },
  { entries: '/MediaBox[0 0 0 0]',                                 crop: [0, 0, 612, 792], size: [612, 792] },
  { entries: '/MediaBox[100 200 0 0]/Rotate 450',                 crop: [0, 0, 100, 200], size: [200, 100] },
  { entries: '/MediaBox[0 0 100 200]/CropBox[50 -9 300 80]',      crop: [50, 0, 100, 80], size: [50, 80] },
  { entries: '/MediaBox[0 0 100 200]/CropBox[300 0 400 80]',      crop: [0, 0, 100, 200], size: [100, 200] },
  { entries: '/Parent<</MediaBox[0 0 100 200]/Rotate -80>>',      crop: [0, 0, 100, 200], size: [200, 100] },
])('$entries', ({ entries, crop, size }) => {
  const page = objectOf(`<<${entries}>>`).ref;
  expect({ crop: cropBox(page), size: visualSize(page) }).toEqual({ crop, size });
});

test("the page's upper left corner goes round the visual page", () => {
  const box: Rect = [10, 20, 110, 220];
  const corners = ([0, 90, 180, 270] as const).map(rotation => point([10, 220] as Point, pageToVisual(rotation, box)));
  expect(corners.map(String)).toEqual(['0,200', '200,100', '100,0', '0,0']);
});
