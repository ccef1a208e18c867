/*
 * Checks which lines compareLines counts as read otherwise and which as shown only by pictures, in
 * that order in each expected pair. Both tables build a small page by hand, with the text as
 * written on one side and the letters as drawn on the other, and pass the drawn side in through
 * the two reading functions. The first table varies the written line and a picture over it, the
 * second the places of the letters themselves.
 */
import { expect, test } from 'vitest';
import type { PageLayout } from '../../../shared/word/pageLayout';
import type { ReadLetter } from '../scan/primitives';
import { compareLines } from './lastLook';

test.each([
  { why: 'as it stands', written: 'Tax of 12 euro', told: [0, 0] },
  { why: 'with a mark between', written: 'Tax*) of 12 euro', told: [0, 0] },
  { why: 'with its figure only in another line', written: 'Tax of euro', below: 'Rent of 12 pounds', told: [1, 0] },
  { why: 'in another order', written: 'of 12 euro Tax', told: [1, 0] },
  { why: 'without its figure', written: 'Tax of euro', told: [1, 0] },
  { why: 'without what a picture shows', written: 'Tax of', picture: [112, 95, 200, 115], told: [0, 1] },
  { why: 'without a figure in a picture', written: 'Tax of euro', picture: [113, 95, 127, 115], told: [0, 0] },
  { why: 'as a formula', written: '', picture: [60, 95, 200, 115], formula: {}, told: [0, 0] },
])('a line that is written $why', ({ written, below = '', picture, formula, told }) => {
  const text = 'Tax of 12 euro';
  // Letters are 6 wide from 72, so "1" starts at 114 and "e" at 132. A picture from 112 to 200
  // thus hides "12euro", which has a word in it, while one from 113 to 127 hides the figures alone
  // and counts for nothing.
  const drawn = Array.from(text, (letter, at) => ({ text: letter, bbox: [72 + 6 * at, 100, 78 + 6 * at, 110], size: 10 }));
  const line = { bbox: [72, 100, 200, 110], baseline: 108, runs: [{ text: written, x0: 72, x1: 200 }] };
  // It stands 50 lower, too far for its "12" to vouch for the figures drawn in the first line.
  const next = { bbox: [72, 150, 200, 160], baseline: 158, runs: [{ text: below, x0: 72, x1: 200 }] };
  const blocks = [{ type: 'paragraph', lines: [line, next] }, ...(picture ? [{ type: 'picture', bbox: picture, formula }] : [])];
  const band = { columns: [[72, 200]], blocks, column: [0] };
  const page = { index: 0, width: 595, height: 842, bands: [band] } as unknown as PageLayout;
  const linesAsRead = () => [drawn as unknown as ReadLetter[]];
  const { readOtherwise, linesInPictures } = compareLines(page, { textAsRead: () => [text], linesAsRead });
  expect([readOtherwise, linesInPictures]).toEqual(told);
});

test.each([
  { why: 'the letters of a curved line, in a picture of its own', letters: 'Best', step: 20, written: '', told: [0, 1] },
  { why: 'the number of a page that stands along its edge', letters: 'B1191', step: 5, written: '', told: [0, 1] },
  {
    why: 'marks above each other, of which the page draws the raised one first',
    letters: 'C25',
    step: 0,
    written: 'C52',
    told: [0, 0],
  },
])('$why', ({ letters, step, written, told }) => {
  const drawn = Array.from(letters, (text, at): ReadLetter => {
    // With a step of 0 the second and third letters share their left edge at 78, one raised to 98
    // and one lowered to 102. Lowered marks are tried first, which turns the drawn "C25" into the
    // written "C52".
    const [x, y] = [72 + 6 * Math.min(at, 1) + step * at, [100, 98, 102][at] ?? 100];
    return { text, bbox: [x, y, x + 6, y + 10], size: at ? 7 : 10 };
  });
  const line = { bbox: [72, 98, 200, 112], baseline: 108, runs: [{ text: written, x0: 72, x1: 200 }] };
  const band = { columns: [[72, 200]], blocks: [{ type: 'paragraph', lines: [line] }], column: [0] };
  // Only a turned picture has its single letters gathered into one word or code, so "Best" counts
  // once and not four times.
  const overlays = written ? [] : [{ type: 'picture', bbox: [60, 90, 200, 120], turned: true }];
  const page = { index: 0, width: 595, height: 842, bands: [band], overlays } as unknown as PageLayout;
  const linesAsRead = () => (step ? drawn.map(letter => [letter]) : [drawn]);
  const { readOtherwise, linesInPictures } = compareLines(page, { textAsRead: () => [letters], linesAsRead });
  expect([readOtherwise, linesInPictures]).toEqual(told);
});
