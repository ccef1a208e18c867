// An edited text as letters: which of them the page draws already, and where its lines may end.
import { IDEOGRAPH, JOINS_WORDS, OPENS_SECOND, SOFT_END } from '../../../shared/text/softEnds';
import { UNSPACED } from '../../../shared/text/unspacedWords';
import { matchLetters } from './matchLetters';
import type { OldLetter, OldLine } from './oldLetters';

export type LineEnd = 'soft' | 'hard';

export interface TypedLetter {
  /** One character with its marks, or an old ligature. */
  text: string;
  /** Its place in the edited text. */
  at: number;
  old?: OldLetter;
  /** How many spaces were typed before it; an old line's end counts as one, except among ideographs. */
  spaces: number;
  /** A line of its own begins with it, as it did, or where the person pressed Enter. */
  after?: LineEnd;
  /** How many lines were left empty before it. */
  emptyLines: number;
  /** Where a tab before it leads to, from the start of its line. */
  stop?: number;
}

/** With its marks, but for those of Thai. Lam and alef are always written as one. */
const LETTER = /^(?:\u0644\p{M}*[\u0622\u0623\u0625\u0627]|[^])(?:(?!\p{Script=Thai})\p{M})*/u;
const HANGUL = /\p{Script=Hangul}/u;
const HYPHEN = /[-\u2010]$/;

/**
 * `softEnds` tells it for each old line but the last. The text may also hold "\n", or only blanks, at old ends. That of an own
 * box `flows`: it has a "\n" wherever one is meant.
 */
export function typedLetters(
  text: string,
  lines: readonly OldLine[],
  softEnds: readonly boolean[],
  flows = false,
): TypedLetter[] {
  const old = lines.flatMap(line => line.letters);
  const letters = splitLetters(text, old, matchLetters(lines.map(textOf), text));
  const drawsBlanks = lines.slice(0, -1).some(line => Boolean(line.letters.at(-1)?.blanks.length));
  const isInOnePiece = !flows && !/[\n\u2028]/.test(text.trim());
  const ends = isInOnePiece ? endsByLetters(letters, lines) : new Map<number, number>();
  letters.forEach((letter, index) => {
    const previous = letters[index - 1];
    if (!previous) return;
    const gap = text.slice(previous.at + previous.text.length, letter.at);
    const line = isInOnePiece ? ends.get(index) : oldEndAt(previous, letter, lines);
    const isOldSoftEnd = line !== undefined && softEnds[line] === true;
    if (isInOnePiece) letter.after = line === undefined ? undefined : isOldSoftEnd ? 'soft' : 'hard';
    // An editor that knows soft ends says with "\n" that the person wants one.
    else if (gap.includes('\n')) letter.after = isOldSoftEnd && !text.includes(SOFT_END) ? 'soft' : 'hard';
    // Retyped over a line's end, the text has a blank there.
    else if (gap.includes(SOFT_END) || (isOldSoftEnd && previous.old && letter.old?.place === 0)) letter.after = 'soft';
    letter.emptyLines = Math.max(0, gap.split('\n').length - 2);
    const leavesWordOpen = () => HYPHEN.test(previous.text) && OPENS_SECOND.test(text.slice(letter.at));
    if (letter.after) letter.spaces = joinsWithoutSpace(previous, letter, drawsBlanks) && !leavesWordOpen() ? 0 : 1;
    // Whoever writes on at a line's end types a space, and doesn't see that one is there.
    else if (letter.spaces === 2 && !letter.old && hadBlankAtEnd(previous, lines)) letter.spaces = 1;
    else letter.spaces = withoutLeftBlank(previous, letter, lines);
  });
  return letters;
}

/** Whoever deletes a word leaves the blanks on both of its sides. */
function withoutLeftBlank({ old: before }: TypedLetter, { old: after, spaces }: TypedLetter, lines: readonly OldLine[]): number {
  if (!before || before.line !== after?.line || after.place <= before.place + 1) return spaces;
  const [left, right] = [lines[before.line]!.letters[before.place + 1]!.spaces, after.spaces];
  return left > 0 && right > 0 && spaces === left + right ? Math.max(left, right) : spaces;
}

const hadBlankAtEnd = ({ old }: TypedLetter, lines: readonly OldLine[]) =>
  old !== undefined && old.blanks.length > 0 && old.place === lines[old.line]!.letters.length - 1;
const textOf = ({ letters }: OldLine) => letters.map(letter => ' '.repeat(letter.spaces) + letter.text).join('');

/** Whether nothing stands between the two when they meet on one line. */
function joinsWithoutSpace(before: TypedLetter, after: TypedLetter, drawsBlanks: boolean): boolean {
  // Korean has spaces between its words, and may be broken within them. Office programs draw the blank at a line's end; browsers
  // don't, so that nothing tells: then there is one, as the editor shows it.
  if (HANGUL.test(before.text) && HANGUL.test(after.text)) return drawsBlanks && before.old?.blanks.length === 0;
  if (JOINS_WORDS.test(before.text)) return before.spaces === 0 && !before.after;
  if (UNSPACED.test(before.text) && UNSPACED.test(after.text)) return !before.old?.blanks.length;
  return IDEOGRAPH.test(before.text) && IDEOGRAPH.test(after.text);
}

function splitLetters(text: string, old: OldLetter[], matches: Int32Array): TypedLetter[] {
  /** For each old unit, its letter; and the first unit of each letter. */
  const owners = old.flatMap(letter => Array.from({ length: letter.text.length }, () => letter));
  const firstUnits = new Map<OldLetter, number>();
  owners.forEach((owner, unit) => firstUnits.set(owner, firstUnits.get(owner) ?? unit));
  const letters: TypedLetter[] = [];
  let unit = 0;
  let spaces = 0;
  for (let at = 0; at < text.length;) {
    if (/\s/.test(text[at]!)) {
      spaces++;
      at++;
      continue;
    }
    const owner = owners[matches[unit]!];
    const isWhole =
      owner !== undefined &&
      matches[unit] === firstUnits.get(owner) &&
      text.startsWith(owner.text, at) &&
      matches[unit + owner.text.length - 1] === matches[unit]! + owner.text.length - 1;
    const letter = isWhole ? owner.text : LETTER.exec(text.slice(at, at + 16))![0];
    letters.push({ text: letter, at, old: isWhole ? owner : undefined, spaces, emptyLines: 0 });
    at += letter.length;
    unit += letter.length;
    spaces = 0;
  }
  return letters;
}

/** The old line that ended between the two. One of its neighbours may have been retyped. */
function oldEndAt({ old: before }: TypedLetter, { old: after }: TypedLetter, lines: readonly OldLine[]): number | undefined {
  const endsLine = before && before.place === lines[before.line]!.letters.length - 1 && before.line < lines.length - 1;
  if (endsLine) return before.line;
  return after?.place === 0 && after.line > 0 ? after.line - 1 : undefined;
}

/** The ends that a text without any still has, as its letters show them: for each letter that begins a line, the line before. */
function endsByLetters(letters: readonly TypedLetter[], lines: readonly OldLine[]): Map<number, number> {
  const places = new Map<number, number>();
  letters.forEach((letter, index) => {
    const previous = letters[index - 1];
    const line = previous && oldEndAt(previous, letter, lines);
    const isSure = previous?.old && letter.old && letter.old.place === 0 && letter.old.line === previous.old.line + 1;
    if (line !== undefined && (isSure || letter.spaces > 0)) places.set(line, index);
  });
  return new Map(Array.from(places, ([line, index]) => [index, line]));
}
