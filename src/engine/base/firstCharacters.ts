// Cuts a text that is to be written into a document.

/** Never cuts between the two halves of a character. */
export function firstCharacters(text: string, count: number): string {
  return [...text].slice(0, count).join('');
}
