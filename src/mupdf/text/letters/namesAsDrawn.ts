// Signs that the file names wrongly, or not at all, where their shape tells what they are. Office programs may name the stretch in a
// justified Arabic word (its kashida) after its place in the font: any Latin letter, digit or sign, or one that is unknown. But it is
// drawn as a flat bar. And some programs draw the tabs and line ends of a text, which their font doesn't know, and which show nothing.
import type { StructuredText } from 'mupdf';
import type { TextChar, TextLine } from '../../../shared/operations/core';
import { destroyAfter } from '../../destroyAfter';
import { spanOf } from '../places/linePlaces';
import { extractedLines } from '../told/lines';

const STRETCH = '\u0640';
const UNKNOWN = '\ufffd';
const TAB_OR_LINE_END = /^[\t\n\r]$/;
/** Unlike dashes, dots and accents, these are never flat. */
const SIGN = String.raw`[!-+/-@\[-\]{-}\ufffd]`;
const NO_BAR = new RegExp(`^([A-Za-z]|${SIGN})$`);
/** A single one beside an Arabic letter, in whichever order they are listed; others than letters within a word, or a stretch. */
const MAY_BE_STRETCH = new RegExp(
  String.raw`(?<=\p{Script=Arabic})([A-Za-z](?![A-Za-z])|${SIGN}+(?=\p{Script=Arabic}))|(?<![A-Za-z])[A-Za-z](?=\p{Script=Arabic})|\u0640${SIGN}|${SIGN}\u0640`,
  'u',
);
const OF_WORD = /[\p{Script=Arabic}\ufffd]/u;
/** Of the letters' size. */
const LOWEST_LETTER = 0.2;
/** In points. */
const SAME_PLACE = 0.1;

type Reads = (letter: string, place: TextChar['origin']) => string;

/** Answers what a letter reads as that is drawn at some place of the page; nothing when all are named rightly. */
export function namesAsDrawn(texts: string[], extract: (options: string) => StructuredText): Reads | undefined {
  const draw = (options = '') =>
    destroyAfter(extract(`preserve-whitespace,inhibit-spaces,accurate-bboxes${options}`), lines => extractedLines(lines)).flat();
  const bars = texts.some(text => MAY_BE_STRETCH.test(text))
    ? draw().flatMap(line => line.chars.filter((char, at) => NO_BAR.test(char.c) && isBar(char, at, line)))
    : [];
  const codes = texts.some(text => text.includes(UNKNOWN)) ? draw(',use-cid-for-unknown-unicode') : [];
  const blanks = codes.flatMap(({ chars }) => chars.filter(char => TAB_OR_LINE_END.test(char.c) && heightOf(char) === 0));
  if (!bars.length && !blanks.length) return undefined;
  // Where a long stretch is drawn as several bars that overlap, the library lists the first.
  const isOnBar = ([x, y]: TextChar['origin'], { origin: [left, top], quad }: TextChar) =>
    Math.hypot(left - x, top - y) < Math.hypot(quad[6] - quad[4], quad[7] - quad[5]) - SAME_PLACE;
  const isBlank = ([x, y]: TextChar['origin']) =>
    blanks.some(({ origin: [left, top] }) => Math.hypot(left - x, top - y) < SAME_PLACE);
  return (letter, place) => {
    if (letter === UNKNOWN && isBlank(place)) return ' ';
    return NO_BAR.test(letter) && bars.some(bar => isOnBar(place, bar)) ? STRETCH : letter;
  };
}

export function withNames(line: TextLine, readsAs: Reads): TextLine {
  const chars = line.chars.map(char => ({ ...char, c: readsAs(char.c, char.origin) }));
  return { ...line, text: chars.map(({ c }) => c).join(''), chars };
}

const heightOf = ({ quad }: TextChar) => Math.hypot(quad[4] - quad[0], quad[5] - quad[1]);

function isBar(char: TextChar, at: number, { chars, direction }: TextLine): boolean {
  const { c, quad, size } = char;
  const height = heightOf(char);
  const { from, to } = spanOf(quad, direction);
  // In Nastaliq a stretch is no wider than high.
  const isOfWord = (other?: TextChar) => other !== undefined && OF_WORD.test(other.c);
  const beside = [chars[at - 1], chars[at + 1]];
  const isWithinWord = () => c === UNKNOWN && beside.every(isOfWord);
  // Some fonts draw a real one nearly as flat, and the Persian zero is a dot.
  if (/[=0]/.test(c) && !beside.some(isOfWord)) return false;
  return height > 0 && height < LOWEST_LETTER * size && (height < to - from || isWithinWord());
}
