// A row of dots that leads to a page number gives way to a longer text before it, and follows a shorter one.
import type { SetLetter } from './LineSpacing';
import { isDot, type OldLetter } from './oldLetters';

/** Fewer are no row; and so many stay, however long the text becomes. */
const LEAST_DOTS = 5;
const LAST_DOTS = 3;
/** In spaces: how far the text stays away from them. */
const CLEAR = 1.5;

/** The letters of a line, with more or fewer of its dots. */
export function withDotsFitted(letters: readonly SetLetter[], lineStart: number, spaceWidth: number): SetLetter[] {
  const first = letters.findIndex((_, index) => isRow(letters.slice(index, index + LEAST_DOTS)));
  if (first < 1) return [...letters];
  let end = first;
  while (letters[end] && isDot(letters[end]!) && letters[end]!.old) end++;
  const [text, dots] = [letters.slice(0, first), letters.slice(first, end)];
  const [dot, next] = [dots[0]!.old!, dots[1]!.old!];
  const textEnd = endOf(text, lineStart, spaceWidth);
  const oldEnd = dot.beside ? dot.beside.x + dot.beside.width : lineStart;
  if (Math.abs(textEnd - oldEnd) < 0.01) return [...letters];

  const clear = textEnd + CLEAR * spaceWidth;
  const kept = dots.filter(({ old }, index) => old!.x >= clear || index >= dots.length - LAST_DOTS);
  const step = next.x - dot.x;
  const placed: SetLetter[] = [{ ...kept[0]!, stop: kept[0]!.old!.x - lineStart }];
  if (kept.length === dots.length)
    for (let x = dot.x - step; x >= clear; x -= step) {
      placed[0]!.spaces = dots[1]!.spaces;
      placed.unshift({ ...dots[0]!, stop: x - lineStart });
    }
  return [...text, ...placed, ...kept.slice(1), ...letters.slice(end)];
}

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
    const followsAsBefore = before && old?.beside === before && old.spaces === spaces;
    end += followsAsBefore ? old.x - before.x - before.width : index > 0 ? spaces * spaceWidth : 0;
    // The entry's own number may have a tab behind it.
    if (stop !== undefined) end = Math.max(end, lineStart + stop);
    end += width;
  });
  return end;
}
