import { expect, test } from 'vitest';
import { asOneLine, withoutSoftEnds } from './softEnds';

test.each([
  ['two words', 'one\u2028two', 'one two'],
  ['a blank that stands there already', 'one \u2028two', 'one two'],
  ['a divided word', 'under\u00ad\u2028stood', 'understood'],
  ['a word that is left open', 'Haupt-\u2028und Nebenraum', 'Haupt- und Nebenraum'],
  ['a word that ends like another one', 'there-\u2028of it', 'thereof it'],
  ['a hyphen before a name', 'Smith-\u2028Jones', 'Smith-Jones'],
  ['an address', 'example.org/\u2028path', 'example.org/path'],
  ['hyphens of an address', 'ann@foot-\u2028path-\u2028way.example', 'ann@foot-path-way.example'],
  ['a slash between blanks', 'one /\u2028two', 'one / two'],
  ['a span of years', '1914\u2013\u202818', '1914\u201318'],
  ['Chinese, also behind a sign and with rare letters', '\u4e86\u3002\u2028\u{20000}\u2028\u6211', '\u4e86\u3002\u{20000}\u6211'],
  ['Thai, which has no blanks between words', 'ออกไปอีก\u2028หนึ่งปี', 'ออกไปอีกหนึ่งปี'],
  ['Korean', '\ub2e8\uc5b4\u2028\ub2e4\uc74c', '\ub2e8\uc5b4 \ub2e4\uc74c'],
])('%s: what an old line end leaves behind', (_, text, read) => {
  expect(withoutSoftEnds(text)).toBe(read);
  expect(asOneLine(text)).toHaveLength(text.length);
  expect(asOneLine(text).replace(/[\u2060\u200b]/g, '')).toBe(read);
});
