import { expect, test } from 'vitest';
import type { TextLine } from '../../shared/operations/core';
import { withSignsAsWritten } from './pageLines';

/** Each letter is one point wide. `|` is a blank that is only seen. */
const lineOf = (text: string): TextLine => {
  const chars = [...text].map((c, x) => ({
    c: c === '|' ? ' ' : c,
    origin: [x, 1] as TextLine['chars'][0]['origin'],
    quad: [x, 0, x + 1, 0, x, 1, x + 1, 1] as TextLine['chars'][0]['quad'],
    font: 'F',
    size: 1,
    bidi: 1,
    ...(c === '|' && { isUndrawn: true as const }),
  }));
  return { text: chars.map(({ c }) => c).join(''), bbox: [0, 0, chars.length, 1], direction: [1, 0], chars };
};

// prettier-ignore
test.each([
  { why: 'a sign on the wrong letter', lines: ['הַּיֶלֶד'], written: ['הַיֶּלֶד'], read: ['הַיֶּלֶד'] },
  { why: 'a sign that was lost', lines: ['فِي القراءة'], written: ['فِي القِرَاءَةِ'], read: ['فِي القِرَاءَةِ'] },
  { why: 'a sign taken for the start of a word', lines: ['ال|طَّالِبُ'], written: ['الطَّالِبُ'], read: ['الطَّالِبُ'] },
  { why: 'lines that end elsewhere', lines: ['סֵפֶר', 'חדָשָ'], written: ['סֵפֶר חָדָשׁ'], read: ['סֵפֶר', 'חָדָשׁ'] },
  { why: 'the same word with other signs', lines: ['תומכ', 'תומַכ'], written: ['תּוֹמַכ', 'תומכ'], read: ['תומכ', 'תּוֹמַכ'] },
  { why: 'a hamza of its own', lines: ['أخَذ'], written: ['أَخذ'], read: ['أَخذ'] },
  { why: 'a line that the page doesn’t have', lines: ['שָלום é'], written: ['אחר'], read: ['שָלום é'] },
])('$why', ({ lines, written, read }) => {
  const found = withSignsAsWritten(lines.map(lineOf), written);
  expect(found.map(({ text }) => text.normalize('NFC'))).toEqual(read.map(text => text.normalize('NFC')));
});
