// Recognises words again, whatever stands between them.
import { WRAPS_ANYWHERE } from '../core/findText';
import { lettersOf } from './allLetters';

/** With the blanks around them. Shorter words stand anywhere. */
const SHORTEST = 5;

/**
 * Tells of a text whether it holds any of these words. With `endings` the last of them may go on, as in "algebras", and `glued`
 * finds them also within longer ones, such as "AnnSmith2".
 */
export function namesAnyOf(covered: string[], { glued = false, endings = false } = {}): (text: string) => boolean {
  const form = (words: string) => (glued ? words.replaceAll(' ', '') : words);
  const sought = (words: string) => (endings ? words.trimEnd() : form(words));
  const wanted = [...new Set(covered.map(inWords))].filter(words => words.length >= SHORTEST).map(sought);
  return text => {
    const words = form(inWords(text));
    return wanted.some(other => words.includes(other));
  };
}

/** In letters. */
const LONGEST_NAME = 100;

/**
 * The lines under each mark, without the marks on halves of names that run over the end of a line: "Town" and "Clerk" say nothing where
 * "Town Clerk" is marked, too.
 */
export function withoutHalves(marks: string[][]): string[][] {
  const lettersUnder = (lines: string[]) => lettersOf(lines.join(' '));
  const known = new Set(marks.map(lettersUnder));
  const halves = new Set<string>();
  for (const name of known) {
    for (let at = 1; at < name.length && name.length <= LONGEST_NAME; at++) {
      const parts = [name.slice(0, at), name.slice(at)];
      if (parts.every(part => known.has(part))) for (const part of parts) halves.add(part);
    }
  }
  return marks.filter(lines => !halves.has(lettersUnder(lines)));
}

const WITHOUT_BLANKS = new RegExp(WRAPS_ANYWHERE, 'gu');

/** Between blanks, so that only whole words are alike. Chinese, Thai and the like have none, so there each letter is a word. */
function inWords(text: string): string {
  const words =
    text
      .normalize('NFKC')
      .toLowerCase()
      .replace(WITHOUT_BLANKS, ' $& ')
      .match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];
  return ` ${words.join(' ')} `;
}
