// Recognises words again, whatever stands between them.
import { WRAPS_ANYWHERE } from '../search/findText';

/** With the blanks around them. Shorter words stand anywhere. */
const SHORTEST = 5;

/**
 * Tells of a text whether it holds any of these words. With `endings` the last of them may go on, as in "algebras", and `glued`
 * finds them also within longer ones, such as "AnnSmith2".
 */
export function namesAnyOf(covered: string[], options?: { glued?: boolean; endings?: boolean }): (text: string) => boolean {
  const areAmong = namesAmong(covered, options);
  return text => areAmong(inWords(text));
}

/** The same of what `inWords` answers, for a long text that is asked about many names. */
export function namesAmong(covered: string[], { glued = false, endings = false } = {}): (words: string) => boolean {
  const form = (words: string) => (glued ? words.replaceAll(' ', '') : words);
  const sought = (words: string) => (endings ? words.trimEnd() : form(words));
  const wanted = [...new Set(covered.map(inWords))].filter(words => words.length >= SHORTEST).map(sought);
  return words => {
    const own = form(words);
    return wanted.some(other => own.includes(other));
  };
}

const WITHOUT_BLANKS = new RegExp(WRAPS_ANYWHERE, 'gu');

/** Between blanks, so that only whole words are alike. Chinese, Thai and the like have none, so there each letter is a word. */
export function inWords(text: string): string {
  const words =
    text
      .normalize('NFKC')
      .toLowerCase()
      .replace(WITHOUT_BLANKS, ' $& ')
      .match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];
  return ` ${words.join(' ')} `;
}
