import { expect, test } from 'vitest';
import {
  besideUnseenHyphen,
  changeBetween,
  joined,
  marksAt,
  NO_MARKS,
  plainText,
  replaced,
  restyled,
  spansOf,
  type StyledText,
} from './styledText';

/** What stands between stars is bold. */
const read = (sketch: string) =>
  joined(sketch.split('*').map((text, index) => plainText(text, index % 2 ? { bold: true } : undefined)));
const sketch = (content: StyledText) =>
  spansOf(content)
    .map(({ text, style }) => (style?.bold ? `*${text}*` : text))
    .join('');

function retyped(content: StyledText, text: string, start: number, caret: number): StyledText {
  const change = changeBetween(content.text, text, start, caret);
  return replaced(content, change, plainText(change.typed, marksAt(content, change)));
}

test.each([
  { why: 'a letter after a bold word is bold', old: 'a *b* c', text: 'a bx c', start: 3, caret: 4, now: 'a *bx* c' },
  { why: 'among equal letters the caret tells the place', old: 'a*a*', text: 'aaa', start: 1, caret: 2, now: 'aa*a*' },
  { why: 'backspace among equal letters', old: 'a*a*', text: 'a', start: 1, caret: 0, now: '*a*' },
  { why: 'all replaced looks like its first letter', old: '*ab* c\nd', text: 'x', start: 0, caret: 1, now: '*x*' },
  { why: 'at the start of a line, like what follows', old: 'a\n*b*', text: 'a\nxb', start: 2, caret: 3, now: 'a\n*xb*' },
  { why: 'before a usual word it is usual', old: '*a *c', text: 'a bc', start: 2, caret: 3, now: '*a *bc' },
  { why: 'joined lines keep their styles', old: 'a\n*b*', text: 'ab', start: 2, caret: 1, now: 'a*b*' },
])('$why', ({ old, text, start, caret, now }) => {
  expect(sketch(retyped(read(old), text, start, caret))).toBe(now);
});

const raised = { rise: 3, size: 6 };
test.each([
  { why: 'a sentence', text: 'word1 Then', at: 5, typed: ' It', style: undefined },
  { why: 'a sentence, at the end of a line', text: 'word1\nThen', at: 5, typed: ' It', style: undefined },
  { why: 'another figure', text: 'word1', at: 5, typed: '2', style: raised },
  { why: 'a letter, before all text', text: '1word', at: 1, typed: 'A', style: undefined },
  { why: 'a figure that takes its place', text: 'word1', at: 4, typed: '2', style: raised },
])('typed at a raised number, $why', ({ text, at, typed, style }) => {
  const [before, after] = text.split('1') as [string, string];
  const marks = [...after].map(letter => (letter === '\n' ? raised : NO_MARKS));
  const content = joined([plainText(before), plainText('1', raised), { text: after, marks }]);
  const range = { from: at, to: text[at] === '1' ? at + 1 : at };
  expect(spansOf(plainText(typed, marksAt(content, range, typed)))).toEqual([{ text: typed, style }]);
});

test('what is typed after a tab stop is none itself', () => {
  const typed = retyped(joined([plainText('a'), plainText(' ', { stop: 40 })]), 'a b', 2, 3);
  expect(spansOf(typed)).toEqual([{ text: 'a' }, { text: ' ', style: { stop: 40 } }, { text: 'b' }]);
});

test('a style goes to a stretch across lines, or to all letters that have marks of their own', () => {
  expect(sketch(restyled(read('ab\ncd'), { bold: true }, { from: 1, to: 4 }))).toBe('a*b*\n*c*d');
  expect(spansOf(restyled(read('a*b*'), { size: 14 }))).toEqual([{ text: 'a' }, { text: 'b', style: { bold: true, size: 14 } }]);
});

test.each([
  { why: 'a letter between hyphen and end goes before them', at: [3, 3], typed: 'x', goes: [2, 2] },
  { why: 'a blank before them parts the word, and they go', at: [2, 2], typed: ' ', goes: [2, 4] },
  { why: 'so does one behind them', at: [4, 4], typed: ' ', goes: [2, 4] },
  { why: 'a letter leaves them', at: [4, 4], typed: 'x', goes: [4, 4] },
  { why: 'without its second half, the word has none', at: [4, 8], typed: '', goes: [2, 8] },
])('in a word that is whole again, $why', ({ at: [from, to], typed, goes }) => {
  expect(Object.values(besideUnseenHyphen('ac\u2060\u2060tual', { from: from!, to: to! }, typed))).toEqual(goes);
});
