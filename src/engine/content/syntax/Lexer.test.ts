import { describe, expect, test } from 'vitest';
import { latinBytes } from '../../base/latinText';
import { Lexer } from './Lexer';
import { serializeValue, type Operand, type Token } from './operands';

const name = (value: string): Operand => ({ type: 'name', value });
const word = (value: string): Token => ({ type: 'keyword', value });
const string = (text: string): Operand => ({ type: 'string', bytes: latinBytes(text) });
const dict = (entries: Record<string, Operand>): Operand => ({ type: 'dict', entries: new Map(Object.entries(entries)) });

function read(content: string) {
  const lexer = new Lexer(latinBytes(content));
  const tokens = [];
  while (!lexer.atEnd) tokens.push(lexer.token());
  return { tokens: tokens.filter(token => token !== undefined), warnings: lexer.warnings };
}

test.each<[string, Token[]]>([
  ['12 +3 -4.5 .25 -.5 6. 007', [12, 3, -4.5, 0.25, -0.5, 6, 7]],
  ['0.1234567890123456789 123456789012345678901', [0.1234567890123456789, 123456789012345678901]],
  ['true false null', [true, false, null]],
  ['0cm 1.5Tc 0d0', [0, word('cm'), 1.5, word('Tc'), 0, word('d0')]],
  ['0gx 1e5 5.5.5 rg0 - . --1', ['0gx', '1e5', '5.5.5', 'rg0', '-', '.', '--1'].map(word)],
  ['1%one\r2 % two\n\0\f3%', [1, 2, 3]],
  ['/A#20B/A#2/ /#4a#zz/\xe9', ['A B', 'A#2', '', 'J#zz', '\xe9'].map(name)],
  ['(a\\\nb\\\r\nc) (a\r\nb\rc\nd)', [string('abc'), string('a\nb\nc\nd')]],
  ['(\\101\\0053\\777\\8) (\\n\\r\\t\\b\\f\\(\\\\\\q)', [string('A\x053\xff8'), string('\n\r\t\b\f(\\q')]],
  [`(a(b)%c) (${'long'.repeat(50)})`, [string('a(b)%c'), string('long'.repeat(50))]],
  ['<41 4><><aB>', [string('A@'), string(''), string('\xab')]],
  ['[/A B 1 [null]]', [[name('A'), name('B'), 1, [null]]]],
  ['<</A 1/B word/C<</D[2]>>/A 3>>', [dict({ A: 3, B: name('word'), C: dict({ D: [2] }) })]],
])('reads %j', (content, tokens) => {
  expect(read(content)).toEqual({ tokens, warnings: [] });
});

test.each<[string, Token[], string[]]>([
  ['<4G>', [string('@')], ['Invalid hex-string character at byte 3']],
  ['<41', [string('A')], ['Truncated hex string at byte 3']],
  ['(a(b)\\', [string('a(b)')], ['Truncated literal string at byte 6']],
  ['[1 % open\n ', [[1]], ['Truncated array at byte 11']],
  ['<</A 1 ', [dict({ A: 1 })], ['Truncated dictionary at byte 7']],
  ['] {1', [1], ['Unexpected closing delimiter at byte 1', 'Unexpected brace at byte 3']],
  ['<<7/A 1>>', [dict({ A: 1 })], ['Dictionary key is not a name at byte 3']],
  ['9'.repeat(400), [0], ['Number out of range at byte 400']],
  [
    '<< /A >>',
    [dict({})],
    [
      'Unexpected closing delimiter at byte 7',
      'Dictionary value missing at byte 7',
      'Truncated dictionary at byte 7',
      'Unexpected closing delimiter at byte 8',
    ],
  ],
])('warns of fault %#', (content, tokens, warnings) => {
  expect(read(content)).toEqual({ tokens, warnings });
});

test('keeps a hundred warnings', () => {
  expect(read(']'.repeat(150)).warnings).toHaveLength(100);
});

test('reads 64 levels deep, and steps over what lies deeper', () => {
  const nested = (levels: number) => read(`${'['.repeat(levels)}1 2${']'.repeat(levels)}`);
  expect(nested(64).tokens.flat(64 as 1)).toEqual([1, 2]);
  expect(nested(65).tokens.flat(65 as 1)).toEqual([]);
  expect(nested(65).warnings).toEqual(['Nesting limit exceeded at byte 65', 'Nesting limit exceeded at byte 67']);
  expect(nested(100_000).tokens).toHaveLength(1);
});

describe('writing values', () => {
  test.each<[Operand, string]>([
    [[0.5, 3, -0, -2.25, null, true], '[0.5 3 0 -2.25 null true]'],
    [[1e-7, -1.25e-10, 1.5e21], '[0.0000001 -0.000000000125 1500000000000000000000]'],
    [[name('A B#/\xe9'), name('')], '[/A#20B#23#2F#E9 /]'],
    [[string('\x00(\xff'), string('')], '[<0028FF> <>]'],
    [dict({ 'a b': dict({}), C: [] }), '<</a#20b <<>> /C []>>'],
  ])('case %#', (value, text) => {
    expect(serializeValue(value)).toBe(text);
  });

  test('numbers of every size read back as they were', () => {
    const numbers = Array.from({ length: 600 }, (_, index) => Math.sin(index + 1) * 10 ** (index - 300));
    const short = Array.from({ length: 2000 }, (_, index) => Number((Math.sin(index) * 1000).toFixed(index % 13)) + 0);
    expect(read(serializeValue([...numbers, ...short])).tokens).toEqual([[...numbers, ...short]]);
  });

  test('what is no number is never written into content', () => {
    expect(() => serializeValue(NaN)).toThrow('out of range');
  });
});
