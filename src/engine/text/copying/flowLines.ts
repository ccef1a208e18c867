// Breaks an edited paragraph into lines. Old lines keep their words for as long as they can.
import { IDEOGRAPH } from '../../../shared/text/softEnds';
import { UNSPACED, unspacedEnds } from '../../../shared/text/unspacedWords';
import { ENDS_SENTENCE } from '../../paragraphs/sentences';
import {
  HYPHEN,
  LineSpacing,
  NO_STRAIN,
  partsAround,
  SAME_PLACE,
  shareOfSpace,
  type Column,
  type Extent,
  type Measured,
  type SetLetter,
  type Strain,
} from './LineSpacing';
import { isDot } from './oldLetters';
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

/** Old lines among which words may wander, and what they hold now. */
interface Passage {
  letters: SetLetter[];
  lines: (number | undefined)[];
  emptyLines: number;
  /** Its last line is stretched as the others are. */
  runsOn: boolean;
}

/** Of several ways to break a passage up to a letter, the one that looks best. */
interface Way {
  /** The letter that begins the next line. */
  at: number;
  /** How many lines end before it; all that were added count as one. */
  lines: number;
  cost: number;
  last?: Way;
}

/** In text sizes: a change of place that nobody sees. */
const UNSEEN = 0.02;
/** In text sizes: between words that stand closer, many readers see no space. */
const NARROWEST_SPACE = 0.2;
/** In points: further than the ends of stretched lines lie apart. */
const SHORT_OF_EDGE = 1.5;
/** Of its room: a line that is less full is never chosen while a fuller one can be had. */
const LEAST_FILLED = 0.5;

/** Of its letters: a line with fewer Chinese or Japanese ones is filled by its spaces alone. */
const LEAST_IDEOGRAPHS = 0.1;

// What it costs to set a line in some way. A space that is wider than usual by a text size costs 1.
/** To change a line at all. */
const CHANGED = 0.05;
/** To add one, or to have a word reach out of it. */
const ADDED = 10;
const TOO_LONG = 1000;
/** Of its room: a ragged line that ends so far from its edge, though the next word would have fitted, costs 1. */
const SHORT = 0.25;
/** How many times as much wide spaces cost in a line that had room for the next word. */
const EARLY = 3;
/**
 * To leave the last line short of a text that goes on in the next column; or a ragged one that has room for a word with a capital,
 * which the next correction would take for an end that is meant.
 */
const ENDS_EARLY = 1;
/** To close the spaces altogether. */
const TIGHT = 1;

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
    // Broken anew, a text begins where its first line did.
    piece.line = frame ? Math.min(...counts.keys()) : [...counts].sort(([, a], [, b]) => b - a)[0]?.[0];
    if (piece.line === Infinity) piece.line = undefined;
    if (piece.line !== undefined) nextLine = piece.line + 1;
  }
  // A line that was retyped whole stands where the one that is missing did.
  const taken = new Set(pieces.map(piece => piece.line));
  if (pieces.length === lines.length) pieces.forEach((piece, index) => (piece.line ??= taken.has(index) ? undefined : index));
  return pieces;
}

function passagesOf(pieces: readonly Piece[], runsOn: boolean): Passage[] {
  const passages: Passage[] = [];
  pieces.forEach(({ letters, line, emptyLines }, index) => {
    const last = pieces[index - 1]?.end === 'soft' && emptyLines === 0 ? passages.at(-1) : undefined;
    last?.letters.push(...letters);
    last?.lines.push(line);
    if (!last) passages.push({ letters: [...letters], lines: [line], emptyLines, runsOn: false });
  });
  passages.at(-1)!.runsOn = runsOn;
  return passages;
}

const isOldEnd = (letters: readonly SetLetter[], at: number) => at === 0 || !letters[at] || letters[at].after !== undefined;

/** How far each letter of a line moves, when one with Chinese or Japanese letters is filled; nothing for others. */
function movesToFill(letters: readonly SetLetter[], { places, fixed }: Measured, spare: number): number[] | undefined {
  const ideographs = letters.filter(({ text }) => IDEOGRAPH.test(text));
  if (ideographs.length < LEAST_IDEOGRAPHS * letters.length) return undefined;
  let sum = 0;
  const shares = letters.map((letter, index) => {
    if (index > 0 && places[index]! > fixed) sum += shareOfSpace(letters[index - 1]!, letter);
    return sum;
  });
  return sum > 0 ? shares.map(share => (spare * share) / sum) : undefined;
}

