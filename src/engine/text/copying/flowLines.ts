// Breaks an edited paragraph into lines. Old lines keep their words for as long as they can, and their letters' distances.
import { IDEOGRAPH } from '../../../shared/text/softEnds';
import type { WordDivisions } from './dividedWords';
import { isDot, type OldLetter, type OldLine } from './oldLetters';
import { seatsOf, type Level } from './sightOrder';
import type { LineEnd, TypedLetter } from './typedLetters';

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
  /** Some words run against the others. */
  isMixed: boolean;
  /** How wide each line may become. */
  rooms: readonly number[];
  /** When another width or alignment was asked for: all lines are broken anew, to fill this. */
  frame?: { left: number; width: number };
  /** Lines that began further in go on to do so. */
  keepsIndents: boolean;
  /** The old lines were stretched to end at one place; and the new ones will be. */
  wasStretched: boolean;
  isBlock: boolean;
  side: 'left' | 'centre' | 'right';
  size: number;
  leading: number;
  /** Lines that still follow each other stand as far apart as they did. */
  keepsSteps: boolean;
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

export interface FlownLine {
  /** The letter's x is where it is drawn; without one it isn't. */
  letters: { letter: SetLetter; x: number | undefined }[];
  baseline: number;
  left: number;
  right: number;
  /** The share to which its letters are narrowed. */
  stretch: number;
  /** It is wider than its room. */
  overflows: boolean;
}

export interface Flow {
  lines: FlownLine[];
  /** How many lines had to be added for words that fitted nowhere. */
  added: number;
}

/** A stretch of the text that wants a line of its own. */
interface Piece {
  letters: SetLetter[];
  /** The old line that it stands for. */
  line: number | undefined;
  end: LineEnd;
  emptyLines: number;
}

/** What is fixed of a gap, what of it may be stretched, and where a tab leads to, from the line's start. */
interface Gap {
  fixed: number;
  space: number;
  stop?: number;
}

/** In text sizes. A wider gap is a tab's or a table's, and the letter behind it keeps its place. */
const LEAST_TAB = 1;
const TAB_TO_SPACE = 1.8;
/** In text sizes: a narrower gap is no space. */
const LEAST_SPACE = 0.15;
/** In text sizes: in a row of a table, no gap may be a space. */
const WIDEST_SPACE = 2;
/** In text sizes: a change of place that nobody sees. */
const UNSEEN = 0.02;
/** Of the usual space: a line of a block that is looser takes words from the next. */
const LOOSEST = 1.6;
/** Of its room: a ragged line that has become shorter by more takes words from the next. */
const MOST_SHORTENED = 0.15;
const TIGHTEST_OF_BLOCK = 0.75;
/** A ragged line gives no word away for want of a hair's breadth, and still doesn't look as if it had been made to fit. */
const TIGHTEST_OF_RAGGED = 0.92;
/** Of the usual space: a line that is looser has holes, and how tight a line may be that avoids them. */
const TOO_LOOSE = 2.5;
const TIGHT_LINE = { spaces: 0.6, letters: 0.985 };
/** Of the usual space: wider ones would look worse than a short line. */
const MOST_STRETCHED = 6;
/** Of the usual space: a ragged line whose spaces are narrower was made to fit. */
const LEAST_TIGHT = 0.9;
/** Of the font's own space: so are all lines whose spaces are narrower. */
const LEAST_SPACED = 0.8;
/** In points. */
const SAME_END = 0.5;
/** In letters: more than any page holds. */
const MOST_IN_LINE = 2000;
const HYPHEN = /^[-\u00ad\u2010]$/;
const HANGUL = /\p{Script=Hangul}/u;

export const NO_STRAIN: Strain = { reach: 0, spaces: 1, letters: 1 };

export function flowLines(letters: readonly SetLetter[], column: Column, strain: Strain): Flow {
  const breaksHangul = letters.some(
    (letter, index) => letter.after === 'soft' && letter.spaces === 0 && HANGUL.test(letters[index - 1]!.text),
  );
  return new Flowing(column, strain, breaksHangul).flow(piecesOf(letters, column));
}

