// A row of dots that leads to a page number or a price gives way to a longer text before it, and follows a shorter one.
import type { SetLetter } from './LineSpacing';
import { isDot, type OldLetter, type OldLine } from './oldLetters';

/** Fewer are no row; and so many stay, however long the text becomes. */
const LEAST_DOTS = 5;
const LAST_DOTS = 3;
/** In points: a dot may reach so much closer to the number. */
const UNSEEN = 0.05;
/** In spaces: how far the text stays away from them. */
const CLEAR = 1.5;

/** Without its blanks: "iv", "A-3", "€ 12,50" or "2 bottles". */
const NUMBER_AT_END = /^([ivxlc]{1,6}|(?=.*\d)(?!.*\.\.).{1,14})$/iu;

export const hasRowOfDots = (letters: readonly SetLetter[]) => rowIn(letters) >= 0;

/** The letters of a line, with more or fewer of its dots. */
export function withDotsFitted(letters: readonly SetLetter[], lines: readonly OldLine[], spaceWidth: number): SetLetter[] {
  const first = rowIn(letters);
  if (first < 1) return [...letters];
  const line = lines[letters[first]!.old!.line]!;
  let end = first;
  while (letters[end] && isDot(letters[end]!) && letters[end]!.old) end++;
  const { text, dots, number } = withNumberAtEnd(letters, [first, end], line, spaceWidth);
  const [dot, next, third] = dots.slice(0, 3).map(({ old }) => old!) as [OldLetter, OldLetter, OldLetter];
  const textEnd = endOf(text, line.left, spaceWidth);
  const oldEnd = dot.beside ? dot.beside.x + dot.beside.width : line.left;
  if (Math.abs(textEnd - oldEnd) < 0.01) return [...text, ...dots, ...number];

  const clear = textEnd + CLEAR * spaceWidth;
  const kept = dots.filter(({ old }, index) => old!.x >= clear || index >= dots.length - LAST_DOTS);
  const step = third.x - next.x;
  const isLonger = kept.length === dots.length && dot.x - step >= clear;
  // The first one may be an unseen one that ends the text, out of step with the others.
  if (isLonger && next.x - dot.x < step / 2) kept.shift();
  const placed: SetLetter[] = [{ ...kept[0]!, stop: kept[0]!.old!.x - line.left }];
  if (isLonger)
    for (let x = kept[0]!.old!.x - step; x >= clear; x -= step) {
      placed[0]!.spaces = dots[1]!.spaces;
      placed.unshift({ ...dots[1]!, spaces: dots[0]!.spaces, stop: x - line.left });
    }
  return [...text, ...placed, ...kept.slice(1), ...number];
}

/** With only those dots that stay however long the text before them becomes. */
export const withoutMostDots = (letters: readonly SetLetter[]) =>
  letters.filter((letter, index) => {
    const others = letters.slice(index + 1, index + 1 + LAST_DOTS);
    return letter.after !== undefined || others.length < LAST_DOTS || ![letter, ...others].every(isDot);
  });

interface Entry {
  text: SetLetter[];
  dots: SetLetter[];
  number: SetLetter[];
}

/** Another page number or price ends where the old one did: it grows over the dots, or leaves room for more of them. */
function withNumberAtEnd(
  letters: readonly SetLetter[],
  [first, end]: [first: number, end: number],
  line: OldLine,
  spaceWidth: number,
): Entry {
  const entry = { text: letters.slice(0, first), dots: letters.slice(first, end), number: letters.slice(end) };
  const { text, dots, number } = entry;
  const lastDot = dots.at(-1)!.old!;
  const oldNumber = line.letters.slice(lastDot.place + 1);
  const isAsBefore = number.length === oldNumber.length && number.every(({ old }, index) => old === oldNumber[index]);
  if (isAsBefore || !oldNumber[0] || !NUMBER_AT_END.test(number.map(letter => letter.text).join(''))) return entry;

  const start = line.right - endOf([{ ...number[0]!, stop: undefined }, ...number.slice(1)], 0, spaceWidth);
  const step = lastDot.x - dots.at(-2)!.old!.x;
  // The dots end as far before the number as they did.
  const lastX = lastDot.x + start - oldNumber[0].x;
  const at = (letter: SetLetter, x: number): SetLetter => ({ ...letter, stop: x - line.left });
  const placed = dots.filter(({ old }, index) => old!.x <= lastX + UNSEEN || index < LAST_DOTS).map(dot => at(dot, dot.old!.x));
  for (let x = lastDot.x + step; x <= lastX + UNSEEN; x += step) placed.push(at(dots.at(-1)!, x));
  // The words before them stay where they are.
  const words = text.map(letter => (letter.old && letter.spaces > 0 ? at(letter, letter.old.x) : letter));
  return { text: text.every(({ old }) => old) ? words : text, dots: placed, number: [at(number[0]!, start), ...number.slice(1)] };
}

const rowIn = (letters: readonly SetLetter[]) =>
  letters.findIndex((letter, index) => isDot(letter) && isRow(letters.slice(index, index + LEAST_DOTS)));

function isRow(letters: readonly SetLetter[]): boolean {
  const follows = (old: OldLetter | undefined, before: OldLetter | undefined) => old && before && old.beside === before;
  return (
    letters.length === LEAST_DOTS &&
    letters.every((letter, index) => isDot(letter) && letter.old && (index === 0 || follows(letter.old, letters[index - 1]!.old)))
  );
}

function endOf(letters: readonly SetLetter[], lineStart: number, spaceWidth: number): number {
  let end = lineStart;
  letters.forEach(({ old, spaces, stop, width }, index) => {
    const before = letters[index - 1]?.old;
    const oldGap = before && old?.beside === before ? old.x - before.x - before.width : undefined;
    const gap = oldGap !== undefined && old!.spaces === spaces ? oldGap : index > 0 ? spaces * spaceWidth : 0;
    // The entry's own number may have a tab behind it, which gives way to a longer text.
    end = stop === undefined ? end + gap : Math.max(end + Math.min(gap, spaceWidth), lineStart + stop);
    end += width;
  });
  return end;
}
