// Reads the "Pages" field of the print form.

/** The 0-based indexes of a text like "3-5, 1", in the order written; a page named again keeps its first place. */
export function parsePrintRange(text: string, pageCount: number): number[] {
  const indexes = new Set<number>();
  for (const part of text.split(',')) {
    const numbers = /^(\d+)(?:-(\d+))?$/.exec(part.trim());
    if (!numbers) throw new Error('Enter a valid page range.');
    const first = Number(numbers[1]);
    const last = Number(numbers[2] ?? first);
    if (first < 1 || last > pageCount || last < first) throw new Error('Page range is outside this document.');
    for (let number = first; number <= last; number++) indexes.add(number - 1);
  }
  return [...indexes];
}
