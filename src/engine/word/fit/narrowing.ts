// Finds how much narrower a paragraph's letters must be to keep to the lines that it had. Word neither hyphenates nor
// squeezes spaces as a typesetter does, and one line more in a full column moves all that follows to a new page.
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
/** Of their width: what is missing less is taken from between the letters. */
const LEAST_NARROWED = 0.97;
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

/** How letters are set that must end where they did, since others stand behind them. */
export interface Fit {
  narrowing: number;
  /** Of their size: what is left when they are as narrow as they may be. */
  shrinking: number;
  /** In points, between two letters. */
  spacing: number;
}

/** Nothing where nobody knows how wide the letters are. */
export function fitInto(room: number, run: WordRun, widths: LetterWidths): Fit | undefined {
  const own = widths.width(run.text, run);
  if (!(isMeasured(run.font) || CJK.test(run.text)) || own <= 0 || room <= 0) return undefined;
  const factor = room / own;
  const percent = factor < LEAST_NARROWED ? Math.max(NARROWEST_PERCENT, Math.floor(100 * factor)) : 100;
  const narrowed = (own * percent) / 100;
  const shrinking = room < LEAST_NARROWED * narrowed ? room / narrowed : 1;
  const spacing = (room - narrowed * shrinking) / run.text.length;
  // Word makes raised and lowered letters smaller than others do.
  const isExact = isMeasured(run.font) && (!run.script || spacing < 0);
  return { narrowing: percent / 100, shrinking, spacing: isExact ? spacing : 0 };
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