function piecesOf(letters: readonly SetLetter[], { lines, frame }: Column): Piece[] {
  const pieces: Piece[] = [];
  let nextLine = 0;
  for (const letter of letters) {
    const last = pieces.at(-1);
    if (last && (!letter.after || (frame && letter.after === 'soft'))) {
      last.letters.push(letter);
      continue;
    }
    if (last) last.end = letter.after!;
    pieces.push({ letters: [letter], line: undefined, end: 'hard', emptyLines: letter.emptyLines });
  }
  for (const piece of pieces) {
    const counts = new Map<number, number>();
    for (const { old } of piece.letters) if (old && old.line >= nextLine) counts.set(old.line, (counts.get(old.line) ?? 0) + 1);
    piece.line = [...counts].sort(([, a], [, b]) => b - a)[0]?.[0];
    if (piece.line !== undefined) nextLine = piece.line + 1;
  }
  // A line that was retyped whole stands where the one that is missing did.
  const taken = new Set(pieces.map(piece => piece.line));
  if (pieces.length === lines.length) pieces.forEach((piece, index) => (piece.line ??= taken.has(index) ? undefined : index));
  return pieces;
}

class Flowing {
  private readonly flown: (Omit<FlownLine, 'baseline'> & { line: number | undefined; emptyLines: number })[] = [];
  /** For each old line, the mean of its spaces. */
  private readonly meanSpaces: number[];
  private readonly usualSpace: number;
  private readonly widestSpace: number;
  private added = 0;

  constructor(
    private readonly column: Column,
    private readonly strain: Strain,
    /** Korean is broken within its words only where it was before. */
    private readonly breaksHangul: boolean,
  ) {
    const { lines, wasStretched, spaceWidth } = column;
    const spaces = lines.map(line => this.spacesOf(line));
    const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
    const all = spaces.flat();
    // Only the last line of a block isn't stretched.
    const means = spaces.flatMap(own => (own.length > 0 ? mean(own) : [])).toSorted((a, b) => a - b);
    if (!wasStretched) {
      const usual = means[means.length >> 1] ?? spaceWidth;
      this.usualSpace = usual < LEAST_SPACED * spaceWidth ? spaceWidth : usual;
    } else this.usualSpace = spaces.at(-1)!.length > 0 ? mean(spaces.at(-1)!) : Math.min(spaceWidth, ...all);
    this.meanSpaces = spaces.map(own => (own.length > 0 ? mean(own) : this.usualSpace));
    this.widestSpace = Math.max(this.usualSpace, ...all);
  }

  flow(pieces: Piece[]): Flow {
    let carried: SetLetter[] = [];
    for (let index = 0; index < pieces.length; index++) {
      const piece = pieces[index]!;
      let letters = [...carried, ...piece.letters];
      const hasCarried = carried.length > 0;
      carried = [];
      const isAsBefore = this.isAsBefore(letters, piece.line);
      if (!isAsBefore) {
        if (hasCarried) letters = this.withWordsFromAbove(letters, piece.line);
        const strain = this.strainFor(letters, piece.line);
        const cut = this.firstThatFitsNot(letters, piece.line, strain);
        if (cut < letters.length) {
          const rest = letters.slice(cut);
          letters = letters.slice(0, cut);
          if (piece.end === 'soft' && index < pieces.length - 1) {
            this.set(letters, piece, true, false, strain);
            carried = rest;
          } else this.addLines(letters, rest, piece);
          continue;
        }
        if (strain !== this.strain) {
          this.set(letters, piece, piece.end === 'soft' && index < pieces.length - 1, false, strain);
          continue;
        }
        this.takeWords(letters, piece, pieces, index);
      }
      this.set(letters, piece, piece.end === 'soft' && index < pieces.length - 1, isAsBefore);
    }
    return { lines: this.withBaselines(), added: this.added };
  }

