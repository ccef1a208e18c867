import { expect, test } from 'vitest';
import { exportFileName } from './exportNames';
import { parseExportRange } from './parseExportRange';

test.each([
  ['3-', [2, 3, 4]],
  ['-2', [0, 1]],
  ['2 - 4', [1, 2, 3]],
  ['4,2,,2', [1, 3]],
  [' ALL ', [0, 1, 2, 3, 4]],
  ['', [0, 1, 2, 3, 4]],
])('"%s" chooses %j', (text, indices) => expect(parseExportRange(text, 5)).toEqual(indices));

test.each([
  ['2 4', '"2 4" is not a page or range.'],
  ['-', '"-" is not a page or range.'],
  ['a', '"a" is not a page or range.'],
  ['0', 'Pages 0 are outside 1-5.'],
  ['5-3', 'Pages 5-3 are outside 1-5.'],
  ['7-', 'Pages 7- are outside 1-5.'],
  [',', 'Choose at least one page.'],
])('"%s" is refused: %s', (text, sentence) => expect(() => parseExportRange(text, 5)).toThrow(sentence));

test.each([
  ['', 'Report v1.2.pdf', '', 'Report v1.2-007.png'],
  ['{label}', 'Report.pdf', 'iv', 'iv.png'],
  ['{label}.draft', 'Report.pdf', '', '7.draft.png'],
  ['{name}', 'a:b*c $& {page}.pdf', '', 'a b c $& {page}.png'],
  ['../{label}', 'Report.pdf', '/', 'Document.png'],
  ['', `${'a'.repeat(200)}.pdf`, '', `${'a'.repeat(116)}-007.png`],
  ['', `${'年'.repeat(100)}.pdf`, '', `${'年'.repeat(63)}-007.png`],
])('"%s" of %s with the label "%s" is %s', (pattern, name, label, fileName) => {
  expect(exportFileName(pattern, { documentName: name, pageIndex: 6, pageCount: 120, label, extension: 'png' })).toBe(fileName);
});
