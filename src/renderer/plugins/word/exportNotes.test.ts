/*
 * Checks which sentences the export to Word adds for given page layouts and pages left out. Each
 * case gives only the fields that matter to it, and the whole list is compared, so a note too many
 * fails as well as one that is missing. Layouts count pages from 0 and the sentences from 1, and
 * counts of the same kind are added up over the pages.
 */
import { expect, test } from 'vitest';
import { exportNotes } from './exportNotes';

test('scans whose text was recognised are no pictures; pages that were left out are named, and signs that stand as boxes', () => {
  // The second page has both flags, and neither the note on pictures nor the one on recognised
  // text appears.
  expect(exportNotes([{ index: 0 }, { index: 1, scanned: true, recognised: true }], [])).toEqual([]);
  // Recognised but not marked as scanned. The slice leaves index 3 alone, which gives the wording
  // for one page, page 4; both together give a count and the first page.
  const read = [1, 3].map(index => ({ index, recognised: true as const }));
  expect([read.slice(1), read].map(pages => exportNotes(pages, []))).toEqual([
    ['Page 4 is a scan. Its text was recognised by a program: look for mistakes, above all in numbers.'],
    ['2 pages are scans, first page 2. Their text was recognised by a program: look for mistakes, above all in numbers.'],
  ]);
  // 4 and 8 signs make 12, and the neighbouring indexes 2 and 3 become the range 3-4. The page
  // without unread signs isn't named.
  expect(exportNotes([{ index: 0 }, { index: 2, unreadSigns: 4 }, { index: 3, unreadSigns: 8 }], [])).toEqual([
    '12 signs on pages 3-4 could not be read, and stand as □ in the Word file.',
  ]);
  expect(
    exportNotes(
      [
        { index: 0, formulas: 2 },
        { index: 1, formulas: 1 },
      ],
      [],
    ),
  ).toEqual(['3 formulas on pages 1-2 are in the Word file as pictures.']);
  // The 900 letters don't appear in the sentence, only the first page that has them. The second
  // note shows the singular.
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
    '1 paragraph on page 3 could not be read, and is in the Word file as a picture.',
  ]);
  expect(exportNotes([{ index: 0 }, { index: 2, lostDrawings: 2 }], [])).toEqual([
    '2 drawings on page 3 are not in the Word file.',
  ]);
  // Indexes 1 and 4 aren't neighbours, so the pages are listed and not joined to a range.
  expect(exportNotes([{ index: 0 }, { index: 1, readOtherwise: 2 }, { index: 4, readOtherwise: 1 }], [])).toEqual([
    '3 lines on pages 2, 5 may read otherwise in the Word file.',
  ]);
  // The line in a picture comes first, though the layout names it last: the order of the notes is
  // fixed by exportNotes, not by the fields.
  expect(exportNotes([{ index: 3, readOtherwise: 1, linesInPictures: 3 }], [])).toEqual([
    '3 lines on page 4 are in the Word file as part of a picture.',
    '1 line on page 4 may read otherwise in the Word file.',
  ]);
  const scans = [0, 1].map(index => ({ index, scanned: true as const }));
  // Scanned too, yet it gets a sentence of its own and isn't counted with the other two scans. Its
  // index 5 becomes page 6, while the pages left out are given as page numbers and stand
  // unchanged.
  const failed = { index: 5, scanned: true as const, notLaidOut: true as const };
  expect(exportNotes([...scans, failed], [2, 5, 9])).toEqual([
    '2 pages are pictures of text: they are in the Word file as pictures.',
    'Page 6 could not be turned into text: it is in the Word file as a picture.',
    'Pages 2, 5 and 9 could not be read and were left out.',
  ]);
});