  /** Of a block, a line that would have holes for want of one more word is set tighter. */
  private strainFor(letters: SetLetter[], line: number | undefined): Strain {
    const cut = this.firstThatFitsNot(letters, line, this.strain);
    if (cut === letters.length || this.loosenessOf(letters.slice(0, cut), line) <= TOO_LOOSE) return this.strain;
    const tight = { ...this.strain, ...TIGHT_LINE };
    return this.firstThatFitsNot(letters, line, tight) > cut ? tight : this.strain;
  }

  /** Or it shares the holes with the line above, by taking its last word. */
  private withWordsFromAbove(letters: SetLetter[], line: number | undefined): SetLetter[] {
    const cut = this.firstThatFitsNot(letters, line, { ...this.strain, ...TIGHT_LINE });
    const looseness = cut === letters.length ? 0 : this.loosenessOf(letters.slice(0, cut), line);
    if (looseness <= TOO_LOOSE) return letters;
    const above = this.flown.at(-1)!;
    const own = above.letters.map(({ letter }) => letter);
    const start = own.findLastIndex((_, place) => place > 0 && this.mayBreakAt(own, place));
    if (start < 0) return letters;
    const longer = [...own.slice(start), ...letters];
    const left = own.slice(0, start);
    const newCut = this.firstThatFitsNot(longer, line, this.strain);
    const isLooser = Math.max(this.loosenessOf(left, above.line), this.loosenessOf(longer.slice(0, newCut), line)) >= looseness;
    if (newCut < cut + own.length - start || isLooser) return letters;
    this.flown.pop();
    this.set(left, above, true);
    return longer;
  }

  /** How wide its spaces would be, against the usual ones. */
  private loosenessOf(letters: SetLetter[], line: number | undefined): number {
    if (!this.column.isBlock) return 0;
    const { width, spaces } = this.measure(letters, line, NO_STRAIN);
    return spaces > 0 ? 1 + (this.roomOf(line) - width) / spaces : Infinity;
  }

  /** The rest of a text that ends here goes into lines of its own. */
  private addLines(first: SetLetter[], rest: SetLetter[], piece: Piece): void {
    this.set(first, piece, true);
    for (let start = 0; start < rest.length;) {
      // Of a long text that was pasted, not all that is left is copied for every line.
      const ahead = rest.slice(start, start + MOST_IN_LINE);
      const cut = this.firstThatFitsNot(ahead, undefined, NO_STRAIN);
      const end = cut < ahead.length ? start + cut : start + this.firstThatFitsNot(rest.slice(start), undefined, NO_STRAIN);
      this.added++;
      this.set(rest.slice(start, end), { ...piece, line: undefined, emptyLines: 0 }, end < rest.length);
      start = end;
    }
  }

  /** A line that has become much shorter takes words from the next, for as long as they fit. */
  private takeWords(letters: SetLetter[], piece: Piece, pieces: Piece[], index: number): void {
    while (piece.end === 'soft' && pieces[index + 1] && this.isTooShort(letters, piece.line)) {
      const next = pieces[index + 1]!;
      const end = next.letters.findIndex((_, place) => place > 0 && this.mayBreakAt(next.letters, place));
      const word = next.letters.slice(0, end < 0 ? undefined : end);
      if (this.firstThatFitsNot([...letters, ...word], piece.line, NO_STRAIN) < letters.length + word.length) return;
      letters.push(...word);
      next.letters.splice(0, word.length);
      if (next.letters.length > 0) continue;
      piece.end = next.end;
      pieces.splice(index + 1, 1);
    }
  }

