// Recognises words again, whatever stands between them.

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

/** Between blanks, so that only whole words are alike. */
function inWords(text: string): string {
  const words =
    text
      .normalize('NFKC')
      .toLowerCase()
      .match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];
  return ` ${words.join(' ')} `;
}
