// What a search misses only by its spelling: accents that keyboards and tickets leave out, "ue" for "ü", numbers in other groups,
// dates and names in another order, months by their names, and what was misread in a scan.
import { HALF_SPACE } from '../../shared/text/halfSpace';
import { findText, LINE_END, touchesWord, withMarks, type FindOptions, type Letter, type Match } from './findText';
import { fold, plainSign } from './foldText';
import { asLatin } from './lookAlikes';
import { findMisread } from './misreadNames';
import { plainLetter, withoutAccents } from './plainLetters';
import { findSameWords, withoutBreaksInWords } from './sameWords';

// The signs that a keyboard has stand for the others, too.
/** Also the accent that stands in for them. */
const QUOTE = /^["¨«»]$/;
const APOSTROPHE = /^['`´]$/;
/** Within a number, or beside it. */
const SEPARATOR = /^[\s.,'/()-]$/;
/** As in "(030) 12345" and "+49 30 12345", which may stand there without. */
const AROUND_NUMBER = /^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu;
const UNCOUNTED = /[^\p{L}\p{N}]/gu;
const [ALPHANUMERIC, DIGIT, LETTER] = [/^[\p{L}\p{N}]/u, /^\p{Nd}$/u, /^\p{L}/u];
/** Shorter names stand within too many other words, and shorter numbers are mostly others, such as 10.5 and 105. */
const [LONG_NAME, LONG_NUMBER] = [5, 6];
const SHORTEST = 3;
/** But "the rapist" is no therapist. */
const PARTS_OF_NAME = /^\p{Lu}\S*(?:\s+\p{Lu}\S*)+$/u;
const NAME = /^[\p{L}\p{M}.'-]+$/u;
const [MOST_NAMES, LONGEST_NAME] = [4, 30];
const ARABIC_WORDS = /\p{sc=Arab}\s+\p{sc=Arab}/u;
const LONGEST_ARABIC_WORD = 14;
const UNTOLD = '\ufffd';
/** One in so many may be untold. */
const LETTERS_FOR_UNTOLD = 3;
const BETWEEN_NAMES = /^[,/]$/;
/** The half-space before it is lost in many files, as is the one within the word. */
const PERSIAN_PLURAL = /^ها/;
/** The "M." of "Erika M. Müller", with the blank behind it. */
const MIDDLE_INITIALS = /(?<=\p{L}{2}\s+)(?:\p{Lu}(?:\.\s*|\s+))+(?=(?:\p{Ll}+\s+){0,2}\p{Lu}[\p{L}'])/gu;
/** So a sum may be shorter. */
const IN_THOUSANDS = /^(?:\d{4,}|\d{1,3}(?:[\s.,']\d{3})+)$/u;
/** Keyboards lack the sign before units. */
const MICRO = /(?<=[\p{Nd}/]\s?)u(?=(?:[AFgJlmMNsVW]|mol)(?!\p{L}))/giu;
/** But no date, and no address. */
const DECIMAL = /(?<![\p{L}\d.,])(\d+)([.,])(\d+)(?![\p{L}\d]|[.,]\d)/gu;
/** "28.2.2022", "28/02/22", "2022-02-28", "2022年2月28日". */
const DATE =
  /(?<![\p{N}./-])(?:(?<first>\d{1,2})(?<sign>\s?[./-]\s?)(?<second>\d{1,2})\k<sign>(?<last>\d{4}|\d\d)|(?<year>\d{4})\s?[./年-]\s?(?<month>\d{1,2})\s?[./月-]\s?(?<day>\d{1,2})日?)(?!\p{N}|[./-]\p{N})/gu;

/** "15. Mai 1943", "15 de mayo de 1943", "May 15th, 1943", "1943. május 15." */
const DATE_IN_WORDS =
  /(?<!\p{N})(?:(?<day>\d{1,2})(?:\p{L}{2}|[.º])?\s+(?:(?:de|of)\s+)?(?<month>\p{L}{3,})\.?,?\s+(?:del?\s+)?(?<year>\d{4})|(?<monthFirst>\p{L}{3,15})\.?\s+(?<dayBehind>\d{1,2})(?:\p{L}{2})?,?\s+(?<yearLast>\d{4})|(?<yearFirst>\d{4})\.?\s+(?<monthBehind>\p{L}{3,})\.?\s+(?<dayLast>\d{1,2}))(?!\p{N})/gu;
/** Of the spelling dictionaries, and some more. */
const LANGUAGES_OF_MONTHS = 'en-GB en-US de de-AT fr es it nl pl pt ru tr cs el sv da nb fi sk sl hu ro uk bg'.split(' ');

/** Besides what `findText` has found there. */
export function findOtherwise(written: Letter[], typed: string, options: FindOptions, found: Match[]): Match[] {
  const letters = written.map(letter => {
    const c = plainSign(letter.c);
    return c === letter.c ? letter : { ...letter, c };
  });
  const query = Array.from(typed, plainSign).join('');
  const bones = skeletonOf(letters);
  const others = sameDates(letters, query).filter(date => !overlaps(date, found));
  const alike = holdsMore(bones, query, found)
    ? [
        ...findAlike(letters, bones, query, options, found),
        ...findSameWords(letters, query),
        ...findBroken(letters, query, options),
        ...findHalfSpaced(letters, query, options),
        ...findTightWords(letters, query, options),
      ]
    : [];
  const finds = [findMicro, findDecimal, findWithInitials, findMisread, findHalfTold].flatMap(find =>
    find(letters, query, options),
  );
  for (const match of [...alike, ...findSwapped(letters, bones, query, options), ...finds])
    if (!overlaps(match, found) && !overlaps(match, others)) others.push(match);
  return others.sort((a, b) => a.first - b.first);
}

const holdsMore = (bones: string, query: string, found: Match[]) =>
  bones.split(skeletonOf([...query].map(c => ({ c })))).length - 1 > found.length;

const overlaps = ({ first, last }: Match, others: Match[]) => others.some(other => other.first <= last && first <= other.last);

const textFrom = (letters: Letter[]) => (from: number, to: number) =>
  letters
    .slice(Math.max(0, from), to)
    .map(({ c }) => c)
    .join('');

/** "Erika M. Müller", for who has typed "Erika Müller". */
function findWithInitials(letters: Letter[], query: string, options: FindOptions): Match[] {
  const names = query.trim().split(/\s+/);
  if (names.length < 2 || !names.every(name => NAME.test(name))) return [];
  const initials = Array.from(inOneText(letters).matchAll(MIDDLE_INITIALS), ({ index, 0: piece }) => ({
    first: index,
    last: index + piece.length - 1,
  }));
  if (!initials.length) return [];
  const page = [...letters];
  for (const { first, last } of initials) for (let at = first; at <= last; at++) page[at] = { ...letters[at]!, c: '' };
  return findAlike(page, skeletonOf(page), query, { ...options, wholeWord: true }, []).filter(
    match => overlaps(match, initials) && /^\p{Lu}/u.test(letters[match.first]!.c),
  );
}

/** Payslips, lists and tickets have the surname first: "ROSSI MARIO", "Müller, Erika", "MUELLER/ERIKA". */
function findSwapped(letters: Letter[], bones: string, query: string, options: FindOptions): Match[] {
  const names = query.split(/[\s,/]+/).filter(Boolean);
  if (names.length < 2 || names.length > MOST_NAMES || !names.every(name => NAME.test(name))) return [];
  const swapped = names.slice(1).map((_, at) => [...names.slice(at + 1), ...names.slice(0, at + 1)].join(' '));
  const likely = swapped.filter(name => bones.includes(skeletonOf([...name].map(c => ({ c })))));
  if (!likely.length) return [];
  const page = letters.map(letter => (BETWEEN_NAMES.test(letter.c) ? { ...letter, c: ' ' } : letter));
  const textOf = textFrom(letters);
  return likely
    .flatMap(name => findAlike(page, bones, name, { ...options, wholeWord: true }, []))
    .filter(({ first, last }) => {
      const text = textOf(first, last + 1);
      // As in "Anna Rossi, Mario Bianchi".
      const areOfTwo =
        /\p{Lu}[\p{L}\p{M}'\u2019-]*\s$/u.test(textOf(first - LONGEST_NAME, first)) &&
        /^\s\p{Lu}/u.test(textOf(last + 1, last + 3));
      const isName = /^\p{Lu}.*[\s,/]\p{Lu}/su.test(text) && !/\p{Ll}\.\s/u.test(text);
      const isInOneRow = letters.slice(first, last).every(({ c, isWithinRow }) => c !== LINE_END || isWithinRow);
      return isName && isInOneRow && !areOfTwo;
    });
}

function findAlike(letters: Letter[], bones: string, query: string, options: FindOptions, found: Match[]): Match[] {
  const hasDigits = /\p{Nd}/u.test(query);
  const asked = hasDigits ? query.replace(AROUND_NUMBER, '') : query.trim();
  if (!holdsMore(bones, query, found)) return [];
  const typed = [...asked].map(c => ({ c }));
  const plain = plainly(typed)
    .map(({ c }) => c)
    .join('');
  const count = plain.replace(UNCOUNTED, '').length;
  const isLong = count >= (hasDigits ? LONG_NUMBER : LONG_NAME);
  if (count < SHORTEST || (hasDigits && !isLong && !IN_THOUSANDS.test(asked))) return [];
  const accents = accentsIn(query);
  const wholeWord = options.wholeWord || !isLong;
  const isWhole = (match: Match) => wholeWord || accents === 0 || !touchesWord(letters, match) || isInAddress(letters, match);
  const partsNumber = (at: number) => DIGIT.test(letters[at]?.c ?? '') && DIGIT.test(letters[at + 1]?.c ?? '');
  /** So it may stand behind a country's code, as "333 202 1663" in "+393332021663". But no sum or date does. */
  const isUngrouped = ({ first, last }: Match) =>
    isLong && !/[.,/]/.test(asked) && /^\p{Nd}+$/u.test(textFrom(letters)(first, last + 1));
  function isMeant({ first, last }: Match): boolean {
    const text = textFrom(letters)(first, last + 1);
    if (hasDigits && !isLong && !IN_THOUSANDS.test(text)) return false;
    // Who types accents means these, as "nhận" and not "nhân". But they may be left out there, or have other codes.
    return accents === 0 || accentsIn(text) < accents || inOneCode(text) === inOneCode(asked);
  }
  const page = plainly(letters);
  const inOneWord = !hasDigits && isLong ? findInOneWord(page, letters, plain, options) : [];
  const names = hasDigits ? [] : findNames(page, letters, typed, options);
  return [...findText(page, plain, { ...options, wholeWord }), ...inOneWord, ...names]
    .sort((a, b) => a.first - b.first)
    .map(({ first, last }) => ({ first, last: withMarks(letters, last) }))
    .filter(match => !partsNumber(match.last) && (!partsNumber(match.first - 1) || isUngrouped(match)))
    .filter((match, at, all) => !overlaps(match, found) && !overlaps(match, all.slice(0, at)))
    .filter(match => isWhole(match) && isMeant(match));
}

/** "amueller@example.org" has the name of a Müller, for which it has no accents. */
function isInAddress(letters: Letter[], match: Match): boolean {
  return /@|:\/\/|^www\./.test(around(letters, match, /^\S/));
}

/** The match with all letters beside it that are alike. */
function around(letters: Letter[], { first, last }: Match, alike: RegExp): string {
  const isPart = (at: number) => alike.test(letters[at]?.c ?? '');
  while (isPart(first - 1)) first--;
  while (isPart(last + 1)) last++;
  return textFrom(letters)(first, last + 1);
}

function findBroken(letters: Letter[], query: string, options: FindOptions): Match[] {
  if (query.replace(UNCOUNTED, '').length < (/\p{Nd}/u.test(query) ? LONG_NUMBER : LONG_NAME)) return [];
  const page = withoutBreaksInWords(letters);
  const isBroken = ({ first, last }: Match) => page.slice(first, last).some(({ c }, at) => c !== letters[first + at]!.c);
  return findText(page, query, options).filter(isBroken);
}

/** Many type a blank for the half-space of Persian. Nobody sees which of the two stands there. */
function findHalfSpaced(letters: Letter[], query: string, options: FindOptions): Match[] {
  if (!query.includes(HALF_SPACE) && !letters.some(({ c }) => c === HALF_SPACE)) return [];
  const page = letters.map(letter => (letter.c === HALF_SPACE ? { ...letter, c: ' ' } : letter));
  return findText(page, query.replaceAll(HALF_SPACE, ' '), options);
}

/** In tight Arabic and Persian lines the blanks are hardly seen, and get lost. */
function findTightWords(letters: Letter[], query: string, options: FindOptions): Match[] {
  const joined = query.replace(/\s+/g, '');
  if (!ARABIC_WORDS.test(query) || joined.length < LONG_NAME) return [];
  return findText(letters, joined, { ...options, wholeWord: false }).filter(
    match => around(letters, match, /^[\p{L}\p{M}\u200c]/u).length > LONGEST_ARABIC_WORD,
  );
}

/** Some fonts don't tell each of their letters, such as the last one of a word in a script: "Schwar\ufffd". */
function findHalfTold(letters: Letter[], query: string): Match[] {
  const isUntold = ({ c }: Letter) => c === UNTOLD;
  const plain = (c: string) => plainLetter(c).toLowerCase();
  const typed = [...query.trim()].map(plain);
  if (typed.length < LONG_NAME || !letters.some(isUntold)) return [];
  return letters.flatMap((_, first) => {
    const match = { first, last: first + typed.length - 1 };
    const own = letters.slice(first, match.last + 1);
    const untold = own.filter(isUntold).length;
    const isAlike = own.length === typed.length && own.every((letter, at) => isUntold(letter) || plain(letter.c) === typed[at]);
    return isAlike && untold > 0 && untold * LETTERS_FOR_UNTOLD <= typed.length && !touchesWord(letters, match) ? match : [];
  });
}

/** Payrolls and tickets write "O'Brien" as "OBRIEN" or "O BRIEN". But "he'll" is no hell. */
function findNames(page: Letter[], letters: Letter[], typed: Letter[], options: FindOptions): Match[] {
  const isWithin = (own: Letter[], at: number) =>
    APOSTROPHE.test(own[at]!.c) && LETTER.test(own[at - 1]?.c ?? '') && LETTER.test(own[at + 1]?.c ?? '');
  const written = (plain: Letter[], own: Letter[], c: string) =>
    plain.map((letter, at) => (isWithin(own, at) ? { ...letter, c } : letter));
  return ['', ' ']
    .flatMap(c => {
      const name = written(plainly(typed), typed, c).map(letter => letter.c);
      return findText(written(page, letters, c), name.join(''), { ...options, wholeWord: true });
    })
    .filter(({ first, last }) => letters.slice(first, last + 1).some(({ c }) => /\p{Lu}/u.test(c)));
}

/** Recognised text and forms may lack the blank within a name, and so may what is typed. */
function findInOneWord(page: Letter[], letters: Letter[], name: string, options: FindOptions): Match[] {
  const joined = name.replace(/\s+/g, '');
  if (joined !== name) {
    const textOf = textFrom(page);
    const isPlural = ({ first, last }: Match) =>
      !ALPHANUMERIC.test(textOf(first - 1, first)) && PERSIAN_PLURAL.test(textOf(last + 1, last + 3));
    return findText(page, joined, options).filter(match => !touchesWord(page, match) || isPlural(match));
  }
  const withoutBlanks = page.map(letter => (/^\s$/.test(letter.c) ? { ...letter, c: '' } : letter));
  return findText(withoutBlanks, name, { ...options, wholeWord: false }).filter(({ first, last }) => {
    const text = letters.slice(first, last + 1).map(({ c }) => c);
    const isWhole = [first - 1, last + 1].every(at => !ALPHANUMERIC.test(letters[at]?.c ?? ''));
    return isWhole && PARTS_OF_NAME.test(text.join(''));
  });
}

function sameDates(letters: Letter[], query: string): Match[] {
  const typed = [...query.trim()].map(c => ({ c }));
  const date = datesIn(typed)[0];
  if (!date || date.last - date.first + 1 < typed.length) return [];
  const isSameYear = (year: string) => year.endsWith(date.year) || date.year.endsWith(year);
  return datesIn(letters).filter(({ day, year }) => day === date.day && isSameYear(year));
}

/** With one unit for each letter, also for those that are written with several: none of them is a figure or a plain letter. */
const inOneText = (letters: Letter[]) => letters.map(({ c }) => (c.length === 1 ? c : '\ufffd')).join('');

/** American ones in figures have the month first. */
function datesIn(letters: Letter[]): (Match & { day: string; year: string })[] {
  const text = inOneText(letters);
  const inWords = [...text.matchAll(DATE_IN_WORDS)].flatMap(({ index, 0: piece, groups }) => {
    const { day, dayBehind, dayLast, month, monthFirst, monthBehind, year, yearLast, yearFirst } = groups!;
    const number = monthNumber((month ?? monthFirst ?? monthBehind)!);
    if (!number) return [];
    const match = { first: index, last: index + piece.length - 1 };
    return { ...match, day: `${Number(day ?? dayBehind ?? dayLast)}.${number}`, year: (year ?? yearLast ?? yearFirst)! };
  });
  const inFigures = Array.from(text.matchAll(DATE), ({ index, 0: piece, groups }) => {
    const { first, second, last, year = last, month = second, day = first } = groups!;
    const [a, b] = [Number(day), Number(month)];
    return { first: index, last: index + piece.length - 1, day: (b > 12 ? [b, a] : [a, b]).join('.'), year: year! };
  });
  return [...inFigures, ...inWords];
}

let monthNumbers: Map<string, number> | undefined;

/** From 1. Nothing where the word names none. */
export function monthNumber(word: string): number | undefined {
  monthNumbers ??= new Map([...LANGUAGES_OF_MONTHS.flatMap(monthsIn), ['sept', 9]]);
  return monthNumbers.get(withoutAccents(word.toLowerCase()));
}

/** In full and cut short, as they stand alone and beside a day. */
function monthsIn(language: string): [name: string, number: number][] {
  const forms = [
    { month: 'long' },
    { month: 'short' },
    { month: 'long', day: 'numeric' },
    { month: 'short', day: 'numeric' },
  ] as const;
  const names = forms.flatMap(form => {
    const format = new Intl.DateTimeFormat(language, { ...form, timeZone: 'UTC' });
    return Array.from({ length: 12 }, (_, at): [string, number] => {
      const name = format.formatToParts(Date.UTC(2026, at, 14)).find(({ type }) => type === 'month')!.value;
      return [withoutAccents(name.toLowerCase()).replace('.', ''), at + 1];
    });
  });
  // Some languages have figures instead.
  return names.filter(([name]) => /^\p{L}{3}/u.test(name));
}

const inOneCode = (text: string) => text.normalize('NFC').toLowerCase().replace(UNCOUNTED, '');
const accentsIn = (text: string) => [...inOneCode(text)].filter(c => plainLetter(c) !== c).length;

const isBlankCode = (letters: Letter[], at: number) => ['%', '2', '0'].every((c, place) => letters[at + place]?.c === c);

/** In web addresses, which stand below printed pages, the parts of a name are joined by signs, as in "Anna+Berg" and "Anna%20Berg". */
function withBlanksOfAddresses(letters: Letter[]): Letter[] {
  const isJoint = (at: number) => {
    const around = [at - 1, at + 1].map(place => letters[place]?.c ?? '');
    return /^[+_]$/.test(letters[at]!.c) && around.every(c => ALPHANUMERIC.test(c)) && around.some(c => LETTER.test(c));
  };
  return letters.map((letter, at) =>
    isJoint(at) || [at, at - 1, at - 2].some(start => isBlankCode(letters, start)) ? { ...letter, c: ' ' } : letter,
  );
}

/** "25 μL", for who has typed "25 uL". But 125 μL is another quantity. */
function findMicro(letters: Letter[], query: string, options: FindOptions): Match[] {
  const meant = query.replace(MICRO, 'μ');
  if (meant === query) return [];
  const whole = { ...options, wholeWord: true };
  const found = findText(letters, meant, whole);
  return [...found, ...findOtherwise(letters, meant, whole, found)];
}

/** "12,50", for who has typed "12.50". Persian fonts draw the point like a comma. */
function findDecimal(letters: Letter[], query: string, options: FindOptions): Match[] {
  const meant = query.replace(DECIMAL, (_, whole, sign, part) => `${whole}${sign === '.' ? ',' : '.'}${part}`);
  if (meant === query) return [];
  const textOf = textFrom(letters);
  return findText(letters, meant, { ...options, wholeWord: true }).filter(
    ({ first, last }) => !/\d[.,]$/.test(textOf(first - 2, first)) && !/^[.,]\d/.test(textOf(last + 1, last + 3)),
  );
}

/** Each letter keeps its place in the list. What doesn't count becomes empty. */
function plainly(written: Letter[]): Letter[] {
  const letters = withBlanksOfAddresses(written);
  let joinedTo = 0;
  return letters.map((letter, at) => {
    const before = letters[at - 1]?.c ?? '';
    if (at >= joinedTo && SEPARATOR.test(letter.c) && ALPHANUMERIC.test(before)) {
      let next = at + 1;
      while (SEPARATOR.test(letters[next]?.c ?? '')) next++;
      const after = letters[next]?.c ?? '';
      if (ALPHANUMERIC.test(after) && (DIGIT.test(before) || DIGIT.test(after))) joinedTo = next;
    }
    const isLeftOut = at < joinedTo || QUOTE.test(letter.c) || isOfUmlaut(letters, at);
    const c = isLeftOut ? '' : partsNames(letters, at) ? ' ' : asLatin(plainLetter(letter.c), letters[at + 1]?.c);
    return c === letter.c ? letter : { ...letter, c };
  });
}

/** "Jean-Luc", "J.P. Martin", "Dr. Martin". */
function partsNames(letters: Letter[], at: number): boolean {
  const [before, sign, after] = [at - 1, at, at + 1].map(place => letters[place]?.c ?? '');
  return LETTER.test(before!) && (sign === '.' || (sign === '-' && LETTER.test(after!)));
}

/** The "e" of "Mueller", but not that of "Bauer" or "Jacques". "Mikāʾel" goes on as "Mikael" does. */
function isOfUmlaut(letters: Letter[], at: number): boolean {
  if (!/^e$/i.test(plainLetter(letters[at]!.c))) return false;
  const vowel = APOSTROPHE.test(letters[at - 1]?.c ?? '') ? at - 2 : at - 1;
  const [beforeThat, before, after] = [vowel - 1, vowel, at + 1].map(place => plainLetter(letters[place]?.c ?? ''));
  return /^[aou]$/i.test(before!) && LETTER.test(after!) && !/^[aeoq]$/i.test(beforeThat!);
}

const skeletons = new Map<string, string>();

/** What all spellings share. Most pages hold it no more often than the search has found the word itself. */
function skeletonOf(letters: Letter[]): string {
  let text = '';
  for (let at = 0; at < letters.length; at++) {
    const { c } = letters[at]!;
    if (c === '%' && isBlankCode(letters, at)) {
      at += 2;
      continue;
    }
    let bones = skeletons.get(c);
    if (bones === undefined) {
      const capitals = fold([plainLetter(c)], false).text.toUpperCase();
      bones = Array.from(capitals, letter => asLatin(letter))
        .join('')
        .replace(/[^\p{L}\p{N}]|E/gu, '');
      skeletons.set(c, bones);
    }
    text += bones;
  }
  return text;
}
