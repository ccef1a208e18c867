// Without a canvas every letter counts as 0.55 of the font size wide.
import { expect, test } from 'vitest';
import type { Annotation } from '../store/annotationStore';
import { grownRect, needsPicture } from './textBoxes';

test.each([
  ['Zażółć “gęślą”\n5 €', false],
  ['Việt Nam', true],
  ['Привет', true],
  ['Ωμέγα', true],
  ['שלום', true],
])('%j needs a picture: %s', (text, needs) => {
  expect(needsPicture(text)).toBe(needs);
});

const typewriter = { intent: 'FreeTextTypeWriter' };
test.each([
  { why: 'a typewriter box widens', box: { ...typewriter, contents: 'x'.repeat(21) }, size: [128, 30] },
  { why: 'and never narrows', box: { ...typewriter, contents: 'x' }, size: [100, 30] },
  { why: 'it follows a larger font', box: { ...typewriter, contents: 'x'.repeat(10), fontSize: 20 }, size: [128, 38] },
  {
    why: 'another box deepens for lines that wrap',
    box: { contents: 'some words that need three lines in here' },
    size: [100, 45],
  },
  { why: "another program's line ends count", box: { contents: 'a\rb\rc' }, size: [100, 45] },
])('$why', ({ box, size }) => {
  const item = { type: 'FreeText', rect: [0, 0, 100, 30], fontSize: 10, ...box } as Annotation;
  expect(grownRect(item)).toEqual([0, 0, ...size]);
});
