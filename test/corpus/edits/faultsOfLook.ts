// Judges by the places of its words, as another reader sees them, whether a corrected paragraph looks as if set by one hand.
import { union, type Rect } from '../../../src/engine/base/geometry';
import { CJK } from '../../../src/engine/base/scripts';
import { isItemStart } from '../../../src/engine/paragraphs/listMarkers';
import type { TextPiece } from '../../support/secondReader';
import type { Word } from '../frame/JudgedFile';

export const FAULTS = [
  'words in another order',
  'words run together',
  'a hole in a line or at its end',
  'a line too long',
  'a line out of its place',
  'text on other text',
  'no longer one paragraph',
] as const;
/** With the words at which it shows, where that helps to find it. */
export type Faults = Map<(typeof FAULTS)[number], string>;

/** What the paragraph looked like before it was first corrected. */
export interface FirstLook {
  /** Around its words. */
  box: Rect;
  /** From where to where its lines may reach. */
  column: [left: number, right: number];
  size: number;
  lines: Word[][];
  /** Its full lines reach from one place to another. */
  isJustified: boolean;
  /** Where they are held: at their left ends, unless those differ and the middles or the right ends don't. */
  edgeOf: (line: Word[]) => number;
  /** Pairs of words with a hole between them, such as behind an item's number. */
  meant: Set<string>;
}

/** In points. */
const ROUNDING = 1.5;
/** In text sizes: the widest usual space, and what a word's place in a line must have to spare. */
const SPACE = 0.33;
const TO_SPARE = 0.5;
/** Of the paragraph's width: by so much ragged lines differ without a person wondering at it. */
const RAGGED = 0.12;
/** In text sizes: by less the spaces of ragged lines differ, whose letters were rounded. */
const SAME_SPACE = 0.03;

export const lettersOf = (text: string): string => text.normalize('NFKC').replace(/[^\p{L}\p{N}]/gu, '');
const textOf = (lines: Word[][]) => lines.map(line => line.map(({ text }) => text).join(' ')).join('\n');
const pairOf = (a: Word, b: Word) => `${a.text} ${b.text}`;
const middleOf = ({ box }: Word) => (box[1] + box[3]) / 2;
const startOf = (line: Word[]) => line[0]!.box[0];
const endOf = (line: Word[]) => line.at(-1)!.box[2];
const centreOf = (line: Word[]) => (startOf(line) + endOf(line)) / 2;

/** The first line may be indented. */
function edgeHeld(lines: Word[][]): FirstLook['edgeOf'] {
  const isShared = (edgeOf: FirstLook['edgeOf'], some: Word[][]) => {
    const places = some.map(edgeOf);
    return Math.max(...places) - Math.min(...places) < ROUNDING;
  };
  if (isShared(startOf, lines.slice(1))) return startOf;
  return [endOf, centreOf].find(edgeOf => isShared(edgeOf, lines)) ?? startOf;
}

/** Two or three ragged lines may end at one place by chance, but stretched ones differ in their spaces. */
function areSpacedAlike(lines: Word[][], size: number): boolean {
  const means = lines.flatMap(line => {
    const words = line.reduce((sum, { box }) => sum + box[2] - box[0], 0);
    return line.length > 1 ? (endOf(line) - startOf(line) - words) / (line.length - 1) : [];
  });
  return Math.max(...means) - Math.min(...means) < SAME_SPACE * size;
}

/** As all lines show that are held where these are. */
function columnOf(edgeOf: FirstLook['edgeOf'], lines: Word[][], words: Word[], size: number): FirstLook['column'] {
  const stretches = linesOf(words).flatMap(line => {
    const starts = line.flatMap((word, index) => (index === 0 || word.box[0] - line[index - 1]!.box[2] > size ? [index] : []));
    return starts.map((start, index) => line.slice(start, starts[index + 1]));
  });
  const edge = edgeOf(lines.at(-1)!);
  const alike = [...lines, ...stretches.filter(line => Math.abs(edgeOf(line) - edge) < ROUNDING)];
  return [Math.min(...alike.map(startOf)), Math.max(...alike.map(endOf))];
}

