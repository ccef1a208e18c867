// Finds typed text among a page's letters, as a reader would: across the ends of lines, and across a word's division.
import { fold, foldQuery, type FoldedText } from './foldText';

export interface FindOptions {
  caseSensitive?: boolean;
  wholeWord?: boolean;
}

/** A character of the page; after each line comes one more, a `LINE_END`. */
export interface Letter {
  c: string;
  /** This blank may only be the spacing of a word, and this line's end only that of its large first letter. */
  isDoubtful?: true;
  /** Behind this line's end, its row goes on: with the next cell, say. */
  isWithinRow?: true;
  /** As the 5 of 10⁵. */
  isRaised?: true;
  /** As what a program has recognised in a scan. */
  isInvisible?: true;
}

/** The positions of a match's first and last letter. */
export interface Match {
  first: number;
  last: number;
}

export const LINE_END = '\n';

const WORD = /[\p{L}\p{N}_]/u;
const MARK = /^\p{M}/u;
const SOFT_HYPHEN = '\u00ad';
/** A heading or a name whose letters stand apart, with a typed blank between each two. Fewer may be a list. */
const SPACED_OUT = /(?<!\S)\p{L}\p{M}*(?: \p{L}\p{M}*){3,}(?!\S)/gu;
const ACCENT = /^[\u0300-\u036f]$/;
const CAPITAL = /^\p{Lu}/u;
/** Scripts whose lines end anywhere, in the middle of a word too; and their punctuation. */
export const WRAPS_ANYWHERE =
  /[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\p{sc=Hangul}\p{sc=Bopomofo}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}\uff01-\uffee]/u;

/** Behind these signs a long address goes on in the next line. */
const WITHIN_ADDRESS = /\S[/_=&?@]$/;

/** Beside these letters a narrow gap is set, which some people type as a blank; and between them, a blank only spreads a short name. */
const SET_APART = /[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\uff01-\uffee]/u;

/** Numbers and Latin words are set off from Korean letters in the same way. */
const SET_OFF = /\p{sc=Hangul}[^\p{sc=Hangul}\s]|[^\p{sc=Hangul}\s]\p{sc=Hangul}/u;

/** From a unit of the folded text to the unit at which a match may go on instead. */
type Leaps = Map<number, number>;

/** Nearly every Korean has one of these. */
const FAMILY_NAME =
  '남궁|황보|제갈|사공|선우|서문|독고|동방|[김이박최정강조윤장임한오서신권황안송류유전홍고문양손배백허남심노하곽성차주우구민진나지엄채원천방공현함변염여추도소석선설마길연위표명기반왕금옥육인맹제모탁국어은편용예봉경]';

/** Korean names are written with and without a blank behind the family name. But "이 사회" is this society, and "이사회" a board. */
const [NAME_IN_ONE, NAME_IN_TWO] = ['', ' +'].map(
  blank => new RegExp(`^(${FAMILY_NAME})${blank}((?!사회)\\p{sc=Hangul}{2})$`, 'u'),
) as [RegExp, RegExp];

/** As people type 10⁵ and s⁻¹. */
const TO_THE_POWER = /(?<=[\p{L}\p{N})])\^(?=[-+\u2212]?\p{N})/gu;

/** Matches never overlap. */
export function findText(letters: Letter[], query: string, options: FindOptions = {}): Match[] {
  const found = findAsTyped(letters, query, options);
  const others = [...findKoreanName(letters, query, options), ...findPower(letters, query, options)].filter(({ first, last }) =>
    found.every(match => match.first > last || match.last < first),
  );
  return others.length ? [...found, ...others].sort((a, b) => a.first - b.first) : found;
}

function findKoreanName(letters: Letter[], query: string, options: FindOptions): Match[] {
  const typed = query.normalize('NFC').trim();
  const [divided, joined] = [typed.replace(NAME_IN_ONE, '$1 $2'), typed.replace(NAME_IN_TWO, '$1$2')];
  if (divided === joined) return [];
  const other = findAsTyped(letters, divided === typed ? joined : divided, options);
  return other.filter(({ first }) => !WORD.test(letters[first - 1]?.c ?? ''));
}

function findPower(letters: Letter[], query: string, options: FindOptions): Match[] {
  const raised = query.replace(TO_THE_POWER, '');
  if (raised === query) return [];
  return findAsTyped(letters, raised, options).filter(({ first, last }) =>
    letters.slice(first, last + 1).some(({ isRaised }) => isRaised),
  );
}

