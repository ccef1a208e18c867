// Tables whose rows are parted by level lines only, as browsers print them: their text tells the columns.
import type { RuledTable } from '../../../shared/operations/core';
import { overlap, spanAround, type RowPlace, type Span } from '../../../shared/text/tableCells';

type Lines = readonly (RowPlace | undefined)[];
type Bbox = RuledTable['cells'][number]['bbox'];
type Stretch = Span & { size: number };

interface Row {
  bbox: Bbox;
  /** From the left to the right. */
  parts: Stretch[];
}

// In the letters' size.
const MIDDLE = 0.3;
/** Between words there is less room. */
const GAP = 0.65;
const NEXT_LINE = 1.8;
/** An entry may begin with its name in letters so much larger. Others are a heading's. */
const LARGER_NAME = 1.4;

/** Nothing is drawn between its columns. */
export const isOfRows = ({ cells }: RuledTable): boolean =>
  cells.length > 1 && cells.every(({ col, colSpan }) => !col && colSpan === 1);

/** Each with a cell for each column. Headings and other text may part the rows into several tables. */
export function tablesOfRows({ cells }: RuledTable, lines: Lines): RuledTable[] {
  const tables: Row[][] = [[]];
  for (const { bbox } of cells) {
    const inside = linesIn(bbox, lines);
    const [upper, lower] = [together(inside), together(inside.toReversed())];
    // Between two blocks of rows there may be room instead of a line.
    if (upper.length && lower.length && inside.every(line => upper.includes(line) !== lower.includes(line))) {
      tables.at(-1)!.push(...[upper, lower].map(own => ({ bbox: around(own, bbox), parts: partsOf(own) })));
      continue;
    }
    const [begins, ends] = [isHeading(inside, lower), isHeading(inside, upper)];
    const row =
      begins || ends ? { bbox: around(begins ? lower : upper, bbox), parts: partsOf(begins ? lower : upper) } : undefined;
    const { parts } = row ?? { parts: partsOf(inside) };
    if (begins || parts.length < 2) tables.push([]);
    if (parts.length > 1) tables.at(-1)!.push(row ?? { bbox, parts });
    if (ends) tables.push([]);
  }
  return tables.filter(({ length }) => length > 1).map(rows => withColumns(rows, lines));
}

function withColumns(rows: Row[], lines: Lines): RuledTable {
  // Heads may stand close, and the name of a sum in several.
  const body = rows.slice(1).map(({ parts }) => parts);
  const most = Math.max(...body.map(({ length }) => length));
  const columns = stretchesOf(body.flatMap(parts => (2 * parts.length > most ? parts : [])));
  // The outer rows may have a line on one side only.
  const boxes = rows.map(({ bbox }) => bbox);
  const tallest = Math.max(...boxes.map(([, top, , bottom]) => bottom - top));
  const [[start, top, end], foot] = [boxes[0]!, boxes.at(-1)![3]];
  const above: Bbox = [start, top - tallest, end, top];
  const below: Bbox = [start, foot, end, foot + tallest];
  const all = [
    around(together(linesIn(above, lines).toReversed()), above),
    ...boxes,
    around(together(linesIn(below, lines)), below),
  ];
  const edges = [start, ...columns.slice(1).map((column, at) => (column.start + columns[at]!.end) / 2), end];
  const cellsOf = ([, top, , bottom]: Bbox, row: number) =>
    columns.map((_, col) => ({ row, col, rowSpan: 1, colSpan: 1, bbox: [edges[col]!, top, edges[col + 1]!, bottom] as Bbox }));
  return { cells: all.flatMap(cellsOf) };
}

/** From the top. */
function linesIn([start, top, end, bottom]: Bbox, lines: Lines): RowPlace[] {
  const isInside = (line: RowPlace | undefined): line is RowPlace => {
    const y = line ? line.baseline - MIDDLE * line.size : NaN;
    return !!line?.words.length && line.direction[0] > 0.999 && y > top && y < bottom && overlap(line, { start, end });
  };
  return lines.filter(isInside).sort((a, b) => a.baseline - b.baseline);
}

/** Up to where there is more room than between the lines of a cell. None where nothing stands side by side. */
function together(lines: RowPlace[]): RowPlace[] {
  const roomOf = (a: RowPlace, b: RowPlace) =>
    NEXT_LINE * Math.min(Math.max(a.size, b.size), LARGER_NAME * Math.min(a.size, b.size));
  const isApart = (a: RowPlace, b: RowPlace) => Math.abs(a.baseline - b.baseline) > roomOf(a, b);
  const end = lines.findIndex((line, at) => at > 0 && isApart(lines[at - 1]!, line));
  const own = end < 0 ? lines : lines.slice(0, end);
  return partsOf(own).length > 1 ? own : [];
}

/** What stands there besides a row. */
function isHeading(lines: RowPlace[], row: RowPlace[]): boolean {
  const others = partsOf(lines.filter(line => !row.includes(line)));
  const [first] = partsOf(row);
  return first !== undefined && others.length === 1 && Math.abs(others[0]!.start - first.start) < first.size;
}

const around = (lines: RowPlace[], [start, , end]: Bbox): Bbox => [
  start,
  Math.min(...lines.map(({ baseline, size }) => baseline - size)),
  end,
  Math.max(...lines.map(({ baseline }) => baseline)),
];

/** Two cells may be read as one line. */
const partsOf = (lines: RowPlace[]) =>
  stretchesOf(lines.flatMap(({ words, size }) => words.map(({ start, end }) => ({ start, end, size }))));

function stretchesOf(spans: Stretch[]): Stretch[] {
  const stretches: Stretch[] = [];
  for (const { start, end, size } of spans.toSorted((a, b) => a.start - b.start)) {
    const last = stretches.at(-1);
    if (last && start - last.end < GAP * size) Object.assign(last, spanAround([last, { start, end }]));
    else stretches.push({ start, end, size });
  }
  return stretches;
}
