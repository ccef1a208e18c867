import { expect, test } from 'vitest';
import { exportNotes } from './exportNotes';

test('scans whose text was recognised are no pictures; pages that were left out are named, and signs that stand as boxes', () => {
  expect(exportNotes([{ index: 0 }, { index: 1, scanned: true, recognised: true }], [])).toEqual([]);
  const read = [1, 3].map(index => ({ index, recognised: true as const }));
  expect([read.slice(1), read].map(pages => exportNotes(pages, []))).toEqual([
    ['Page 4 is a scan. Its text was recognised by a program: look for mistakes, above all in numbers.'],
    ['2 pages are scans, first page 2. Their text was recognised by a program: look for mistakes, above all in numbers.'],
  ]);
  expect(exportNotes([{ index: 0 }, { index: 2, unreadSigns: 4 }, { index: 3, unreadSigns: 8 }], [])).toEqual([
    '12 signs could not be read, first on page 3. They stand as □ in the Word file.',
  ]);
  expect(
    exportNotes(
      [
        { index: 0, formulas: 2 },
        { index: 1, formulas: 1 },
      ],
      [],
    ),
  ).toEqual(['3 formulas are in the Word file as pictures.']);
  expect(
    exportNotes(
      [
        { index: 1, lettersByShape: 900 },
        { index: 2, unreadTexts: 1 },
      ],
      [],
    ),
  ).toEqual([
    "Some fonts don't tell their letters, first on page 2. They were read by their shape: look for mistakes.",
    '1 paragraph could not be read, first on page 3. It is in the Word file as a picture.',
  ]);
  expect(exportNotes([{ index: 0 }, { index: 2, lostDrawings: 2 }], [])).toEqual([
    '2 drawings are not in the Word file, first on page 3.',
  ]);
  expect(exportNotes([{ index: 0 }, { index: 1, readOtherwise: 2 }, { index: 4, readOtherwise: 1 }], [])).toEqual([
    '3 lines may read otherwise than on the page, first on page 2.',
  ]);
  expect(exportNotes([{ index: 3, readOtherwise: 1, linesInPictures: 3 }], [])).toEqual([
    '3 lines are in the Word file as part of a picture, first on page 4.',
    '1 line may read otherwise than on the page, first on page 4.',
  ]);
  const scans = [0, 1].map(index => ({ index, scanned: true as const }));
  expect(exportNotes(scans, [2, 5, 9])).toEqual([
    '2 pages are pictures of text: they are in the Word file as pictures.',
    'Pages 2, 5 and 9 could not be read and were left out.',
  ]);
});
