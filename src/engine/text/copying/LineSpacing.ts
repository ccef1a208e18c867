// Measures the lines of an edited paragraph. Letters that still follow each other keep their distances.
import { IDEOGRAPH } from '../../../shared/text/softEnds';
import type { WordDivisions } from './dividedWords';
import { isDot, type OldLetter, type OldLine } from './oldLetters';
import { isItemStart } from '../../paragraphs/listMarkers';
import { seatsOf, type Level } from './sightOrder';
import type { TypedLetter } from './typedLetters';

/** Lengths are points in reading space. */
export interface SetLetter extends TypedLetter, Level {
  width: number;
  /** How many times as large it is as the letters around it were. */
  scale: number;
  /** It takes up another room than it did. */
  isRestyled: boolean;
}

export interface Column extends WordDivisions {
  lines: readonly OldLine[];
  /** For each line, whether it was full, so that the next goes on with its words. */
  full: readonly boolean[];
  /** Some words run against the others. */
  isMixed: boolean;
  /** For text from the right, of which no editor tells where its tabs lead to: the letters that were there and still are. */
  kept?: ReadonlySet<OldLetter | undefined>;
  /** How wide each line may become. */
  rooms: readonly number[];
  /** By how much a ragged line may go further, as others of its column do, before it gives a word away. */
  slack: readonly number[];
  /** When another width or alignment was asked for: all lines are broken anew, to fill this. */
  frame?: { left: number; width: number };
  /** Lines that began further in go on to do so. */
  keepsIndents: boolean;
  /** How far behind the start of a single line the next would begin. */
  hangingIndent: number;
  /** The old lines were stretched to end at one place; and the new ones will be. */
  wasStretched: boolean;
  /** Its last line was stretched as well, since the text goes on elsewhere, as in the next column. */
  runsOn: boolean;
  isBlock: boolean;
  side: 'left' | 'centre' | 'right';
  size: number;
  leading: number;
  /** Lines that still follow each other stand as far apart as they did. */
  keepsSteps: boolean;
  /** Of the page's amounts that stand by themselves, where they begin and end. */
  amounts: readonly (readonly [left: number, right: number])[];
  /** As its font has it; for where the lines show none that isn't stretched. */
  spaceWidth: number;
}

/** What lines may bear before the paragraph needs another. */
export interface Strain {
  /** By how much a line may be longer. */
  reach: number;
  /** The shares to which spaces and letters may be narrowed. */
  spaces: number;
  letters: number;
}

/** What is fixed of a gap, what of it may be stretched, and where a tab leads to, from the line's start. */
interface Gap {
  fixed: number;
  space: number;
  stop?: number;
}

/** What a line takes up, or its beginning. */
export interface Extent {
  width: number;
  /** Of it, what may be stretched. */
  spaces: number;
  /** Where its last tab leads to. What stands before that is left alone. */
  fixed: number;
}

export interface Measured extends Extent {
  places: number[];
  /** Up to the end of each letter. */
  extents: Extent[];
}

/**
 * In text sizes, and in its line's usual spaces: a gap that is wider than both was made by a tab or a table, and the letter behind
 * it keeps its place. Typed spaces are a quarter of a text size wide, and two of them half of one.
 */