/**
 * None where a line ends early, as in an address: nobody can tell where such lines should end after a correction. Nor where each
 * begins with a capital, as the labels in a form do.
 */
export function firstLook(words: Word[], around: Rect, size: number): FirstLook | undefined {
  const [left, top, right, bottom] = around;
  const lines = linesOf(words.filter(word => isWithin(word, left, right) && middleOf(word) > top && middleOf(word) < bottom));
  if (lines.length === 0) return undefined;
  const box = lines.flatMap(line => line.map(word => word.box)).reduce(union);
  const edgeOf = edgeHeld(lines);
  const isJustified =
    edgeOf === startOf && !areSpacedAlike(lines, size) && lines.slice(0, -1).every(line => box[2] - endOf(line) < ROUNDING);
  const column: FirstLook['column'] = isJustified ? [box[0], box[2]] : columnOf(edgeOf, lines, words, size);
  const look: FirstLook = { box, column, size, lines, isJustified, edgeOf, meant: new Set() };
  const meant = new Set(gaps(look, lines).map(([a, b]) => pairOf(a, b)));
  const [number, first] = lines[0]!;
  if (first && isItemStart(number!.text)) meant.add(pairOf(number!, first));
  const isFlowing = lines.slice(1).every((line, index) => !meant.has(pairOf(lines[index]!.at(-1)!, line[0]!)));
  const isList = lines.every(([word]) => /^\P{L}*\p{Lu}/u.test(word!.text));
  return isFlowing && !isList ? { ...look, meant } : undefined;
}

/** Chinese, Japanese and Korean are broken within words: these are whole where no blank is drawn at the line's end. */
export function wordsOfLook({ lines }: FirstLook, drawn: string): string[] {
  const words: string[] = [];
  for (const [first, ...others] of lines.map(line => line.map(word => word.text))) {
    const whole = `${words.at(-1)}${first}`;
    if (CJK.test(words.at(-1)?.at(-1) ?? '') && CJK.test(first![0]!) && drawn.includes(whole)) words.splice(-1, 1, whole);
    else words.push(first!);
    words.push(...others);
  }
  return words;
}

/** `due` are the words that the paragraph has now. It begins where it did, and may have got longer. */
export function faultsOfLook(first: FirstLook, due: string[], words: Word[]): Faults {
  const [left, right] = first.column;
  const top = first.box[1];
  const below = words.filter(word => isWithin(word, left, right) && middleOf(word) > top);
  const lines = firstLetters(linesOf(below), lettersOf(due.join('')).length);
  const faults: Faults = new Map();
  if (lettersOf(textOf(lines)) !== lettersOf(due.join(''))) faults.set('words in another order', '');
  else if (runsTogether(due, textOf(lines))) faults.set('words run together', '');
  const long = lines.find(line => line.at(-1)!.box[2] > right + ROUNDING);
  if (long) faults.set('a line too long', long.at(-1)!.text);
  const hole = gaps(first, lines).find(([a, b]) => !first.meant.has(pairOf(a, b)));
  if (hole) faults.set('a hole in a line or at its end', pairOf(...hole));
  if (isOutOfLine(first, lines)) faults.set('a line out of its place', '');
  return faults;
}

/** Whether another reader's pieces, which may be words or whole lines, hold the paragraph's words in their order. */
export function readsInOrder(
  { box: [, top], column: [left, right], size }: FirstLook,
  due: string[],
  pieces: TextPiece[],
): boolean {
  const words = pieces.map(({ text, origin: [x, y], width }): Word => ({ text, box: [x, y - size, x + width, y] }));
  const below = words.filter(word => isWithin(word, left, right) && middleOf(word) > top - size / 2);
  return lettersOf(textOf(linesOf(below))).startsWith(lettersOf(due.join('')));
}

