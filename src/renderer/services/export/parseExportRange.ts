// The page ranges of the export dialogs: "1-3, 5", "3-", "-2", or nothing for all.
import { ascending, indexesBetween, PageRangeError } from '../../../shared/pages/pageRange';

const PART = /^(\d*)\s*(-?)\s*(\d*)$/;

/** Answers page indices, in the document's order. */
export function parseExportRange(text: string, pageCount: number): number[] {
  if (/^(all)?$/i.test(text.trim())) return indexesBetween(0, pageCount);
  const parts = text
    .split(',')
    .map(part => part.trim())
    .filter(Boolean);
  if (!parts.length) throw new PageRangeError('Choose at least one page.');
  return ascending(new Set(parts.flatMap(part => indicesOf(part, pageCount))));
}

function indicesOf(part: string, pageCount: number): number[] {
  const [, first = '', dash, last = ''] = PART.exec(part) ?? [];
  if (dash ? !first && !last : !first || last) throw new PageRangeError(`"${part}" is not a page or range.`);
  const from = Number(first || 1);
  const to = dash ? Number(last || pageCount) : from;
  if (from < 1 || to > pageCount || from > to) throw new PageRangeError(`Pages ${part} are outside 1-${pageCount}.`);
  return indexesBetween(from - 1, to);
}
