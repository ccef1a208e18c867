// The page ranges that people type, such as "1-3, 5, odd, last". The window and the engine read them by the same rules.

export type PageRangeText = string;

/** Its message tells the user what is wrong with the text. */
export class PageRangeError extends Error {
  override readonly name = 'PageRangeError';
}

/**
 * The 0-based indexes of the pages, ascending and without repeats; an empty text means all of them.
 * With `keepOrder` they come as the text has them, and a range may run backwards.
 */
export function parsePageRange(text: PageRangeText, pageCount: number, { keepOrder = false } = {}): number[] {
  if (pageCount <= 0) return [];
  const pieces = (text.trim().toLowerCase() || 'all')
    .replace(/\s*-\s*/g, '-')
    .split(/[\s,;]+/)
    .filter(Boolean);
  const indexes = pieces.flatMap(piece => indexesOfPiece(piece, pageCount, keepOrder));
  return keepOrder ? indexes : ascending(new Set(indexes));
}

export function ascending(indexes: Iterable<number>): number[] {
  return [...indexes].sort((a, b) => a - b);
}

/** From `start` up to, but without, `end`. */
export function indexesBetween(start: number, end: number): number[] {
  return Array.from({ length: end - start }, (_, offset) => start + offset);
}

function indexesOfPiece(piece: string, pageCount: number, mayRunBackwards: boolean): number[] {
  if (piece === 'all') return indexesBetween(0, pageCount);
  if (piece === 'odd') return indexesBetween(0, pageCount).filter(index => index % 2 === 0);
  if (piece === 'even') return indexesBetween(0, pageCount).filter(index => index % 2 === 1);
  if (!piece.includes('-')) return [pageNumber(piece, pageCount) - 1];

  const ends = piece.split('-');
  if (ends.length > 2) throw new PageRangeError(`"${piece}" is not a valid range.`);
  const first = pageNumber(ends[0] || '1', pageCount);
  const last = pageNumber(ends[1] || 'last', pageCount);
  if (first <= last) return indexesBetween(first - 1, last);
  if (mayRunBackwards) return indexesBetween(last - 1, first).reverse();
  throw new PageRangeError(`"${piece}" runs backwards. Write the lower page first.`);
}

function pageNumber(token: string, pageCount: number): number {
  if (token === 'last' || token === 'end') return pageCount;
  if (!/^[0-9]+$/.test(token)) throw new PageRangeError(`"${token}" is not a page number.`);
  const number = Number(token);
  if (number >= 1 && number <= pageCount) return number;
  throw new PageRangeError(`Page ${BigInt(token)} is outside this document (1-${pageCount}).`);
}
