import { expect, test } from 'vitest';
import { breakLines } from './breakLines';

test.each([
  { why: 'between words', text: 'one two three', lines: ['one two', 'three'] },
  { why: 'between Thai words, which no blank parts', text: 'สัญญาเช่าสิ้นสุดปีหน้า', lines: ['สัญญาเช่า', 'สิ้นสุดปี', 'หน้า'] },
  { why: 'where an old Thai line ended', text: 'ออกไปอีก\u200bหนึ่งปี', lines: ['ออกไปอีก\u200b', 'หนึ่งปี'] },
])('lines are broken $why', ({ text, lines }) => {
  const found = breakLines(text, (start, end) => end - start <= 10);
  expect(found.map(({ start, end }) => text.slice(start, end))).toEqual(lines);
});
