import { expect, test } from 'vitest';
import { wrapLine } from './boxText';

test.each([
  { line: 'one two three', rows: ['one two', 'three'] },
  { line: 'one  two', rows: ['one  two'] },
  { line: 'well-known facts', rows: ['well-', 'known', 'facts'] },
  { line: 'a incomprehensible b', rows: ['a', 'incompreh', 'ensible b'] },
  { line: '東京都千代田区丸の内一', rows: ['東京都千代田区丸の', '内一'] },
  { line: 'ที่อยู่ปัจจุบัน', rows: ['ที่อยู่', 'ปัจจุบัน'] },
  { line: '', rows: [''] },
])('"$line" is wrapped at nine letters', ({ line, rows }) => {
  expect(wrapLine(line, part => [...part].length <= 9)).toEqual(rows);
});

test('a letter that is wider than the box has a row of its own', () => {
  expect(wrapLine('abc', () => false)).toEqual(['a', 'b', 'c']);
});
