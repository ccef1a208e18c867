import { expect, test } from 'vitest';
import { exportNotes } from './exportNotes';

test('scans whose text was recognised are no pictures; pages that were left out are named', () => {
  expect(exportNotes([{}, { scanned: true, recognised: true }], [])).toEqual([]);
  expect(exportNotes([{ scanned: true }, { scanned: true }], [2, 5, 9])).toEqual([
    '2 pages are pictures of text: they are in the Word file as pictures.',
    'Pages 2, 5 and 9 could not be read and were left out.',
  ]);
});
