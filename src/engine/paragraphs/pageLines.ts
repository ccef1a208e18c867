// A page's lines as they are copied and marked. The library tells where a vowel sign of Hebrew or Arabic is drawn, but not always the
// letter that it belongs to. The page's content does: the signs are those that the paragraph editor shows.
import type { PDFPage } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { readText } from '../../mupdf/readText';
import type { TextChar, TextLine } from '../../shared/operations/core';
import { RIGHT_TO_LEFT } from '../base/scripts';
import type { PageModel } from '../content/model';
import { linesOfPage } from './lines';

const MARK = /^\p{M}/u;
const LETTER = /^[\p{L}\p{N}]/u;
/** The stretch of an Arabic word, the half-space of Persian, and marks of direction. */
const UNREAD = /^[\u0640\p{Cf}]/u;

export function pageLines(page: PDFPage, content: () => PageModel): TextLine[] {
  const lines = readText(page);
  if (!lines.some(hasVowelSigns)) return lines;
  const texts = attempt(() => linesOfPage(content(), new Map()).map(({ text }) => text));
  return texts ? withSignsAsWritten(lines, texts) : lines;
}

const hasVowelSigns = ({ text }: TextLine) => RIGHT_TO_LEFT.test(text) && /\p{M}/u.test(text);

/** A letter with its signs, and whether a blank or the like stands before it. */
interface WrittenLetter {
  letter: string;
  signs: string[];
  beginsWord: boolean;
}

/** `texts` are those of the same page, whose lines may be others. What isn't found there keeps its signs. */
export function withSignsAsWritten(lines: TextLine[], texts: string[]): TextLine[] {
  const written = texts.flatMap(lettersOf);
  const page = bareText(written);
  let reached = 0;

  function find(chars: TextChar[]): WrittenLetter[] | undefined {
    const own = lettersOf(textOf(chars));
    const places = own.length ? placesOf(bareText(own), page) : [];
    // The same word may stand elsewhere with other signs, or with none.
    const missing = (place: number) => signCount(own) - signCount(written.slice(place, place + own.length));
    const isWorse = (place: number, other: number) => {
      const [a, b] = [missing(place), missing(other)];
      return a > 0 !== b > 0 ? a > 0 : Math.abs(a) > Math.abs(b);
    };
    const start =
      places.includes(reached) && missing(reached) === 0
        ? reached
        : places.reduce((best, place) => (best < 0 || isWorse(best, place) ? place : best), -1);
    if (start >= 0) reached = start + own.length;
    return start < 0 ? undefined : written.slice(start, reached);
  }

  return lines.map(line => {
    const whole = find(line.chars);
    if (!whole && !hasVowelSigns(line)) return line;
    const parts = whole ? [withSigns(line.chars, whole)] : wordsOf(line.chars).map(word => withSigns(word, find(word)));
    const chars = parts.flat();
    return { ...line, text: textOf(chars), chars };
  });
}

/** Each with the blank before it. */
function wordsOf(chars: TextChar[]): TextChar[][] {
  const words: TextChar[][] = [[]];
  for (const char of chars) {
    if (!char.c.trim()) words.push([]);
    words.at(-1)!.push(char);
  }
  return words;
}

const textOf = (chars: TextChar[]) => chars.map(({ c }) => c).join('');
const bareText = (letters: WrittenLetter[]) => letters.map(({ letter }) => letter).join('');
const signCount = (letters: WrittenLetter[]) => letters.reduce((count, { signs }) => count + signs.length, 0);

function placesOf(sought: string, text: string): number[] {
  const places: number[] = [];
  for (let at = text.indexOf(sought); at >= 0; at = text.indexOf(sought, at + 1)) places.push(at);
  return places;
}

/** Each is one unit long, also those of a ligature, so that a place in the joined text is one among the letters. */
function lettersOf(text: string): WrittenLetter[] {
  const letters: WrittenLetter[] = [];
  let beginsWord = true;
  // One by one: together, the signs of a letter would change their order.
  for (const c of [...text].flatMap(char => [...char.normalize('NFKD')])) {
    if (UNREAD.test(c)) continue;
    if (MARK.test(c)) letters.at(-1)?.signs.push(c);
    else if (LETTER.test(c)) {
      for (const letter of c.split('')) letters.push({ letter, signs: [], beginsWord });
      beginsWord = false;
    } else beginsWord = true;
  }
  return letters;
}

function withSigns(chars: TextChar[], written?: WrittenLetter[]): TextChar[] {
  if (!written) return chars;
  let at = 0;
  return chars.flatMap((char): TextChar[] => {
    if (char.isUndrawn && written[at]?.beginsWord === false) return [];
    if (MARK.test(char.c)) return RIGHT_TO_LEFT.test(char.c) ? [] : [char];
    const own = lettersOf(char.c);
    const signs = written.slice(at, (at += own.length)).flatMap(letter => letter.signs);
    if (!own.length || !RIGHT_TO_LEFT.test(char.c)) return [char];
    for (const sign of own.flatMap(letter => letter.signs)) if (signs.includes(sign)) signs.splice(signs.indexOf(sign), 1);
    const [x, y, , , left, bottom] = char.quad;
    const quad: TextChar['quad'] = [x, y, x, y, left, bottom, left, bottom];
    return [char, ...signs.map(c => ({ ...char, c, quad }))];
  });
}