  private isTooShort(letters: SetLetter[], line: number | undefined): boolean {
    const room = this.roomOf(line);
    if (this.column.isBlock) {
      const { width, spaces } = this.measure(letters, line, NO_STRAIN);
      const space = spaces > 0 ? (this.usualSpace * (room - width + spaces)) / spaces : Infinity;
      return space > LOOSEST * this.usualSpace && space > this.widestSpace + 0.01;
    }
    const old = line === undefined ? undefined : this.column.lines[line]!;
    const before = old ? old.right - old.left : room;
    return before - this.measure(letters, line, NO_STRAIN).width > MOST_SHORTENED * room;
  }

  private isAsBefore(letters: readonly SetLetter[], line: number | undefined): boolean {
    const old = line === undefined || this.column.frame ? [] : this.column.lines[line]!.letters;
    return (
      letters.length === old.length &&
      letters.every(
        ({ old: own, spaces, isRestyled }, index) => own === old[index] && !isRestyled && (index === 0 || spaces === own!.spaces),
      )
    );
  }

  private roomOf(line: number | undefined): number {
    const { rooms, lines, isBlock, frame } = this.column;
    if (frame) return frame.width - (this.leftOf(line) - frame.left);
    if (line === undefined) return rooms.at(-1)!;
    const before = lines[line]!.right - lines[line]!.left;
    return isBlock && Math.abs(before - rooms[line]!) <= SAME_END ? before : Math.max(rooms[line]!, before);
  }

  /** To which share its spaces may be narrowed: at least to what they were. */
  private tightestOf(line: number | undefined, { spaces }: Strain): number {
    const before = line === undefined ? 1 : this.meanSpaces[line]! / this.usualSpace;
    return Math.min(this.column.isBlock ? TIGHTEST_OF_BLOCK : TIGHTEST_OF_RAGGED, before, spaces);
  }

  /** Where the line must end at the latest; at least behind its first word. */
  private firstThatFitsNot(letters: readonly SetLetter[], line: number | undefined, strain: Strain): number {
    const room = this.roomOf(line) + strain.reach + 0.01;
    const spaces = this.tightestOf(line, strain);
    const fits = (end: number) => this.measure(letters.slice(0, end), line, { ...strain, spaces }).width <= room;
    // A long text that was pasted isn't measured to its end for every line.
    let reach = 0;
    const isFarTooLong = letters.some(letter => (reach += letter.width) > 2 * room + this.column.size);
    if (!isFarTooLong && fits(letters.length)) return letters.length;
    let best = 0;
    for (let end = 1; end < letters.length; end++) {
      if (!this.mayBreakAt(letters, end)) continue;
      if (best > 0 && !fits(end)) break;
      best = end;
    }
    return best || letters.length;
  }

  /** Behind a word's own hyphen only where the next correction can tell it from one that divides a word. */
  private mayBreakAt(letters: readonly SetLetter[], index: number): boolean {
    const [before, after] = [letters[index - 1]!, letters[index]!];
    if (after.spaces > 0 || after.after) return true;
    if (HYPHEN.test(before.text) && /^\p{L}/u.test(after.text)) {
      const [start, end] = partsAround(letters, index - 1);
      return /\p{L}{2}$/u.test(start) && !this.column.wouldLoseHyphen(start, end);
    }
    if (HANGUL.test(before.text) && HANGUL.test(after.text)) return this.breaksHangul;
    return IDEOGRAPH.test(before.text) && IDEOGRAPH.test(after.text) && !/^[、。，．）」』】〉》！？：；]/.test(after.text);
  }

  /** A hyphen at an old line's end that is not needed any more. */
  private isLeftOut(letters: readonly SetLetter[], index: number): boolean {
    const next = letters[index + 1];
    if (!next?.after || !HYPHEN.test(letters[index]!.text) || !/^\p{L}/u.test(next.text)) return false;
    const [start, end] = partsAround(letters, index);
    return /^\P{L}*\p{L}/u.test(start) && this.column.isDividedWord(start, end);
  }

