// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { engineAnswers } from '../../../../../test/support/fakeEngineClient';
import { resetWindow, shownToast } from '../../../../../test/support/fakeWindow';
import type { AnnotationSummary, RGB } from '../../../../shared/operations/annots';
import type { Quad } from '../../../../shared/pageSpaces';
import { toast } from '../../../state/ui';
import { useAnnots, type Annotation } from './annotationStore';
import { hidesWords, tellIfCovering } from './coverings';

vi.mock('../../../engine-client/createEngineClient', () => import('../../../../../test/support/fakeEngineClient'));

beforeEach(resetWindow);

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
  ['a text box on white', true, { type: 'FreeText', color: white }],
  ['a text box without a fill', false, { type: 'FreeText', color: null }],
  ['a frame without a fill', false, { type: 'Square', color: black }],
  ['an ellipse that words shine through', false, { type: 'Circle', interiorColor: yellow, opacity: 0.4 }],
  ['a ticked dot', false, { type: 'Circle', interiorColor: black, fillSign: 'dot' }],
  ['black underlining', false, { type: 'Underline', color: black }],
])('%s hides words: %s', (_what, hides, item) => {
  expect(hidesWords({ type: '', color: null, interiorColor: null, opacity: 1, ...item })).toBe(hides);
});

const quadAt = (x: number, y: number): Quad<'shown'> => [x, y, x + 5, y, x, y + 10, x + 5, y + 10];
const TOLD = 'This only covers the words. Protect removes them.';

test.each([
  { why: 'words', docId: 'a', letter: quadAt(50, 50), told: TOLD },
  { why: 'a scan, where they are no letters', docId: 'b', letter: undefined, told: TOLD },
  { why: 'the blank beside them', docId: 'c', letter: quadAt(200, 50), told: '' },
])('who covers $why in black is told "$told", once', async ({ docId, letter, told }) => {
  engineAnswers.mockImplementation(() => ({ lines: letter ? [{ chars: [{ c: 'x', quad: letter }] }] : [] }));
  const item = { docId, pageId: 1, id: 7, type: 'Square', interiorColor: black, opacity: 1, bounds: [0, 0, 100, 100] };
  useAnnots.setState({ docId, items: [item as Annotation] });
  await tellIfCovering(item as Annotation);
  expect(shownToast()).toBe(told);
  toast('');
  await tellIfCovering(item as Annotation);
  expect(shownToast()).toBe('');
});
