// Breaks an edited paragraph into lines. Old lines keep their words for as long as they can.
import { IDEOGRAPH } from '../../../shared/text/softEnds';
import { HYPHEN, LineSpacing, NO_STRAIN, partsAround, SAME_PLACE, type Column, type SetLetter, type Strain } from './LineSpacing';
import type { LineEnd } from './typedLetters';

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

/** In text sizes: a change of place that nobody sees. */
const UNSEEN = 0.02;
/** Of the usual space: a line of a block that is looser takes words from the next. */
const LOOSEST = 1.6;
/** Of its room: a ragged line that has become shorter by more takes words from the next. */
const MOST_SHORTENED = 0.15;
/** In text sizes: what a word must leave free that a line of a block takes from the next. */
const TO_SPARE = 0.5;
const TIGHTEST_OF_BLOCK = 0.75;
/** A ragged line gives no word away for want of a hair's breadth, and still doesn't look as if it had been made to fit. */
const TIGHTEST_OF_RAGGED = 0.92;
/** In text sizes: between words that stand closer, many readers see no space. */
const NARROWEST_SPACE = 0.2;
/** Of the usual space: a line that is looser has holes, and how tight a line may be that avoids them. */
const TOO_LOOSE = 2.5;
const TIGHT_LINE = { spaces: 0.6, letters: 0.985 };
/** In letters: more than any page holds. */
const MOST_IN_LINE = 2000;
const HANGUL = /\p{Script=Hangul}/u;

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
  private readonly spacing: LineSpacing;
  private added = 0;

  constructor(
    private readonly column: Column,
    private readonly strain: Strain,
    /** Korean is broken within its words only where it was before. */
    private readonly breaksHangul: boolean,
  ) {
    this.spacing = new LineSpacing(column);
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
    const { width, spaces } = this.spacing.measure(letters, line, NO_STRAIN);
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
    while (piece.end === 'soft' && pieces[index + 1]) {
      const next = pieces[index + 1]!;
      const end = next.letters.findIndex((_, place) => place > 0 && this.mayBreakAt(next.letters, place));
      const word = next.letters.slice(0, end < 0 ? undefined : end);
      if (!this.isTooShort(letters, piece.line) && !this.hasRoomFor(word, letters, piece.line)) return;
      if (this.firstThatFitsNot([...letters, ...word], piece.line, NO_STRAIN) < letters.length + word.length) return;
      letters.push(...word);
      next.letters.splice(0, word.length);
      if (next.letters.length > 0) continue;
      piece.end = next.end;
      pieces.splice(index + 1, 1);
    }
  }

  /** Whoever set the block would have put the word there, however loose its other lines are. */
  private hasRoomFor(word: SetLetter[], letters: SetLetter[], line: number | undefined): boolean {
    if (!this.column.isBlock || this.loosenessOf(letters, line) <= LOOSEST) return false;
    const { width } = this.spacing.measure([...letters, ...word], line, NO_STRAIN);
    return width + TO_SPARE * this.column.size <= this.roomOf(line);
  }

  private isTooShort(letters: SetLetter[], line: number | undefined): boolean {
    const room = this.roomOf(line);
    if (this.column.isBlock) {
      const { width, spaces } = this.spacing.measure(letters, line, NO_STRAIN);
      const space = spaces > 0 ? (this.spacing.usualSpace * (room - width + spaces)) / spaces : Infinity;
      return space > LOOSEST * this.spacing.usualSpace && space > this.spacing.widestSpace + 0.01;
    }
    const old = line === undefined ? undefined : this.column.lines[line]!;
    const before = old ? old.right - old.left : room;
    return before - this.spacing.measure(letters, line, NO_STRAIN).width > MOST_SHORTENED * room;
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
    const { rooms, lines, isBlock, frame, hangingIndent } = this.column;
    if (frame) return frame.width - (this.leftOf(line) - frame.left);
    if (line === undefined) return rooms.at(-1)! - hangingIndent;
    const before = lines[line]!.right - lines[line]!.left;
    return isBlock && Math.abs(before - rooms[line]!) <= SAME_PLACE ? before : Math.max(rooms[line]!, before);
  }

  /** To which share its spaces may be narrowed: at least to what they were. */
  private tightestOf(line: number | undefined, { spaces }: Strain): number {
    const before = line === undefined ? 1 : this.spacing.meanSpaces[line]! / this.spacing.usualSpace;
    const tightest = Math.min(this.column.isBlock ? TIGHTEST_OF_BLOCK : TIGHTEST_OF_RAGGED, spaces);
    return Math.min(before, Math.max(tightest, Math.min(1, (NARROWEST_SPACE * this.column.size) / this.spacing.usualSpace)));
  }

  /** Where the line must end at the latest; at least behind its first word. */
  private firstThatFitsNot(letters: readonly SetLetter[], line: number | undefined, strain: Strain): number {
    const room = this.roomOf(line) + strain.reach + 0.01;
    const spaces = this.tightestOf(line, strain);
    const fits = (end: number) => this.spacing.measure(letters.slice(0, end), line, { ...strain, spaces }).width <= room;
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
    const natural = this.spacing.measure(letters, line, NO_STRAIN);
    let spaces = 1;
    let stretch = 1;
    const spare = room - natural.width;
    const mayFill = isBlock && isInner && natural.spaces > 0;
    if (spare < 0 || mayFill)
      spaces = natural.spaces > 0 ? Math.max(1 + spare / natural.spaces, this.tightestOf(line, strain)) : 1;
    const narrowed = this.spacing.measure(letters, line, { spaces, letters: 1 });
    if (narrowed.width > room + 0.01)
      stretch = Math.max(strain.letters, 1 - (narrowed.width - room) / (narrowed.width - narrowed.spaces));
    const { places, width } = this.spacing.measure(letters, line, { spaces, letters: stretch });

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
      return { letter, x: this.spacing.isLeftOut(letters, index) ? undefined : x + moved };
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
    const { side, frame, keepsIndents, hangingIndent } = this.column;
    if (side !== 'left' || (frame && !keepsIndents)) return frame?.left ?? 0;
    if (line !== undefined) return this.column.lines[line]!.left;
    const lefts = this.column.lines.slice(this.column.lines.length > 1 ? 1 : 0).map(line => line.left);
    return lefts.toSorted((a, b) => a - b)[(lefts.length - 1) >> 1]! + hangingIndent;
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
