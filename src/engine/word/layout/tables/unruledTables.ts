// Finds tables without lines: rows of short texts with the same empty channels running down between them.
import type { Alignment } from '../../../../shared/text/paragraphs';
import type { Box, WordCell, WordParagraph, WordTable } from '../../../../shared/word/pageLayout';
import { area } from '../../../base/geometry';
import { boxAround, byLeft, gutters, middleX, overlap, sharedArea, width } from '../../measures/boxes';
import { neighbours, stretches } from '../../measures/groups';
import { isNear, largest, mean, median, spread, sum } from '../../measures/numbers';
import { FIGURES, paragraphText, wordsIn } from '../../measures/texts';
import { freeFills, freeRules, isWhole, takeLines, type PageWork } from '../pageWork';
import { startAligned } from '../paragraphs/lineMeasures';
import { asEntry } from './fillCells';

/** Paragraphs whose first lines share a baseline, from left to right. */
interface Row {
  paragraphs: WordParagraph[];
  bbox: Box;
  baseline: number;
  hasCells: boolean;
}

interface Column {
  /** For each row, what stands in this column. */
  entries: WordParagraph[][];
  bbox: Box;
  align: Alignment;
  isLined: boolean;
}

const MOST_COLUMNS = 12;

const baselineOf = ({ lines }: WordParagraph) => lines[0]!.baseline;
const isCellLike = (paragraph: WordParagraph) => paragraph.lines.length <= 6 && wordsIn(paragraph) <= 60;
const paragraphsOf = (rows: Row[]) => rows.flatMap(row => row.paragraphs);

/** The tables join those that are taken. */
export function unruledTables(flow: WordParagraph[], work: PageWork): void {
  const rows = rowsOf(flow.filter(paragraph => isWhole(paragraph, work) && !paragraph.side));
  for (let first = 0; first < rows.length; first++) {
    if (!rows[first]!.hasCells) continue;
    const group = growGroup(rows.slice(first), work.body);
    const columns = columnsOf(group);
    if (!isTable(group, columns)) continue;
    work.taken.tables.push(tableOf(group, columns, work));
    takeLines(paragraphsOf(group), work);
    first += group.length - 1;
  }
}

function rowsOf(paragraphs: WordParagraph[]): Row[] {
  const sharesBaseline = (paragraph: WordParagraph, [first]: WordParagraph[]) =>
    isNear(baselineOf(paragraph), baselineOf(first!), Math.max(2.5, 0.2 * paragraph.size));
  const fromTop = paragraphs.toSorted((a, b) => baselineOf(a) - baselineOf(b));
  return stretches(fromTop, sharesBaseline).map(row => {
    row.sort(byLeft);
    const hasCells = row.length > 1 && row.every(isCellLike) && neighbours(row).every(([a, b]) => b.bbox[0] >= a.bbox[2] + 1);
    return { paragraphs: row, bbox: boxAround(row), baseline: baselineOf(row[0]!), hasCells };
  });
}

/** The rows from the first on that keep together. */
function growGroup(rows: Row[], body: number): Row[] {
  const group = [rows[0]!];
  // As far as gutters go, the stretches between them stand for all rows so far.
  let inked = inkedStretches(rows[0]!.paragraphs);

  for (let index = 1; index < rows.length; index++) {
    const row = rows[index]!;
    const isLoneCell = row.paragraphs.length === 1 && isCellLike(row.paragraphs[0]!) && rows[index + 1]?.hasCells;
    if (!row.hasCells && !isLoneCell) break;

    const pairs = neighbours(group);
    const gap = row.paragraphs[0]!.bbox[1] - group.at(-1)!.bbox[3];
    const pitch = pairs.length ? largest(pairs.map(([a, b]) => b.baseline - a.baseline)) : Infinity;
    if (gap > Math.max(3 * body, Math.min(pitch, 6 * body))) break;

    const grown = inkedStretches([...inked, ...row.paragraphs]);
    const widestGap = largest(pairs.map(([a, b]) => b.bbox[1] - a.bbox[3]));
    if (grown.length < 2 || (pairs.length && (gap > 1.8 * widestGap + 2 || grown.length > inked.length))) break;
    group.push(row);
    inked = grown;
  }
  return group;
}

function inkedStretches(things: { bbox: Box }[]): { bbox: Box }[] {
  const [left, , right] = boxAround(things);
  const edges = [left, ...gutters(things, 1).flat(), right];
  return edges.flatMap((edge, index) => (index % 2 ? [] : { bbox: [edge, 0, edges[index + 1]!, 0] as Box }));
}

