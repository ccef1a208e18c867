// Without a canvas every letter counts as 0.55 of the font size wide.
import { expect, test } from 'vitest';
import type { Annotation } from '../store/annotationStore';
import { grownRect, ontoPage } from './textBoxes';

const typewriter = { intent: 'FreeTextTypeWriter' };
test.each([
  { why: 'a typewriter box widens', box: { ...typewriter, contents: 'x'.repeat(21) }, size: [128, 30] },
  { why: 'and never narrows', box: { ...typewriter, contents: 'x' }, size: [100, 30] },
  { why: 'a tab counts as four blanks', box: { ...typewriter, contents: `${'x'.repeat(17)}\t` }, size: [128, 30] },
  { why: 'it follows a larger font', box: { ...typewriter, contents: 'x'.repeat(10), fontSize: 20 }, size: [128, 38] },
  {
    why: 'where the page ends, its lines wrap',
    box: { ...typewriter, contents: 'some words that go on and on, past the edge of the page' },
    size: [200, 33],
  },
  {
    why: 'another box deepens for lines that wrap',
    box: { contents: 'some words that need three lines in here' },
    size: [100, 45],
  },
  { why: 'a word that is too long is cut', box: { contents: 'x'.repeat(40) }, size: [100, 45] },
  {
    why: 'but one that fits its text widens',
    box: {
      contents: `${'x'.repeat(17)}
x`,
    },
    text: `${'x'.repeat(21)}
x`,
    size: [128, 33],
  },
  { why: "another program's line ends count", box: { contents: 'a\rb\rc' }, size: [100, 45] },
])('$why', ({ box, text = box.contents, size }) => {
  const item = { type: 'FreeText', rect: [0, 0, 100, 30], fontSize: 10, ...box } as Annotation;
  expect(grownRect(item, { contents: text }, 200)).toEqual([0, 0, ...size]);
});

test.each([
  { rect: [350, 380, 450, 410], shifted: [300, 370, 400, 400] },
  { rect: [-10, 20, 90, 50], shifted: [0, 20, 100, 50] },
  { rect: [20, 20, 520, 50], shifted: [0, 20, 500, 50] },
] as const)('on a page of 400 by 400, $rect comes to $shifted', ({ rect, shifted }) => {
  expect(ontoPage([...rect], [400, 400])).toEqual(shifted);
});