/** Whether two of the words that are due have no blank between them. Divided words may have become whole. */
export function runsTogether(due: string[], text: string): boolean {
  const starts = new Set<number>();
  let letters = 0;
  for (const word of text.split(/\s+/)) {
    starts.add(letters);
    letters += lettersOf(word).length;
  }
  let place = 0;
  return due.some((word, index) => {
    const isGlued = index > 0 && !/[^\p{L}\p{N}]$/u.test(due[index - 1]!) && !starts.has(place) && lettersOf(word) !== '';
    place += lettersOf(word).length;
    return isGlued;
  });
}

const isWithin = ({ box }: Word, left: number, right: number) =>
  (box[0] + box[2]) / 2 > left - ROUNDING && box[0] < right - ROUNDING;

function linesOf(words: Word[]): Word[][] {
  const lines: Word[][] = [];
  for (const word of words.toSorted((a, b) => middleOf(a) - middleOf(b))) {
    const line = lines.at(-1);
    const height = word.box[3] - word.box[1];
    if (line && middleOf(word) - middleOf(line[0]!) < 0.4 * height) line.push(word);
    else lines.push([word]);
  }
  return lines.map(line => line.sort((a, b) => a.box[0] - b.box[0]));
}

/** As many of the lines' words as hold so many letters. */
function firstLetters(lines: Word[][], count: number): Word[][] {
  let letters = 0;
  const isDue = ({ text }: Word) => {
    const isNext = letters < count;
    letters += lettersOf(text).length;
    return isNext;
  };
  return lines.map(line => line.filter(isDue)).filter(line => line.length > 0);
}

/** Where a person sees a hole: in a line whose other spaces are narrower, or at the end of one in which the next word had room. */
function gaps({ box, size, isJustified }: Pick<FirstLook, 'box' | 'size' | 'isJustified'>, lines: Word[][]): [Word, Word][] {
  return lines.flatMap((line, index) => {
    const spaces = line.slice(1).map((word, place) => word.box[0] - line[place]!.box[2]);
    const isLast = index === lines.length - 1;
    const widest = isLast ? 2 * SPACE * size : 1.6 * Math.max(Math.min(...spaces), 0.2 * size) + SPACE * size;
    const found = spaces.flatMap((space, place): [Word, Word][] =>
      space > widest && (isLast || spaces.length > 1) ? [[line[place]!, line[place + 1]!]] : [],
    );
    if (isLast) return found;
    const [end, next] = [line.at(-1)!, lines[index + 1]![0]!];
    const taken = line.reduce((sum, word) => sum + word.box[2] - word.box[0] + SPACE * size, line[0]!.box[0] - box[0]);
    const hadRoom = taken + next.box[2] - next.box[0] + TO_SPARE * size < box[2] - box[0];
    const isShort = box[2] - end.box[2] > Math.max(SPACE * size, isJustified ? 0 : RAGGED * (box[2] - box[0]));
    const isRagged = isShort && isJustified && line.length > 1;
    // Nobody misses a word in a line that is only a little looser for it.
    const isEarly = hadRoom && (isShort || Math.min(...spaces) > size);
    return isEarly || isRagged ? [...found, [end, next]] : found;
  });
}

/** A line that starts where none did, or stands closer to the one above it or farther from it than they did. */
function isOutOfLine(first: FirstLook, lines: Word[][]): boolean {
  const { edgeOf } = first;
  const steps = (all: Word[][]) => all.slice(1).map((line, index) => middleOf(line[0]!) - middleOf(all[index]![0]!));
  const [old, now] = [steps(first.lines), steps(lines)];
  const [least, most] = [Math.min(...old) - 0.15 * first.size, Math.max(...old) + 0.15 * first.size];
  return (
    Math.abs(middleOf(lines[0]![0]!) - middleOf(first.lines[0]![0]!)) > ROUNDING ||
    now.some(step => step < least || step > most) ||
    lines.some(line => !first.lines.some(other => Math.abs(edgeOf(other) - edgeOf(line)) < ROUNDING))
  );
}
