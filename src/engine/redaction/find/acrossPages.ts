// Finds what the turn of a page divides. Which line the text goes on with, past headers, notes and page numbers, nobody can tell for
// sure: so every line near the end of one page is tried with every one near the start of the next.
import type { TextLine } from '../../../shared/operations/core';
import { meet, type LineMatch } from './acrossLines';
import type { PageSearch } from './compileSpec';

/** Of two columns, with a footer or a few lines of notes in letters of the same size. */
const LINES_TRIED = 8;
/** The smaller size as a share of the larger one. */
const SAME_SIZE = 0.95;

/** A line of a page, with its position among those of the page. */
interface PlacedLine {
  line: TextLine;
  at: number;
}

/** The matches on the page before and on the page after, which hold only together. */
export function matchesAcrossTurn(before: TextLine[], after: TextLine[], search: PageSearch): [LineMatch[], LineMatch[]] {
  const found: [LineMatch[], LineMatch[]] = [[], []];
  const starts = outermost(after, 1).map(start => ({ ...start, alone: search([start.line]) }));
  for (const end of outermost(before, -1)) {
    const alone = search([end.line]);
    for (const start of starts.filter(({ line }) => areAlike(end.line, line))) {
      const own = [...alone, ...start.alone.map(match => ({ ...match, line: 1 }))];
      const parts = search([end.line, start.line]).filter(part => !own.some(match => meet(match, part)));
      if (!parts.some(({ line }) => line === 0) || !parts.some(({ line }) => line === 1)) continue;
      for (const part of parts) {
        const match = { ...part, line: part.line ? start.at : end.at };
        const others = found[part.line as 0 | 1];
        if (!others.some(other => meet(other, match))) others.push(match);
      }
    }
  }
  return found;
}

/** The first lines from the top with 1, from the bottom with -1. Those without a letter number the page. */
function outermost(lines: TextLine[], direction: 1 | -1): PlacedLine[] {
  return lines
    .map((line, at) => ({ line, at }))
    .filter(({ line }) => /\p{L}/u.test(line.text))
    .sort((a, b) => direction * (a.line.bbox[1] - b.line.bbox[1]))
    .slice(0, LINES_TRIED);
}

function areAlike({ chars: [one] }: TextLine, { chars: [other] }: TextLine): boolean {
  return Math.min(one!.size, other!.size) >= SAME_SIZE * Math.max(one!.size, other!.size);
}