function columnsOf(rows: Row[]): Column[] {
  const cuts = gutters(paragraphsOf(rows), 1).map(mean);
  const slotOf = ({ bbox }: WordParagraph) => cuts.filter(cut => cut < middleX(bbox)).length;
  if (cuts.length >= MOST_COLUMNS) return [];
  return Array.from({ length: cuts.length + 1 }, (_, slot) =>
    describeColumn(rows.map(row => row.paragraphs.filter(paragraph => slotOf(paragraph) === slot))),
  );
}

function describeColumn(entries: WordParagraph[][]): Column {
  const all = entries.flat();
  const linesUp = (place: (box: Box) => number) => spread(all.map(({ bbox }) => place(bbox))) <= 1.5;
  const [lefts, rights] = [linesUp(box => box[0]), linesUp(box => box[2])];
  const rtl = 2 * all.filter(paragraph => paragraph.rtl).length > all.length;
  const holdsFigures = all.every(paragraph => FIGURES.test(paragraphText(paragraph)));

  function alignment(): Alignment {
    if (lefts && !(rights && (rtl || holdsFigures))) return 'left';
    if (rights) return 'right';
    return linesUp(middleX) ? 'centre' : startAligned(rtl);
  }
  return { entries, bbox: boxAround(all), align: alignment(), isLined: lefts || rights };
}

function isTable(rows: Row[], columns: Column[]): boolean {
  if (columns.length < 2 || rows.filter(row => row.paragraphs.length > 1).length < 2) return false;
  if (rows.length === 2 && columns.length === 2 && !columns.every(column => column.isLined)) return false;
  const uses = columns.map(({ entries }) => entries.filter(entry => entry.length).length);
  const isFull = uses.every(count => count >= 2) && sum(uses) >= 0.6 * rows.length * columns.length;
  return isFull && median(paragraphsOf(rows).map(wordsIn)) <= 15;
}

function edgeBetween(before: Column, after: Column): number {
  if (after.align === 'left') return after.bbox[0];
  return before.align === 'right' ? before.bbox[2] : (before.bbox[2] + after.bbox[0]) / 2;
}

function tableOf(rows: Row[], columns: Column[], work: PageWork): WordTable {
  const [left, right] = [columns[0]!.bbox[0], columns.at(-1)!.bbox[2] + Math.max(6, 0.6 * work.body)];
  const [top, bottom] = [rows[0]!.bbox[1] - 2, rows.at(-1)!.bbox[3] + 2];
  const xs = [left, ...neighbours(columns).map(pair => edgeBetween(...pair)), right];
  const ys = [top, ...neighbours(rows).map(([above, below]) => Math.max(above.bbox[3], below.bbox[1] - 2)), bottom];
  const bbox: Box = [left, top, right, bottom];

  const across = freeRules(work).filter(
    ({ vertical, x0, x1, y0 }) =>
      !vertical && overlap(x0, x1, left, right) >= 0.8 * width(bbox) && y0 >= top - 6 && y0 <= bottom + 6,
  );
  const ruleAt = (y: number) => across.find(rule => isNear(rule.y0, y, Math.max(6, (ys[1]! - top) / 2)));
  const borders = ys.map(ruleAt).map(rule => rule && { width: rule.width, color: rule.color });
  for (const rule of across) if (ruleAt(rule.y0) === rule) work.used.add(rule);

  const fills = freeFills(work);
  function cellAt(row: number, col: number): WordCell {
    const { entries, align } = columns[col]!;
    const box: Box = [xs[col]!, ys[row]!, xs[col + 1]!, ys[row + 1]!];
    return {
      row,
      col,
      rowSpan: 1,
      colSpan: 1,
      bbox: box,
      borders: { top: borders[row], bottom: borders[row + 1] },
      fill: fills.find(({ rect }) => area(box) > 0 && sharedArea(rect, box) >= 0.6 * area(box))?.color,
      blocks: entries[row]!.map(entry => ({ ...asEntry(entry, align), id: work.nextId() })),
    };
  }
  const cells = rows.flatMap((_, row) => columns.map((_, col) => cellAt(row, col)));
  const all = paragraphsOf(rows);
  const rtl = 2 * all.filter(paragraph => paragraph.rtl).length >= all.length;
  return { type: 'table', id: work.nextId(), bbox, xs, ys, cells, ruled: false, rtl };
}
