import { expect, test } from 'vitest';
import type { PageLayout } from '../../../shared/word/pageLayout';
import type { ReadLetter } from '../scan/primitives';
import { linesReadOtherwise } from './lastLook';

test.each([
  { why: 'as it stands', written: 'Tax of 12 euro', otherwise: 0 },
  { why: 'with a mark between', written: 'Tax*) of 12 euro', otherwise: 0 },
  { why: 'in another order', written: 'of 12 euro Tax', otherwise: 1 },
  { why: 'without its figure', written: 'Tax of euro', otherwise: 1 },
])('a line that is written $why', ({ written, otherwise }) => {
  const text = 'Tax of 12 euro';
  const drawn = Array.from(text, (letter, at) => ({ text: letter, bbox: [72 + 6 * at, 100, 78 + 6 * at, 110], size: 10 }));
  const line = { bbox: [72, 100, 200, 110], baseline: 108, runs: [{ text: written }] };
  const band = { columns: [[72, 200]], blocks: [{ type: 'paragraph', lines: [line] }], column: [0] };
  const page = { index: 0, width: 595, height: 842, bands: [band] } as unknown as PageLayout;
  const linesAsRead = () => [drawn as unknown as ReadLetter[]];
  expect(linesReadOtherwise(page, { textAsRead: () => [text], linesAsRead })).toBe(otherwise);
});
