// Checks the numbers and page lists that are typed into a dialog.

/** Null for a text that is no whole number within the bounds. */
export function wholeNumber(text: string, min: number, max = Infinity): number | null {
  const number = Number(text);
  return text.trim() && Number.isInteger(number) && number >= min && number <= max ? number : null;
}

/** Whether the pages are in the file, only the engine can tell. */
export function isPlainRange(text: string): boolean {
  return /^[\d\s,-]*$/.test(text);
}