function findAsTyped(letters: Letter[], query: string, { caseSensitive = false, wholeWord = false }: FindOptions): Match[] {
  const wanted = foldQuery(query, caseSensitive);
  if (!wanted) return [];
  const page = fold(
    letters.map(({ c }) => c),
    caseSensitive,
  );
  const leaps = leapsOverBlanks(letters, page);
  const isCapital = (unit: number) => !caseSensitive && CAPITAL.test(letters[page.from[unit]!]!.c);
  const search: Search = { text: page.text, wanted, leaps, isCapital, inVain: new Set() };
  const matches: Match[] = [];

  for (let start = page.text.indexOf(wanted[0]!); start >= 0;) {
    const end = endOfMatch(search, start + 1, 1);
    const match = end !== undefined &&
      coversWholeLetters(page, start, end) && { first: page.from[start]!, last: withMarks(letters, page.from[end - 1]!) };
    const counts = match && !(wholeWord && touchesWord(letters, match));
    if (counts) matches.push(match);
    start = page.text.indexOf(wanted[0]!, counts ? end : start + 1);
  }
  return matches;
}

function leapsOverBlanks(letters: Letter[], { text, from }: FoldedText): Leaps {
  const leaps: Leaps = new Map();
  for (const { 0: word, index } of text.matchAll(SPACED_OUT)) {
    for (let blank = word.indexOf(' '); blank >= 0; blank = word.indexOf(' ', blank + 1))
      leaps.set(index + blank, index + blank + 1);
  }
  for (let blank = text.indexOf(' '); blank >= 0 && blank + 1 < text.length; blank = text.indexOf(' ', blank + 1)) {
    const [before, after] = [from[blank - 1]!, from[blank + 1]!];
    const between = letters.slice(before + 1, after).map(({ c }) => c);
    if (!between.includes(LINE_END) || letters[from[blank]!]!.isDoubtful) {
      const spreads = SET_APART.test(letters[before]?.c ?? '') && SET_APART.test(letters[after]!.c);
      if (spreads || letters[from[blank]!]!.isDoubtful) leaps.set(blank, blank + 1);
      continue;
    }
    let wordEnd = blank;
    while (text[wordEnd - 1] === '-') wordEnd--;
    const isDivided = (wordEnd < blank || between.includes(SOFT_HYPHEN)) && WORD.test(text[wordEnd - 1] ?? '');
    if (isDivided) leaps.set(wordEnd, blank + 1);
    const isAddress = WITHIN_ADDRESS.test(text.slice(Math.max(0, blank - 2), blank));
    if (isDivided || isAddress || WRAPS_ANYWHERE.test(letters[before]!.c) || WRAPS_ANYWHERE.test(letters[after]!.c))
      leaps.set(blank, blank + 1);
  }
  return leaps;
}

interface Search {
  text: string;
  wanted: string;
  leaps: Leaps;
  isCapital(unit: number): boolean;
  /**
   * The leaps behind which the rest of `wanted` doesn't stand, each with how much was found before it. Else every blank between
   * Chinese signs would double the work.
   */
  inVain: Set<number>;
}

/** Where the match ends, if the rest of `wanted` from `done` on stands at `at`. */
function endOfMatch(search: Search, at: number, done: number): number | undefined {
  const { text, wanted, leaps, isCapital, inVain } = search;
  for (; done < wanted.length; at++, done++) {
    const beyond = leaps.get(at);
    const leap = at * wanted.length + done;
    if (beyond !== undefined && !inVain.has(leap)) {
      const end = endOfMatch(search, beyond, done);
      if (end !== undefined) return end;
      inVain.add(leap);
    }
    const around = text.slice(at - 1, at + 1);
    if (wanted[done] === ' ' && text[at] !== ' ' && (SET_APART.test(around) || SET_OFF.test(around))) done++;
    // Capitals often go without their accents: "GARCIA", "Emile", and all of Greek.
    while (text[at] !== wanted[done] && ACCENT.test(wanted[done] ?? '') && isCapital(at - 1)) done++;
    if (done === wanted.length) return at;
    if (text[at] !== wanted[done]) return undefined;
  }
  return at;
}

/** So that "e" finds no "é", and "f" no half of a ligature. */
function coversWholeLetters({ text, from }: FoldedText, start: number, end: number): boolean {
  return from[start - 1] !== from[start] && from[end] !== from[end - 1] && !MARK.test(text.slice(end, end + 2));
}

/** Those of its last letter that folding has left out. */
export function withMarks(letters: Letter[], last: number): number {
  while (MARK.test(letters[last + 1]?.c ?? '')) last++;
  return last;
}

export function touchesWord(letters: Letter[], { first, last }: Match): boolean {
  return WORD.test(letters[first - 1]?.c ?? '') || WORD.test(letters[last + 1]?.c ?? '');
}
