// What a search misses only by its spelling: accents that keyboards and tickets leave out, "ue" for "ü", numbers in other groups.
import { findText, type FindOptions, type Letter, type Match } from './findText';
import { fold } from './foldText';

/** As passports have them. The last two are one letter to many who type Arabic. */
const PLAIN: Record<string, string> = { ø: 'o', ł: 'l', đ: 'd', ð: 'd', þ: 'th', ı: 'i', æ: 'a', œ: 'o', ة: 'ه' };
/** A Russian й is a letter of its own. */
const ACCENT = /(?<!\p{sc=Cyrl})[\u0300-\u036f]|[\u0301\u0653-\u0655]/gu;
const MARK = /^\p{M}/u;
/** Within a number, or beside it. */
const SEPARATOR = /^[\s.,'’/\u2010-\u2015-]$/u;
const [ALPHANUMERIC, DIGIT, LETTER] = [/^[\p{L}\p{N}]/u, /^\p{Nd}$/u, /^\p{L}/u];
/** Shorter names stand within too many other words, and shorter numbers are mostly others, such as 10.5 and 105. */
const [LONG_NAME, LONG_NUMBER] = [5, 6];
const SHORTEST = 3;

/** Besides what `findText` has found there. */
export function findOtherwise(letters: Letter[], query: string, options: FindOptions, found: Match[]): Match[] {
  const typed = [...query.trim()].map(c => ({ c }));
  const wanted = skeletonOf(typed);
  if (!wanted || skeletonOf(letters).split(wanted).length - 1 <= found.length) return [];
  const plain = plainly(typed)
    .map(({ c }) => c)
    .join('');
  const count = plain.replace(/[^\p{L}\p{N}]/gu, '').length;
  const hasDigits = /\p{Nd}/u.test(plain);
  const isLong = count >= (hasDigits ? LONG_NUMBER : LONG_NAME);
  if (count < SHORTEST || (hasDigits && !isLong)) return [];
  const hasAccents = typed.some(({ c }) => plainLetter(c) !== c);
  const wholeWord = options.wholeWord || hasAccents || !isLong;
  const partsNumber = (at: number) => DIGIT.test(letters[at]?.c ?? '') && DIGIT.test(letters[at + 1]?.c ?? '');
  return findText(plainly(letters), plain, { ...options, wholeWord })
    .map(({ first, last }) => ({ first, last: withMarks(letters, last) }))
    .filter(({ first, last }) => !partsNumber(first - 1) && !partsNumber(last))
    .filter(({ first, last }) => !found.some(match => match.first <= last && first <= match.last));
}

function withMarks(letters: Letter[], last: number): number {
  while (MARK.test(letters[last + 1]?.c ?? '')) last++;
  return last;
}

/** Each letter keeps its place in the list. What doesn't count becomes empty. */
function plainly(letters: Letter[]): Letter[] {
  let joinedTo = 0;
  return letters.map((letter, at) => {
    const before = letters[at - 1]?.c ?? '';
    if (at >= joinedTo && SEPARATOR.test(letter.c) && ALPHANUMERIC.test(before)) {
      let next = at + 1;
      while (SEPARATOR.test(letters[next]?.c ?? '')) next++;
      const after = letters[next]?.c ?? '';
      if (ALPHANUMERIC.test(after) && (DIGIT.test(before) || DIGIT.test(after))) joinedTo = next;
    }
    const c = at < joinedTo || isOfUmlaut(letters, at) ? '' : plainLetter(letter.c);
    return c === letter.c ? letter : { ...letter, c };
  });
}

/** The "e" of "Mueller", but not that of "Bauer" or "Jacques". */
function isOfUmlaut(letters: Letter[], at: number): boolean {
  const [beforeThat, before, letter, after] = [at - 2, at - 1, at, at + 1].map(place => plainLetter(letters[place]?.c ?? ''));
  return /^e$/i.test(letter!) && /^[aou]$/i.test(before!) && LETTER.test(after!) && !/^[aeoq]$/i.test(beforeThat!);
}

export const withoutAccents = (word: string) => [...word].map(plainLetter).join('');

const plainLetters = new Map<string, string>();

function plainLetter(c: string): string {
  const cached = plainLetters.get(c);
  if (cached !== undefined) return cached;
  const bare = c.normalize('NFD').replace(ACCENT, '').normalize('NFC');
  const plain = PLAIN[bare] ?? PLAIN[bare.toLowerCase()]?.toUpperCase() ?? bare;
  plainLetters.set(c, plain);
  return plain;
}

const skeletons = new Map<string, string>();

/** What all spellings share. Most pages hold it no more often than the search has found the word itself. */
function skeletonOf(letters: Letter[]): string {
  let text = '';
  for (const { c } of letters) {
    let bones = skeletons.get(c);
    if (bones === undefined) {
      bones = fold([plainLetter(c)], false).text.replace(/[^\p{L}\p{N}]|e/gu, '');
      skeletons.set(c, bones);
    }
    text += bones;
  }
  return text;
}