const LEAST_TAB = 1;
const TAB_TO_SPACE = 1.8;
/** In text sizes: a narrower gap only sets letters of one word apart, as kerning and spaced capitals do. */
const LEAST_SPACE = 0.15;
/** In text sizes: letters that stand closer aren't spaced out. */
const NO_SPACE = 0.05;
/** In text sizes: where all gaps of a line are wider, it is a row of a table, and none of them is a space. */
const WIDEST_SPACE = 2;
/** Of the usual space: a ragged line whose spaces are narrower was made to fit. */
const LEAST_TIGHT = 0.9;
/** Of the font's own space: so are all lines whose spaces are narrower. */
const LEAST_SPACED = 0.8;
/** In points: programs that round each letter's place are off by less, while an indent is wider. */
export const SAME_PLACE = 0.5;
/** In letters: no number of an item is as long. */
const LONGEST_START = 10;
/** "1.250,00", "$99.50", "-3,00\u20ac", "3250,00K\u010d": the blanks in it are left out. */
export const AMOUNT = /^\P{N}{0,4}\p{N}[\p{N}.,'\u2019]*[.,\u066b]\p{N}{2,4}\P{N}{0,4}$/u;
/** Of what a space is widened by to fill a line. */
const [AMONG_IDEOGRAPHS, BESIDE_FOREIGN] = [0.25, 0.75];
const IDEOGRAPH_LETTER = /^[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]$/u;
const EAST_ASIAN = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u;
const STOP = /[.?!]$/;
export const HYPHEN = /^[-\u00ad\u2010]$/;

export const NO_STRAIN: Strain = { reach: 0, spaces: 1, letters: 1 };

export class LineSpacing {
  /** For each old line, the mean of its spaces. */
  readonly meanSpaces: number[];
  readonly usualSpace: number;
  readonly widestSpace: number;
  /** How far the letters of a word stand apart where they are spread, as in Japanese papers and spaced-out headings. */
  private readonly spread: number;
  /** How far Chinese, Japanese and Korean letters stand from the figures and foreign words among them. */
  private readonly besideForeign: number;
  /** For each old line, by how much a space was widened to fill it, as its Chinese or Japanese letters show. */
  private readonly filled: number[];

  constructor(private readonly column: Column) {
    const { lines, wasStretched, runsOn, spaceWidth } = column;
    const spaces = lines.map(line => this.spacesOf(line));
    const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
    const middle = (values: number[]) => values.toSorted((a, b) => a - b)[(values.length - 1) >> 1];
    const gapsWithinWords = ({ letters }: OldLine, counts = (_: OldLetter) => true) =>
      letters.flatMap(letter => {
        const { beside, x } = letter;
        const isWithin = beside && !isDot(letter) && this.spacesBefore(letter) === 0 && counts(letter);
        return isWithin ? [x - beside.x - beside.width] : [];
      });
    const usualGap = middle(lines.flatMap(line => gapsWithinWords(line, letter => !areOfTwoKinds(letter.beside!, letter)))) ?? 0;
    // One may take up no room, as before the hyphen at a line's end; and browsers leave more around a word of code.
    const usual = spaces.flatMap(own => middle(own) ?? []);
    // Only the last line of a block isn't stretched.
    if (!wasStretched) {
      const space = middle(usual) ?? spaceWidth;
      // Where the letters were set closer, those on both sides of a space were as well.
      const ownSpace = spaceWidth + 2 * Math.min(0, usualGap);
      this.usualSpace = space < LEAST_SPACED * ownSpace ? spaceWidth : space;
    } else this.usualSpace = spaces.at(-1)!.length > 0 && !runsOn ? mean(spaces.at(-1)!) : Math.min(spaceWidth, ...usual);
    this.meanSpaces = spaces.map(own => (own.length > 0 ? mean(own) : this.usualSpace));
    this.widestSpace = Math.max(this.usualSpace, ...spaces.flat());
    this.spread = usualGap > NO_SPACE * column.size ? usualGap : 0;
    const isAmongIdeographs = ({ text, beside }: OldLetter) => [text, beside!.text].every(one => IDEOGRAPH_LETTER.test(one));
    const gaps = lines.map(line => (wasStretched ? middle(gapsWithinWords(line, isAmongIdeographs)) : undefined));
    const least = Math.min(...gaps.flatMap(gap => gap ?? []));
    this.filled = gaps.map(gap => (gap === undefined ? 0 : (gap - least) / AMONG_IDEOGRAPHS));
    const foreignGaps = lines.flatMap((line, index) =>
      gapsWithinWords(line, letter => areOfTwoKinds(letter.beside!, letter)).map(
        gap => gap - this.filled[index]! * BESIDE_FOREIGN,
      ),
    );
    this.besideForeign = middle(foreignGaps) ?? this.spread;
  }

  /** Where each letter stands, from the line's start. */
  measure(letters: readonly SetLetter[], line: number | undefined, strain: Pick<Strain, 'spaces' | 'letters'>): Measured {
    const extent = { width: 0, spaces: 0, fixed: 0 };
    const places = new Array<number>(letters.length);
    const extents = new Array<Extent>(letters.length);
    const seats = this.column.isMixed ? seatsOf(letters) : undefined;
    let before: SetLetter | undefined;
    letters.forEach((_, seat) => {
      const { index, spaces: wanted } = seats?.[seat] ?? { index: seat, spaces: letters[seat]!.spaces };
      const letter = letters[index]!;
      if (before) {
        const { fixed, space, stop } = this.gapBetween(before, letter, wanted, line);
        if (stop !== undefined) {
          const space = wanted > 0 ? Math.min(this.usualSpace, this.column.spaceWidth) : 0;
          const { old } = letter;
          const gap = before.old && old?.beside === before.old ? old.x - before.old.x - before.old.width : Infinity;
          const least = extent.width + Math.min(space, gap);
          const after = Math.max(seats ? stop : (this.startOfAmount(letters, index, line, stop) ?? stop), least);
          [extent.width, extent.spaces, extent.fixed] = [after, 0, after];
        } else {
          extent.width += fixed * strain.letters + space * strain.spaces;
          extent.spaces += space * strain.spaces;
        }
      }
      places[index] = extent.width;
      const width = letter.width * strain.letters;
      extents[index] = { ...extent, width: extent.width + width };
      if (!this.isLeftOut(letters, index)) extent.width += width;
      before = letter;
    });
    return { ...extent, places, extents };
  }

  /** Behind a tab, an amount is held at its end, unless the column shows another way: a longer one begins further left. */
  private startOfAmount(letters: readonly SetLetter[], from: number, line: number | undefined, stop: number): number | undefined {
    const old = line === undefined ? undefined : this.column.lines[line];
    const cellAt = <Letter>(all: readonly Letter[], start: number, begins: (letter: Letter) => boolean) => {
      const next = all.findIndex((letter, index) => index > start && begins(letter));
      return all.slice(start, next < 0 ? undefined : next);
    };
    const first = old?.letters.findIndex(({ x }) => Math.abs(x - old.left - stop) <= SAME_PLACE) ?? -1;
    if (!old || first < 0) return undefined;
    const cell = cellAt(letters, from, letter => letter.stop !== undefined || letter.after !== undefined);
    const before = cellAt(old.letters, first, ({ beside, x }) => !beside || x - beside.x - beside.width > this.column.size);
    if (![cell, before].every(some => AMOUNT.test(some.map(({ text }) => text).join('')))) return undefined;
    const { x, width } = before.at(-1)!;
    const [start, end] = [before[0]!.x, x + width];
    const isNear = (one: number, other: number) => Math.abs(one - other) <= SAME_PLACE;
    const shows = (side: 0 | 1) =>
      this.column.amounts.some(own => isNear(own[side], [start, end][side]!) && !isNear(own[1 - side]!, [end, start][side]!));
    return shows(0) && !shows(1) ? undefined : end - old.left - this.measure(cell, line, NO_STRAIN).width;
  }

  /** What the line would take up if it ended before one of these letters. */
  extentsOf(letters: readonly SetLetter[], line: number | undefined): (end: number) => Extent {
    // Where some words run against the others, the last ones of a line may stand amid it.
    if (this.column.isMixed) return end => this.measure(letters.slice(0, end), line, NO_STRAIN);
    const { extents } = this.measure(letters, line, NO_STRAIN);
    return end => extents[end - 1]!;
  }

  /** A hyphen at an old line's end that is not needed any more. */
  isLeftOut(letters: readonly SetLetter[], index: number): boolean {
    const next = letters[index + 1];
    if (!next?.after || next.spaces > 0 || !HYPHEN.test(letters[index]!.text) || !/^\p{L}/u.test(next.text)) return false;
    const [start, end] = partsAround(letters, index);
    return /^\P{L}*\p{L}/u.test(start) && this.column.isDividedWord(start, end);
  }

  /** Between two letters that stand beside each other, with so many spaces. */
  private gapBetween(before: SetLetter, after: SetLetter, spaces: number, line: number | undefined): Gap {
    const { old } = after;
    if (after.stop !== undefined) return { fixed: 0, space: 0, stop: after.stop };
    const natural = spaces * this.usualSpace * after.scale;
    const gap = old?.beside ? after.scale * (old.x - old.beside.x - old.beside.width) : 0;
    const staysThere = old && old.line === line && this.column.side === 'left';
    const stop = staysThere ? old.x - this.column.lines[old.line]!.left : undefined;
    const follows = before.old && old?.beside === before.old && before.scale === after.scale;
    // What a tab leads to stays also behind a longer text.
    const fixed = spaces === 0 ? (areOfTwoKinds(before, after) ? this.besideForeign : this.spread) * after.scale : 0;
    const oldSpaces = old ? this.spacesBefore(old) : 0;
    const own = old?.beside && oldSpaces === 0 ? gap - this.filled[old.line]! * shareOfSpace(old.beside, old) : gap;
    if (!follows) {
      if (!old && spaces > 0 && before.old) {
        const behind = this.gapBehindStart(before.old) ?? this.gapOfCell(before.old);
        if (behind !== undefined) return { fixed: behind, space: 0 };
      }
      // Foreign words stand a little apart from the letters around them.
      const isAlike = old?.beside && [old.beside, before].every(({ text }) => IDEOGRAPH_LETTER.test(text));
      if (isAlike && spaces === 0 && oldSpaces === 0) return { fixed: own, space: 0 };
      const hasTab = spaces > 0 && old?.beside !== undefined && this.isTab(gap, old);
      // Behind another word, the same blank is as wide as it was. Some papers have a wider one behind each sentence.
      const hasSameStop = old?.beside && STOP.test(old.beside.text) === STOP.test(before.text);
      const isKept = !before.old && hasSameStop && spaces > 0 && spaces === oldSpaces && !hasTab;
      return { fixed, space: isKept ? this.spaceNow(gap, old.line) : natural, stop: hasTab ? stop : undefined };
    }
    if (oldSpaces === 0) return { fixed: own, space: natural };
    if (spaces === 0) return { fixed: 0, space: 0 };
    if (this.isTab(gap, old) || this.beginsHanging(old)) return { fixed: gap, space: 0, stop };
    return { fixed: 0, space: this.spaceNow(gap, old.line) + (spaces - oldSpaces) * this.usualSpace };
  }

  /** How wide a gap of an old line is before any is stretched. */
  private spaceNow(gap: number, line: number): number {
    const mean = this.meanSpaces[line]!;
    if (this.column.wasStretched) return (gap / mean) * this.usualSpace;
    // An earlier correction may have left its line tight. The gaps of another line may lead to its price.
    const usual = Math.min(this.usualSpace, this.column.spaceWidth);
    return mean > LEAST_TIGHT * usual ? gap : (gap / mean) * usual;
  }

  /** Between it and the letter that stood beside it. */
  private spacesBefore(letter: OldLetter): number {
    const { beside, place, spaces, x } = letter;
    if (!beside) return 0;
    if (beside.place === place - 1) return spaces;
    // Where the reading turns round, only the gap tells.
    return beside.place === place + 1 ? beside.spaces : Number(x - beside.x - beside.width > LEAST_SPACE * this.column.size);
  }

  /** Another word begins there where the old one did. */
  private gapBehindStart({ line, place, text, x, width }: OldLetter): number | undefined {
    const { letters } = this.column.lines[line]!;
    const next = letters[place + 1];
    if (!next || next.beside !== letters[place] || next.spaces === 0) return undefined;
    const gap = next.x - x - width;
    // A tab behind a label may lead no farther than two blanks.
    if (text === ':' && !this.column.full[line] && gap > TAB_TO_SPACE * this.usualSpace) return gap;
    const start = letters.slice(0, place + 1).map(letter => letter.text);
    return place < LONGEST_START && isItemStart(start.join('')) ? gap : undefined;
  }

  /** What is typed over the word of a table's cell begins where that did. */
  private gapOfCell(before: OldLetter): number | undefined {
    const { lines, kept } = this.column;
    const next = kept && lines[before.line]!.letters.find(({ beside }) => beside === before);
    if (!next || kept.has(next)) return undefined;
    const gap = next.x - before.x - before.width;
    return this.isTab(gap, next) ? gap : undefined;
  }

  /** Behind an item's number or letter, where its later lines begin as well. */
  private beginsHanging({ line, x }: OldLetter): boolean {
    const [first, second] = this.column.lines;
    return (
      line === 0 && second !== undefined && second.left > first!.left + SAME_PLACE && Math.abs(x - second.left) <= SAME_PLACE
    );
  }

  private isTab(gap: number, letter: OldLetter): boolean {
    if (!this.mayFollowTab(letter)) return false;
    return gap > LEAST_TAB * this.column.size && gap > TAB_TO_SPACE * (this.meanSpaces[letter.line] ?? 0);
  }

  /** In a line that was full, however wide its spaces were made, only the number of an item has a tab behind it. */
  private mayFollowTab({ line, place }: OldLetter): boolean {
    const { lines, full } = this.column;
    return (
      !full[line] ||
      isItemStart(
        lines[line]!.letters.slice(0, Math.min(place, LONGEST_START))
          .map(({ text }) => text)
          .join(''),
      )
    );
  }

  /** Between its words. Where more than one was typed, each takes its share. */
  private spacesOf({ letters }: OldLine): number[] {
    const found = letters.flatMap(letter => {
      const { beside, x } = letter;
      const count = this.spacesBefore(letter);
      return beside && count > 0 && !(isDot(letter) && isDot(beside))
        ? [{ letter, gap: (x - beside.x - beside.width) / count }]
        : [];
    });
    const narrowest = Math.min(...found.map(({ gap }) => gap));
    const widest = Math.min(WIDEST_SPACE, Math.max(LEAST_TAB, (TAB_TO_SPACE * narrowest) / this.column.size));
    return found.flatMap(({ letter, gap }) => (gap <= widest * this.column.size || !this.mayFollowTab(letter) ? [gap] : []));
  }
}

const areOfTwoKinds = (before: Pick<SetLetter, 'text'>, after: Pick<SetLetter, 'text'>) =>
  EAST_ASIAN.test(before.text) !== EAST_ASIAN.test(after.text);

/**
 * Chinese and Japanese lines are filled by setting their letters apart: a little, and further from the foreign words among them. By
 * what share of a space they are, before this letter.
 */
export function shareOfSpace(before: Pick<SetLetter, 'text'>, after: Pick<SetLetter, 'text' | 'spaces'>): number {
  if (after.spaces > 0) return 1;
  const count = [before, after].filter(({ text }) => IDEOGRAPH.test(text)).length;
  return [0, BESIDE_FOREIGN, AMONG_IDEOGRAPHS][count]!;
}

/** What stands before and behind a hyphen, up to the next blanks. */
export function partsAround(letters: readonly SetLetter[], hyphen: number): [start: string, end: string] {
  let start = hyphen;
  while (start > 0 && letters[start]!.spaces === 0 && !letters[start]!.after) start--;
  let end = hyphen + 2;
  while (end < letters.length && letters[end]!.spaces === 0) end++;
  const textOf = (some: readonly SetLetter[]) => some.map(letter => letter.text).join('');
  return [textOf(letters.slice(start, hyphen)), textOf(letters.slice(hyphen + 1, end))];
}