class Flowing {
  private readonly flown: (Omit<FlownLine, 'baseline'> & { line: number | undefined; emptyLines: number })[] = [];
  private readonly spacing: LineSpacing;
  private readonly startsIn = new Map<readonly SetLetter[], ReadonlySet<number>>();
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
    for (const passage of passagesOf(pieces, this.column.runsOn)) {
      const { letters, lines, emptyLines } = passage;
      this.waysThrough(passage).forEach(({ at, last }, index) => {
        const [start, end] = [last!.at, at];
        const own = letters.slice(start, end);
        const old = this.oldLineAt(letters, start, lines[index]);
        const isAsBefore = old !== undefined && end - start === this.column.lines[old]!.letters.length;
        if (index >= lines.length) this.added++;
        const line = isAsBefore ? old : lines[index];
        const place = { line, emptyLines: index === 0 ? emptyLines : 0 };
        this.set(own, place, end < letters.length || (passage.runsOn && this.reachesEnd(own, line)), isAsBefore);
      });
    }
    return { lines: this.withBaselines(), added: this.added };
  }

  private reachesEnd(letters: readonly SetLetter[], line: number | undefined): boolean {
    // Behind a full stop, the paragraph may as well end, in a line that was full by chance.
    const most = ENDS_SENTENCE.test(letters.map(({ text }) => text).join('')) ? CHANGED : ENDS_EARLY;
    return this.costOf(this.spacing.measure(letters, line, NO_STRAIN), undefined, line) < most;
  }

  /** For each line, the way that ends with it. The cheapest is followed first, so that most that cost more never are. */
  private waysThrough(passage: Passage): Way[] {
    const { letters, lines } = passage;
    const open: Way[] = [{ at: 0, lines: 0, cost: 0 }];
    const passed = new Set<number>();
    for (;;) {
      const cheapest = open.reduce((best, way, index) => (way.cost < open[best]!.cost ? index : best), 0);
      const last = open.splice(cheapest, 1)[0]!;
      if (last.at === letters.length) {
        const ways: Way[] = [];
        for (let way = last; way.last; way = way.last) ways.unshift(way);
        return ways;
      }
      const place = last.at * (lines.length + 1) + last.lines;
      if (passed.has(place)) continue;
      passed.add(place);
      const isAdded = last.lines === lines.length;
      const ended = last.lines + Number(!isAdded);
      for (const [at, cost] of this.linesFrom(passage, last.at, lines[last.lines])) {
        // A line that goes is a change as well.
        const gone = at === letters.length ? CHANGED * (lines.length - ended) : 0;
        open.push({ at, lines: ended, cost: last.cost + cost + (isAdded ? ADDED : 0) + gone, last });
      }
    }
  }

  /** Where a line may end that begins with a letter, and what each of these ends costs. */
  private *linesFrom({ letters, runsOn }: Passage, at: number, line: number | undefined): Generator<[end: number, cost: number]> {
    const room = this.roomOf(line);
    const ahead: SetLetter[] = [];
    for (let width = 0; ahead.length < letters.length - at && width <= 2 * room + this.column.size;)
      width += ahead[ahead.push(letters[at + ahead.length]!) - 1]!.width;
    const extentTo = this.spacing.extentsOf(ahead, line);
    const ends: { end: number; extent: Extent }[] = [];
    for (let end = 1; end <= ahead.length; end++) {
      if (at + end < letters.length && !this.mayBreakAt(letters, at + end)) continue;
      ends.push({ end: at + end, extent: extentTo(end) });
      if (!this.fits(ends.at(-1)!.extent, line)) break;
    }
    const fitting = ends.filter(({ extent }) => this.fits(extent, line));
    if (fitting.length === 0) yield [ends[0]?.end ?? letters.length, TOO_LONG];

    const old = this.oldLineAt(letters, at, line);
    const oldEnd = old === undefined ? undefined : at + this.column.lines[old]!.letters.length;
    const costOf = (index: number) => {
      const { end, extent } = ends[index]!;
      if (end === letters.length && !runsOn) return this.costOfLast(extent, room);
      const next = ends[index + 1]?.extent;
      const cost = this.costOf(extent, next, line);
      if (end === letters.length) return Math.min(cost, ENDS_EARLY);
      const looksMeant = !this.column.isBlock && this.hasRoomFor(next, room) && /^\p{Lu}/u.test(letters[end]!.text);
      return cost + (looksMeant ? ENDS_EARLY : 0);
    };
    if (oldEnd !== undefined) {
      const next = letters[oldEnd]?.old;
      const isFollowedAsBefore = !letters[oldEnd] || (next?.line === old! + 1 && next.place === 0);
      const index = ends.findIndex(({ end }) => end === oldEnd);
      const hasRoom = !isFollowedAsBefore && index >= 0 && this.hasRoomFor(ends[index + 1]?.extent, room);
      yield [oldEnd, hasRoom ? costOf(index) : 0];
    }
    for (const [index, { end, extent }] of fitting.entries()) {
      const isFullest = index === fitting.length - 1;
      if (!isFullest && extent.width < LEAST_FILLED * room) continue;
      // A line that has kept its ends may be as loose as it was.
      const keepsEnds =
        line !== undefined &&
        isOldEnd(letters, at) &&
        isOldEnd(letters, end) &&
        !ahead.some(({ after }, place) => after && place > 0 && at + place < end);
      yield [end, CHANGED + Math.max(0, costOf(index) - (keepsEnds ? this.costBefore(line) : 0))];
    }
  }

  /** The old line that begins with this letter, when nothing in it has changed, and it would stand as it did. */
  private oldLineAt(letters: readonly SetLetter[], at: number, line: number | undefined): number | undefined {
    const first = letters[at]!.old;
    if (first?.place !== 0 || this.column.frame) return undefined;
    const index = first.line;
    const old = this.column.lines[index]!;
    const isElsewhere = index !== line && this.column.side === 'left' && Math.abs(old.left - this.leftOf(line)) > SAME_PLACE;
    if (isElsewhere) return undefined;
    const isAsBefore = old.letters.every((own, place) => {
      const letter = letters[at + place];
      return letter?.old === own && !letter.isRestyled && (place === 0 || letter.spaces === own.spaces);
    });
    const end = at + old.letters.length;
    return isAsBefore && (end === letters.length || this.mayBreakAt(letters, end)) ? index : undefined;
  }

  /** Of a line that goes on in the next one. */
  private costOf(extent: Extent, next: Extent | undefined, line: number | undefined): number {
    const room = this.roomOf(line);
    const { isBlock, size } = this.column;
    const { width, spaces } = extent;
    const spare = room - width;
    if (spare < -this.slackOf(line)) return this.costOfLast(extent, room);
    if (spare < 0) return 0;
    const isEarly = this.hasRoomFor(next, room);
    if (!isBlock) return isEarly ? (spare / (SHORT * room)) ** 3 : 0;
    const wider = spaces > 0 ? (spare / spaces) * this.spacing.usualSpace : spare;
    return (isEarly ? EARLY : 1) * (wider / size) ** 2;
  }

  private costBefore(line: number): number {
    return this.column.isBlock ? ((this.spacing.meanSpaces[line]! - this.spacing.usualSpace) / this.column.size) ** 2 : 0;
  }

  private costOfLast({ width, spaces }: Extent, room: number): number {
    return width > room ? TIGHT * ((width - room) / Math.max(spaces, this.column.size)) ** 2 : 0;
  }

  /** Whoever set the text would have put the next word there as well. */
  private hasRoomFor(next: Extent | undefined, room: number): boolean {
    return next !== undefined && next.width <= room;
  }

  private fits({ width, spaces, fixed }: Extent, line: number | undefined): boolean {
    const narrowest = fixed + (width - spaces - fixed) * this.strain.letters + spaces * this.tightestOf(line);
    return narrowest <= this.roomOf(line) + this.slackOf(line) + this.strain.reach + 0.01;
  }

  private roomOf(line: number | undefined): number {
    const { rooms, lines, isBlock, frame, hangingIndent } = this.column;
    if (frame) return frame.width - (this.leftOf(line) - frame.left);
    if (line === undefined) return rooms.at(-1)! - hangingIndent;
    const before = lines[line]!.right - lines[line]!.left;
    // In a block, a stop that hung out and a line that was too full leave no room to the words that come there.
    if (isBlock) return Math.abs(before - rooms[line]!) <= SAME_PLACE ? before : rooms[line]!;
    return Math.max(rooms[line]!, before);
  }

  private readonly slackOf = (line: number | undefined) => (line === undefined ? 0 : this.column.slack[line]!);

  /** To which share its spaces may be narrowed: at least to what they were. */
  private tightestOf(line: number | undefined): number {
    const before = line === undefined ? 1 : this.spacing.meanSpaces[line]! / this.spacing.usualSpace;
    const readable = Math.min(1, (NARROWEST_SPACE * this.column.size) / this.spacing.usualSpace);
    return Math.min(before, Math.max(this.strain.spaces, readable));
  }

  /** Behind a word's own hyphen only where the next correction can tell it from one that divides a word. */
  private mayBreakAt(letters: readonly SetLetter[], index: number): boolean {
    const [before, after] = [letters[index - 1]!, letters[index]!];
    if (after.after) return true;
    // A row of dots belongs to the word that it leads away from.
    if (isDot(after) && letters[index + 1]?.old && isDot(letters[index + 1]!)) return false;
    if (after.spaces > 0) return true;
    if (HYPHEN.test(before.text) && /^\p{L}/u.test(after.text)) {
      const [start, end] = partsAround(letters, index - 1);
      return /\p{L}{2}$/u.test(start) && !this.column.wouldLoseHyphen(start, end);
    }
    if (HANGUL.test(before.text) && HANGUL.test(after.text)) return this.breaksHangul;
    if (UNSPACED.test(before.text) && UNSPACED.test(after.text)) return this.unspacedStarts(letters).has(index);
    return IDEOGRAPH.test(before.text) && IDEOGRAPH.test(after.text) && !/^[、。，．）」』】〉》！？：；]/.test(after.text);
  }

  /** The letters that begin a word though no blank stands before it. */
  private unspacedStarts(letters: readonly SetLetter[]): ReadonlySet<number> {
    const known = this.startsIn.get(letters);
    if (known) return known;
    let text = '';
    const places = letters.map(letter => {
      text += letter.spaces > 0 ? ' ' : '';
      text += letter.text;
      return text.length - letter.text.length;
    });
    const ends = new Set(unspacedEnds(text));
    const starts = new Set(places.flatMap((place, index) => (ends.has(place) ? index : [])));
    this.startsIn.set(letters, starts);
    return starts;
  }

  private set(
    letters: SetLetter[],
    { line, emptyLines }: Pick<Piece, 'line' | 'emptyLines'>,
    goesOn: boolean,
    isAsBefore: boolean,
  ): void {
    const { strain } = this;
    const { lines, side, isBlock, size, frame } = this.column;
    const old = line === undefined ? undefined : lines[line]!;
    if (isAsBefore && old) {
      const kept = letters.map(letter => ({ letter, x: letter.old!.x }));
      this.flown.push({ letters: kept, left: old.left, right: old.right, stretch: 1, overflows: false, line, emptyLines });
      return;
    }
    const room = this.roomOf(line) + this.slackOf(line) + (isBlock ? 0 : strain.reach);
    const natural = this.spacing.measure(letters, line, NO_STRAIN);
    let spaces = 1;
    let stretch = 1;
    const spare = room - natural.width;
    const moves = isBlock && goesOn && spare > 0 && !this.column.isMixed ? movesToFill(letters, natural, spare) : undefined;
    const mayFill = isBlock && goesOn && natural.spaces > 0 && !moves;
    // Ragged lines that all ended at the edge would be read as stretched to it.
    const wanted = isBlock ? spare : spare - SHORT_OF_EDGE;
    if (spare < 0 || mayFill) spaces = natural.spaces > 0 ? Math.max(1 + wanted / natural.spaces, this.tightestOf(line)) : 1;
    const narrowed = this.spacing.measure(letters, line, { spaces, letters: 1 });
    if (narrowed.width > room + 0.01)
      stretch = Math.max(strain.letters, 1 - (narrowed.width - room) / (narrowed.width - narrowed.spaces - narrowed.fixed));
    const { places, ...measured } = this.spacing.measure(letters, line, { spaces, letters: stretch });
    const width = measured.width + (moves ? spare : 0);

    const reference = frame ? { left: frame.left, right: frame.left + frame.width } : (old ?? lines.at(-1)!);
    const left = {
      left: this.leftOf(line),
      centre: (reference.left + reference.right - width) / 2,
      right: reference.right - width,
    }[side];
    let moved = 0;
    const placed = letters.map((letter, index) => {
      const x = left + places[index]! + (moves?.[index] ?? 0);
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
