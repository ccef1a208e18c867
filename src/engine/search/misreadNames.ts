// Finds names that a program has misread when it recognised a scan: "Claramitaro" for "Ciaramitaro", "Srnith", "0rtiz".
import type { Letter, Match } from './findText';
import { plainLetter, withoutAccents } from './plainLetters';

/** What stands there, and what it may have been. One vowel for another would tell Anderson and Andersen alike. */
const TAKEN_FOR = [
  ...pairs('l', 'i'),
  ...pairs('I', 'l'),
  ...pairs('1|!', 'il'),
  ...pairs('0', 'o'),
  ...pairs('5', 's'),
  ...pairs('8', 'b'),
  ...pairs('i', 'l'),
  ...pairs('h', 'b'),
  ...pairs('b', 'h'),
  ...pairs('c', 'e'),
  ...pairs('e', 'c'),
  ...pairs('l', 't'),
  ...pairs('t', 'l'),
  ['rn', 'm'],
  ['m', 'rn'],
  ['cl', 'd'],
  ['d', 'cl'],
  ['vv', 'w'],
  ['w', 'vv'],
] as const;

function pairs(seen: string, meant: string): [string, string][] {
  return [...seen].flatMap(one => [...meant].map((other): [string, string] => [one, other]));
}

const NAME = /^[\p{sc=Latn}\s.'-]+$/u;
/** Shorter names would be found in too many other words. */
const SHORTEST = 5;
/** One mistake in so many. */
const LETTERS_FOR_ONE = 4;
/** "1sabel", "lsabel". But a name is no word within a sentence. */
const BEGINS_NAME = /^[\p{Lu}\p{Nd}l|!]/u;
const WORD = /[\p{L}\p{N}]/u;
const BLANK = /^\s$/;

/** Only among letters that a program has recognised. Some may be spelled as typed. */
export function findMisread(letters: Letter[], typed: string): Match[] {
  const name = withoutAccents(typed.trim()).toLowerCase().replace(/\s+/g, ' ');
  const { length } = name.replace(/[^\p{L}]/gu, '');
  if (length < SHORTEST || !NAME.test(name)) return [];
  const mostMistakes = Math.floor(length / LETTERS_FOR_ONE);
  const isPartOfWord = (at: number) => WORD.test(letters[at]?.c ?? '');
  const found: Match[] = [];
  const begins = new Set([
    name[0]!.toUpperCase(),
    ...TAKEN_FOR.flatMap(([seen, meant]) => (name.startsWith(meant) ? seen[0]! : [])),
  ]);
  for (let first = 0; first < letters.length; first++) {
    const { c, isInvisible } = letters[first]!;
    if (!isInvisible || !begins.has(c < '\x80' ? c : plainLetter(c))) continue;
    if (!BEGINS_NAME.test(c) || isPartOfWord(first - 1)) continue;
    const last = lastOfName(letters, first, name, mostMistakes);
    if (last === undefined || isPartOfWord(last + 1)) continue;
    found.push({ first, last });
    first = last;
  }
  return found;
}

/** The last letter of `name`, if it stands at `at` with no more mistakes than that. */
function lastOfName(letters: Letter[], at: number, name: string, mistakes: number): number | undefined {
  if (!name) return at - 1;
  const c = letters[at]?.c;
  if (c === undefined) return undefined;
  if (name.startsWith(' ')) {
    let next = at;
    while (BLANK.test(letters[next]?.c ?? '')) next++;
    return next > at ? lastOfName(letters, next, name.slice(1), mistakes) : undefined;
  }
  if (plainLetter(c).toLowerCase() === name[0]) {
    const last = lastOfName(letters, at + 1, name.slice(1), mistakes);
    if (last !== undefined) return last;
  }
  if (!mistakes) return undefined;
  for (const [seen, meant] of TAKEN_FOR) {
    if (!name.startsWith(meant) || c !== seen[0] || (seen[1] && letters[at + 1]?.c !== seen[1])) continue;
    const last = lastOfName(letters, at + seen.length, name.slice(meant.length), mistakes - 1);
    if (last !== undefined) return last;
  }
  return undefined;
}
