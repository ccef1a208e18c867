// The lines in which an editor shows its text: as the engine has placed them, with what was typed since. Lengths are points.
import type { PlannedLine } from '../../../../shared/operations/text';
import type { Paragraph } from '../../../../shared/text/paragraphs';
import type { TextRange } from './styledText';

export interface ShownLine {
  /** Where it begins in the editor's text. */
  start: number;
  /** How far it stands from where the paragraph's alignment would put it. */
  shift: number;
  /** How much further than the leading it stands below the line before it. */
  drop: number;
  /** Unknown once its text has changed: until the engine has answered, its letters stay as far apart as they were. */
  width?: number;
  fit?: LineFit;
}

/** How the letters of a line were spread to its width. */
export interface LineFit {
  word?: number;
  letter?: number;
  /** How much wider they are drawn, or narrower. */
  stretch?: number;
}

/** In the place of a stretch came `length` characters. */
export interface TypedEdit extends TextRange {
  length: number;
}

/** What one element of the editor shows. */
export interface Row {
  from: number;
  to: number;
  /** The character between it and the next: a break, or the blank at which the text was broken. None between ideographs. */
  seam: string;
  /** None for an empty row, and for one that was typed since. */
  line?: ShownLine;
}

/** All rows with their seams are the text. */
export function rowsOf(text: string, lines: readonly ShownLine[]): Row[] {
  const rows: Row[] = [];
  let from = 0;
  function endRow(to: number, seam: string): void {
    const line = lines.find(({ start }) => from <= start && (start < to || start === from));
    rows.push({ from, to, seam, line });
    from = to + seam.length;
  }
  for (const { start } of [...lines.slice(1), { start: text.length + 1 }]) {
    for (let at; (at = text.indexOf('\n', from)) >= 0 && at < start;) endRow(at, '\n');
    if (start <= from || start > text.length) continue;
    const seam = /\s/.test(text[start - 1]!) ? text[start - 1]! : '';
    endRow(start - seam.length, seam);
  }
  endRow(text.length, '');
  return rows;
}

/** `shiftOf` tells how far a line of that place and width stands from where its alignment would put it. */
export function placedLines(
  planned: readonly PlannedLine[],
  text: string,
  leading: number,
  shiftOf: (x: number, width: number) => number,
): ShownLine[] {
  const lines = planned.map(({ start, x, width }) => ({ start, shift: shiftOf(x, width), drop: 0, width }));
  const places = rowsOf(text, lines).flatMap(({ line }, place) => (line ? place : []));
  return lines.map((line, index) => {
    if (index === 0) return line;
    const steps = places[index]! - places[index - 1]!;
    return { ...line, drop: planned[index]!.baseline - planned[index - 1]!.baseline - steps * leading };
  });
}

/** Where the lines of a paragraph stand in a text that has the same letters, and maybe other white space. */
export function linesOnPage({ lines }: Paragraph, text: string): PlannedLine[] {
  const places = Array.from(text.matchAll(/\S/g), match => match.index);
  let letters = 0;
  return lines.flatMap(({ text: own, layoutBBox: [left, , right], layoutBaseline, stops }) => {
    const start = places[letters];
    const last = places[(letters += own.replace(/\s/g, '').length) - 1];
    if (start === undefined || last === undefined || last < start) return [];
    const x = left + (stops?.[own.search(/\S/) - 1] ?? 0);
    return { start, end: last + 1, x, width: right - x, baseline: layoutBaseline };
  });
}

/** Without what stood between them, two lines are one. */
export function retypedLines(lines: readonly ShownLine[], { from: at, to: end, length }: TypedEdit): ShownLine[] {
  const touched = lines.findLast(({ start }) => start <= at) ?? lines[0];
  return lines
    .filter(line => line === touched || line.start <= at || line.start > end)
    .map(line => {
      const start = line.start > end ? line.start + length - (end - at) : Math.min(line.start, at);
      return line === touched ? { ...line, start, width: undefined } : { ...line, start };
    });
}

/** After these letters have taken another style. */
export function looseLines(lines: readonly ShownLine[], { from, to }: TextRange): ShownLine[] {
  const isTouched = ({ start }: ShownLine, index: number) => start < to && (lines[index + 1]?.start ?? Infinity) > from;
  return lines.map((line, index) => (isTouched(line, index) ? { ...line, width: undefined } : line));
}