  /** Between two letters that stand beside each other, with so many spaces. */
  private gapBetween(before: SetLetter, after: SetLetter, spaces: number, line: number | undefined): Gap {
    const { old } = after;
    if (after.stop !== undefined) return { fixed: 0, space: 0, stop: after.stop };
    const natural = spaces * this.usualSpace * after.scale;
    const follows = before.old && old?.beside === before.old && before.scale === after.scale;
    if (!follows) return { fixed: 0, space: natural };
    const gap = after.scale * (old.x - before.old!.x - before.old!.width);
    const oldSpaces = this.spacesBefore(old);
    if (oldSpaces === 0) return { fixed: gap, space: natural };
    if (spaces === 0) return { fixed: 0, space: 0 };
    if (this.isTab(gap, old.line) || this.beginsHanging(old)) {
      const staysThere = old.line === line && this.column.side === 'left';
      return { fixed: gap, space: 0, stop: staysThere ? old.x - this.column.lines[old.line]!.left : undefined };
    }
    const mean = this.meanSpaces[old.line]!;
    // An earlier correction may have left its line tight.
    const isAsUsual = !this.column.wasStretched && mean > LEAST_TIGHT * Math.min(this.usualSpace, this.column.spaceWidth);
    const own = isAsUsual ? gap : (gap / mean) * this.usualSpace;
    return { fixed: 0, space: own + (spaces - oldSpaces) * this.usualSpace };
  }

  /** Between it and the letter that stood beside it. */
  private spacesBefore(letter: OldLetter): number {
    const { beside, place, spaces, x } = letter;
    if (!beside) return 0;
    if (beside.place === place - 1) return spaces;
    // Where the reading turns round, only the gap tells.
    return beside.place === place + 1 ? beside.spaces : Number(x - beside.x - beside.width > LEAST_SPACE * this.column.size);
  }

  /** Behind an item's number or letter, where its later lines begin as well. */
  private beginsHanging({ line, x }: OldLetter): boolean {
    const [first, second] = this.column.lines;
    return line === 0 && second !== undefined && second.left > first!.left + SAME_END && Math.abs(x - second.left) <= SAME_END;
  }

  private isTab(gap: number, line: number): boolean {
    return gap > LEAST_TAB * this.column.size && gap > TAB_TO_SPACE * (this.meanSpaces[line] ?? 0);
  }

  private spacesOf({ letters }: OldLine): number[] {
    const gaps = letters.flatMap(letter =>
      letter.beside && this.spacesBefore(letter) > 0 && !(isDot(letter) && isDot(letter.beside))
        ? [letter.x - letter.beside.x - letter.beside.width]
        : [],
    );
    const widest = Math.min(WIDEST_SPACE, Math.max(LEAST_TAB, (TAB_TO_SPACE * Math.min(...gaps)) / this.column.size));
    return gaps.filter(gap => gap <= widest * this.column.size);
  }

  /** Where each letter stands, from the line's start. `spaces` is the part of the width that may be stretched. */
  private measure(letters: readonly SetLetter[], line: number | undefined, strain: Pick<Strain, 'spaces' | 'letters'>) {
    let width = 0;
    let spaces = 0;
    const places = new Array<number>(letters.length);
    const seats = this.column.isMixed ? seatsOf(letters) : undefined;
    let before: SetLetter | undefined;
    letters.forEach((_, seat) => {
      const { index, spaces: wanted } = seats?.[seat] ?? { index: seat, spaces: letters[seat]!.spaces };
      const letter = letters[index]!;
      if (before) {
        const { fixed, space, stop } = this.gapBetween(before, letter, wanted, line);
        if (stop !== undefined) width = Math.max(stop, width + Math.min(this.usualSpace, this.column.spaceWidth));
        else width += fixed * strain.letters + space * strain.spaces;
        spaces += space * strain.spaces;
      }
      places[index] = width;
      if (!this.isLeftOut(letters, index)) width += letter.width * strain.letters;
      before = letter;
    });
    return { places, width, spaces };
  }

