// Finds how much narrower a paragraph's letters must be to keep to the lines that it had. Word neither hyphenates nor
// squeezes spaces as a typesetter does, and one line more in a full column moves all that follows to a new page.
import { clamp } from '../../../shared/clamp';
import type { WordParagraph, WordRun } from '../../../shared/word/pageLayout';
import { neighbours, stretches } from '../../base/groups';
import { smallest, sum } from '../../base/numbers';
import { CJK } from '../measures/texts';
import { isMeasured, type LetterWidths } from './LetterWidths';

/** In points. */
export interface Room {
  first: number;
  later: number;
  /** Where it ends on the page. */
  right: number;
}

/** What is not broken at the end of a line. Only its `ink` must fit there, not the spaces behind. */
interface Unbroken {
  ink: number;
  whole: number;
}

const NARROWEST_PERCENT = 70;
/** Word processors round the widths of letters that they narrow. */
const ROUNDING = 1.003;
/** In text sizes: what stays free before a tab stop. */
const BEFORE_STOP = 0.1;
const PIECES = new RegExp(`${CJK.source}\\s*|(?:(?!${CJK.source})[^\\s-])+-*\\s*|-+\\s*|\\s+`, 'g');
const ALLOWS_BREAK = new RegExp(`(\\s|-|${CJK.source})$`);

/** A factor up to 1. `runs` is the paragraph's text as it flows. */
export function narrowingOf(paragraph: WordParagraph, runs: WordRun[], room: Room, widths: LetterWidths): number {
  const { lines, tabs } = paragraph;
  if (!runs.every(isPredictable) || lines.some(({ rtl }) => rtl)) return 1;
  if (tabs && lines.length === 1) return narrowingBetweenTabs(paragraph, room.right, widths);

  const words = unbrokenIn(runs, widths);
  if (fitsInLines(words, lines.length, room, 1)) return 1;
  for (let percent = 99; percent >= NARROWEST_PERCENT; percent--) {
    if (fitsInLines(words, lines.length, room, (ROUNDING * percent) / 100)) return percent / 100;
  }
  return 1;
}

/** A few signs in another font are guessed well enough; so are East Asian letters, which are all square. */
const isPredictable = ({ font, text }: WordRun) => isMeasured(font) || text.trim().length <= 3 || CJK.test(text);

function unbrokenIn(runs: WordRun[], widths: LetterWidths): Unbroken[] {
  const pieces = runs.flatMap(run => (run.text.match(PIECES) ?? []).map(text => ({ text, run })));
  const words = stretches(pieces, ({ text }, word) => !text.trim() || !ALLOWS_BREAK.test(word.at(-1)!.text));
  return words.map(word => ({
    ink: sum(word.map(({ text, run }) => widths.width(text.trimEnd(), run))),
    whole: sum(word.map(({ text, run }) => widths.width(text, run))),
  }));
}

function fitsInLines(words: Unbroken[], count: number, room: Room, factor: number): boolean {
  let [line, left] = [1, room.first];
  for (const [index, { ink, whole }] of words.entries()) {
    if (ink * factor > left && index > 0) [line, left] = [line + 1, room.later];
    if (ink * factor > left || line > count) return false;
    left -= whole * factor;
  }
  return true;
}

/** How the letters of a line are set that must end where it did, since others stand behind it. */
export interface LineFit {
  narrowing: number;
  /** Of their size: what is left when they are as narrow as they may be. */
  shrinking: number;
  /** In points, between two letters. */
  spacing: number;
}

export function fitOfLine(runs: WordRun[], room: number, widths: LetterWidths): LineFit | undefined {
  const text = runs.map(run => run.text).join('');
  const own = sum(runs.map(run => widths.width(run.text, run)));
  const isKnown = runs.every(({ font }) => isMeasured(font));
  const isForeseen = isKnown || (runs.every(isPredictable) && runs.some(({ font }) => isMeasured(font)));
  if (!isForeseen || text.includes('\t') || own <= 0) return undefined;
  const factor = room / own;
  const narrowing = clamp(Math.floor(100 * factor) / 100, NARROWEST_PERCENT / 100, 1);
  return {
    narrowing,
    shrinking: Math.min(1, factor / narrowing),
    spacing: isKnown && factor > 1 ? (room - own) / text.length : 0,
  };
}

/** A text that runs past the next tab stop sends all later ones a stop further. */
function narrowingBetweenTabs({ lines: [line], size }: WordParagraph, right: number, widths: LetterWidths): number {
  const entries = stretches(line!.runs, ({ text }) => text !== '\t').map(runs => ({
    start: runs[0]!.x0,
    width: sum(runs.map(run => widths.width(run.text.replace('\t', ''), run))),
  }));
  const between = neighbours(entries).map(([entry, next]) => (next.start - entry.start - BEFORE_STOP * size) / entry.width);
  const last = entries.at(-1)!;
  const factor = smallest([1, ...between, (right - last.start) / last.width]);
  return Math.max(NARROWEST_PERCENT, Math.floor(100 * factor)) / 100;
}
