// Finds the old letters in a text that was edited, however its white space has changed.
import { commonEnds } from '../../../shared/text/commonEnds';
import { CJK } from '../../base/scripts';

interface Token {
  text: string;
  /** Where it begins among the letters, counted in UTF-16 units without white space. */
  at: number;
}

const TOKEN = new RegExp(`${CJK.source}|(?:(?!${CJK.source})\\S)+`, 'gu');
/** The largest table that is filled to compare two texts word by word. */
const MOST_COMPARED = 1_000_000;

/**
 * For each unit of the new text that is no white space, the old unit that it was, or -1. The old text comes line by line.
 * Whole words are found first, so that a new word doesn't borrow the first letters of the next.
 */
export function matchLetters(oldLines: readonly string[], text: string): Int32Array {
  const before = oldLines.flatMap((line, index) => tokensOf(line, lengthOf(oldLines.slice(0, index))));
  const after = tokensOf(text, 0);
  const matches = new Int32Array(lengthOf([text])).fill(-1);
  const match = (old: number, now: number, length: number) => {
    for (let step = 0; step < length; step++) matches[now + step] = old + step;
  };
  /** What lies between two words that stayed was retyped. */
  const matchRetyped = (old: Token[], now: Token[]) => {
    if (old.length === 0 || now.length === 0) return;
    if (old.length === now.length && old.length > 1) return old.forEach((word, index) => matchRetyped([word], [now[index]!]));
    const [oldText, nowText] = [old, now].map(tokens => tokens.map(token => token.text).join('')) as [string, string];
    const { prefix, suffix } = commonEnds(oldText, nowText);
    match(old[0]!.at, now[0]!.at, prefix);
    match(old[0]!.at + oldText.length - suffix, now[0]!.at + nowText.length - suffix, suffix);
  };

  let [fromOld, fromNow] = [0, 0];
  for (const [old, now] of [...commonWords(before, after), [before.length, after.length] as const]) {
    matchRetyped(before.slice(fromOld, old), after.slice(fromNow, now));
    if (old < before.length) match(before[old]!.at, after[now]!.at, before[old]!.text.length);
    [fromOld, fromNow] = [old + 1, now + 1];
  }
  return matches;
}

const lengthOf = (texts: readonly string[]) => texts.reduce((sum, text) => sum + text.replace(/\s/g, '').length, 0);

function tokensOf(text: string, from: number): Token[] {
  let at = from;
  return Array.from(text.matchAll(TOKEN), ([token]) => {
    at += token.length;
    return { text: token, at: at - token.length };
  });
}

/** The places of the longest list of words that both have in the same order. */
function commonWords(before: Token[], after: Token[]): (readonly [old: number, now: number])[] {
  const isSame = (old: number, now: number) => before[old]!.text === after[now]!.text;
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && isSame(start, start)) start++;
  let tail = 0;
  while (start + tail < shorter && isSame(before.length - 1 - tail, after.length - 1 - tail)) tail++;
  const pairs = Array.from({ length: start }, (_, index) => [index, index] as const);
  const [rows, columns] = [before.length - start - tail, after.length - start - tail];
  if (rows > 0 && columns > 0 && rows * columns <= MOST_COMPARED) {
    // lengths[row][column]: of the longest common list behind that place.
    const lengths = Array.from({ length: rows + 1 }, () => new Uint16Array(columns + 1));
    for (let row = rows - 1; row >= 0; row--)
      for (let column = columns - 1; column >= 0; column--)
        lengths[row]![column] = isSame(start + row, start + column)
          ? lengths[row + 1]![column + 1]! + 1
          : Math.max(lengths[row + 1]![column]!, lengths[row]![column + 1]!);
    for (let row = 0, column = 0; row < rows && column < columns;) {
      if (isSame(start + row, start + column)) pairs.push([start + row++, start + column++]);
      else if (lengths[row + 1]![column]! >= lengths[row]![column + 1]!) row++;
      else column++;
    }
  }
  for (let index = tail; index > 0; index--) pairs.push([before.length - index, after.length - index]);
  return pairs;
}