  private set(
    letters: SetLetter[],
    { line, emptyLines }: Pick<Piece, 'line' | 'emptyLines'>,
    isInner: boolean,
    isAsBefore = false,
    strain = this.strain,
  ): void {
    const { lines, side, isBlock, size, frame } = this.column;
    const old = line === undefined ? undefined : lines[line]!;
    if (isAsBefore && old) {
      const kept = letters.map(letter => ({ letter, x: letter.old!.x }));
      this.flown.push({ letters: kept, left: old.left, right: old.right, stretch: 1, overflows: false, line, emptyLines });
      return;
    }
    const room = this.roomOf(line) + (isBlock ? 0 : strain.reach);
    const natural = this.measure(letters, line, NO_STRAIN);
    let spaces = 1;
    let stretch = 1;
    const spare = room - natural.width;
    const mayFill = isBlock && isInner && natural.spaces > 0 && spare <= MOST_STRETCHED * natural.spaces;
    if (spare < 0 || mayFill)
      spaces = natural.spaces > 0 ? Math.max(1 + spare / natural.spaces, this.tightestOf(line, strain)) : 1;
    const narrowed = this.measure(letters, line, { spaces, letters: 1 });
    if (narrowed.width > room + 0.01)
      stretch = Math.max(strain.letters, 1 - (narrowed.width - room) / (narrowed.width - narrowed.spaces));
    const { places, width } = this.measure(letters, line, { spaces, letters: stretch });

    const reference = frame ? { left: frame.left, right: frame.left + frame.width } : (old ?? lines.at(-1)!);
    const left = {
      left: this.leftOf(line),
      centre: (reference.left + reference.right - width) / 2,
      right: reference.right - width,
    }[side];
    let moved = 0;
    const placed = letters.map((letter, index) => {
      const x = left + places[index]!;
      const own = letter.old?.line === line ? letter.old : undefined;
      moved = own && stretch === 1 && Math.abs(x - own.x) <= UNSEEN * size ? own.x - x : 0;
      return { letter, x: this.isLeftOut(letters, index) ? undefined : x + moved };
    });
    this.flown.push({
      letters: placed,
      left,
      right: left + width + moved,
      stretch,
      overflows: width > room + UNSEEN * size,
      line,
      emptyLines,
    });
  }

  /** An added line begins where the lines behind a first one do. */
  private leftOf(line: number | undefined): number {
    const { side, frame, keepsIndents } = this.column;
    if (side !== 'left' || (frame && !keepsIndents)) return frame?.left ?? 0;
    if (line !== undefined) return this.column.lines[line]!.left;
    const lefts = this.column.lines.slice(this.column.lines.length > 1 ? 1 : 0).map(line => line.left);
    return lefts.toSorted((a, b) => a - b)[(lefts.length - 1) >> 1]!;
  }

  /** Steps between lines that still follow each other stay; until a line is added or gone, all lines stay in their places. */
  private withBaselines(): FlownLine[] {
    const { lines, leading, keepsSteps } = this.column;
    let last: { line: number | undefined; baseline: number } | undefined;
    return this.flown.map(({ line, emptyLines, ...flown }) => {
      const follows = keepsSteps && last && line !== undefined && last.line === line - 1;
      const step = follows ? lines[line]!.baseline - lines[line - 1]!.baseline : leading;
      const baseline = (last ? last.baseline + step : lines[0]!.baseline) + emptyLines * leading;
      last = { line, baseline };
      return { ...flown, baseline };
    });
  }
}

/** What stands before and behind a hyphen, up to the next blanks. */
function partsAround(letters: readonly SetLetter[], hyphen: number): [start: string, end: string] {
  let start = hyphen;
  while (start > 0 && letters[start]!.spaces === 0 && !letters[start]!.after) start--;
  let end = hyphen + 2;
  while (end < letters.length && letters[end]!.spaces === 0) end++;
  const textOf = (some: readonly SetLetter[]) => some.map(letter => letter.text).join('');
  return [textOf(letters.slice(start, hyphen)), textOf(letters.slice(hyphen + 1, end))];
}
