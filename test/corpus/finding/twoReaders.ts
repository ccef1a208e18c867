// What stands on a page is read twice: for searches and copying, and for the text editor and Word. Where the two differ, one is wrong.

/** How a word of one reader differs from all that only the other reads. */
export type Difference = 'other blanks' | 'letters in another order' | 'other signs' | 'other letters';

const SIGNS = /[^\p{L}\p{N}]/gu;

export function differingWords(found: string, edited: string): Map<Difference, string[]> {
  const [ofFind, ofEditor] = [wordsOf(found), wordsOf(edited)];
  const [onlyFound, onlyEdited] = [without(ofFind, ofEditor), without(ofEditor, ofFind)];
  const whole = edited.normalize('NFC').replace(/\s/g, '');
  const sorted = new Set(onlyEdited.map(inOrder));
  const bare = new Set(onlyEdited.map(lettersOf));
  const kindOf = (word: string): Difference => {
    if (whole.includes(word)) return 'other blanks';
    if (sorted.has(inOrder(word))) return 'letters in another order';
    return bare.has(lettersOf(word)) ? 'other signs' : 'other letters';
  };
  const kinds = new Map<Difference, string[]>();
  for (const word of onlyFound) kinds.set(kindOf(word), [...(kinds.get(kindOf(word)) ?? []), word]);
  return kinds;
}

/** Corrections may leave signs that nobody sees between Thai words. */
export const wordsOf = (text: string) =>
  text
    .normalize('NFC')
    .replace(/[\u200b\u2060]/g, '')
    .split(/\s+/)
    .filter(Boolean);

const inOrder = (word: string) => [...word].sort().join('');
const lettersOf = (word: string) => word.normalize('NFD').replace(SIGNS, '');

/** Each as often as it is more often here than there. */
function without(words: string[], others: string[]): string[] {
  const left = new Map<string, number>();
  for (const word of others) left.set(word, (left.get(word) ?? 0) + 1);
  return words.filter(word => {
    const count = left.get(word) ?? 0;
    left.set(word, count - 1);
    return count <= 0;
  });
}
