import { expect, test } from 'vitest';
import type { AnnotationSummary, RGB } from '../../../../shared/operations/annots';
import { hidesWords } from './coverings';

const [yellow, red, blue, white, black]: RGB[] = [
  [1, 0.85, 0.2],
  [0.83, 0.13, 0.15],
  [0.12, 0.3, 0.85],
  [1, 1, 1],
  [0, 0, 0],
];

test.each<[string, boolean, Partial<AnnotationSummary>]>([
  ['a black highlight', true, { type: 'Highlight', color: black }],
  ['a blue highlight', true, { type: 'Highlight', color: blue }],
  ['a yellow highlight', false, { type: 'Highlight', color: yellow }],
  ['a red highlight', false, { type: 'Highlight', color: red }],
  ['a black highlight that is hardly there', false, { type: 'Highlight', color: black, opacity: 0.3 }],
  ['a white rectangle', true, { type: 'Square', interiorColor: white }],
  ['a frame without a fill', false, { type: 'Square', color: black }],
  ['an ellipse that words shine through', false, { type: 'Circle', interiorColor: yellow, opacity: 0.4 }],
  ['a ticked dot', false, { type: 'Circle', interiorColor: black, fillSign: 'dot' }],
  ['black underlining', false, { type: 'Underline', color: black }],
])('%s hides words: %s', (_what, hides, item) => {
  expect(hidesWords({ type: '', color: null, interiorColor: null, opacity: 1, ...item })).toBe(hides);
});
