// Finds tables without lines: rows of short texts with the same empty channels running down between them.
import type { Alignment } from '../../../../shared/text/paragraphs';
import type { Box, WordCell, WordParagraph, WordTable } from '../../../../shared/word/pageLayout';
import {
  boxAround,
  byLeft,
  gutters,
  height,
  holdsCentre,
  meet,
  middleX,
  middleY,
  overlap,
  overlapX,
  overlapY,
  sharedArea,
} from '../../../base/boxes';
import { isWhite } from '../../../base/colours';
import { area } from '../../../base/geometry';
import { neighbours, stretches } from '../../../base/groups';
import { best, isNear, largest, mean, median, spread, sum } from '../../../base/numbers';
import type { Rule } from '../../../drawn/drawing';
import { leastBox } from '../../measures/blocks';
import { standLevel } from '../../measures/rows';
import { FIGURES, isFigure, paragraphText, wordsIn } from '../../measures/texts';
import { isRunningText } from '../arrange';
import { freeFills, freeLines, freeRules, isWhole, linesIn, ownWork, take, type OwnWork, type PageWork } from '../pageWork';
import { startAligned } from '../paragraphs/lineMeasures';
import { asEntry } from './fillCells';
import type { TextTable } from './textTables';

/** Paragraphs that stand side by side. The first is among the highest. */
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
/** In text sizes, four lines: entries that are centred on each other in a taller one are blocks of text. */
const TALLEST_ROW = 5;
/** In points: the letters of two rows that are set close may reach so far into each other. */
const LEAST_OVERLAP = 2;
/** In text sizes: below the first lines of a column, with room for a title. */
const FARTHEST_TEXT = 4;
/** In points: how far a rule may lie from the edge of its row. */
const RULE_REACH = 8;

const baselineOf = ({ lines }: WordParagraph) => lines[0]!.baseline;
const isCellLike = (paragraph: WordParagraph) => paragraph.lines.length <= 6 && wordsIn(paragraph) <= 60;
/** With the sign that stands before it. */
const withSign = (paragraph: WordParagraph) => ({ bbox: leastBox(paragraph) });
const paragraphsOf = (rows: Row[]) => rows.flatMap(row => row.paragraphs);

export function withTextTables(before: PageWork, tables: TextTable[]): PageWork {
  const work = ownWork(before);
  takeTextTables(tables, work);
  return work;
}

/** Those that nothing else has taken meanwhile. */
export function takeTextTables(tables: TextTable[], work: OwnWork): void {
  const free = new Set(freeLines(work).map(({ line }) => line));
  for (const { rows, columns } of tables) {
    const cells = rows.flat();
    if (!cells.every(({ paragraph }) => paragraph.lines.every(line => free.has(line)))) continue;
    const spans = new Map(cells.map(({ paragraph, span }) => [paragraph, span]));
    const described = Array.from({ length: columns }, (_, column) =>
      describeColumn(
        rows.map(row => row.filter(cell => cell.column === column).map(({ paragraph }) => paragraph)),
        spans,
      ),
    );
    const whole = rows.map(row => levelRow(row.map(({ paragraph }) => paragraph)));
    work.tables = [...work.tables, tableOf(whole, described, work, spans)];
    take(linesIn(paragraphsOf(whole)), work);
  }
}

export function takeUnruledTables(flow: WordParagraph[], work: OwnWork): void {
  const rows = rowsOf(flow.filter(paragraph => isWhole(paragraph, work)));
  for (let first = 0; first < rows.length; first++) {
    if (!rows[first]!.hasCells) continue;
    const group = growGroup(rows.slice(first), work);
    const columns = columnsOf(group);
    if (!isTable(group, columns) || runOnBelow(group, columns, flow)) continue;
    const whole = withWholeEntries(group);
    work.tables = [...work.tables, tableOf(whole, columnsOf(whole), work)];
    take(linesIn(paragraphsOf(group)), work);
    first += group.length - 1;
  }
}

function rowsOf(paragraphs: WordParagraph[]): Row[] {
  const sharesBaseline = (paragraph: WordParagraph, [first]: WordParagraph[]) =>
    standLevel(baselineOf(paragraph), baselineOf(first!), paragraph.size);
  const fromTop = paragraphs.toSorted((a, b) => baselineOf(a) - baselineOf(b));
  const level = stretches(fromTop, sharesBaseline).map(row => row.sort(byLeft));
  const reachesInto = (row: WordParagraph[], above: WordParagraph[][]) =>
    above.flat().some(earlier => row.some(paragraph => overlapY(leastBox(earlier), leastBox(paragraph)) > LEAST_OVERLAP));
  return stretches(level, reachesInto).flatMap(parts => oneRowOf(parts) ?? parts.map(levelRow));
}

function levelRow(paragraphs: WordParagraph[]): Row {
  const areApart = neighbours(paragraphs).every(([a, b]) => b.bbox[0] >= a.bbox[2] + 1);
  const hasCells = paragraphs.length > 1 && paragraphs.every(isCellLike) && areApart;
  return { paragraphs, bbox: boxAround(paragraphs), baseline: baselineOf(paragraphs[0]!), hasCells };
}

/** Entries of a few lines that are centred on each other, or end level, share no first baseline and are one row. */
function oneRowOf(parts: WordParagraph[][]): Row | undefined {
  const paragraphs = parts.flat();
  const bbox = boxAround(paragraphs);
  const isLow = height(bbox) <= TALLEST_ROW * paragraphs[0]!.size;
  if (parts.length < 2 || !isLow || !paragraphs.every(isCellLike)) return undefined;
  const entries = columnsOf([levelRow(paragraphs)]).map(column => column.bbox);
  const linesUp = (place: (box: Box) => number) => spread(entries.map(place)) <= 0.3 * paragraphs[0]!.size;
  if (entries.length < 2 || !(linesUp(middleY) || linesUp(box => box[3]))) return undefined;
  return { paragraphs, bbox, baseline: baselineOf(paragraphs[0]!), hasCells: true };
}

/** The rows from the first on that keep together. */
function growGroup(rows: Row[], { body, tables }: PageWork): Row[] {
  const group = [rows[0]!];
  // As far as gutters go, the stretches between them stand for all rows so far.
  let inked = inkedStretches(rows[0]!.paragraphs.map(withSign));

  for (let index = 1; index < rows.length; index++) {
    const row = rows[index]!;
    const isLoneCell = row.paragraphs.length === 1 && isCellLike(row.paragraphs[0]!);
    if (!row.hasCells && !(isLoneCell && (rows[index + 1]?.hasCells || startsBeside(row, group)))) break;

    const above = group.at(-1)!.bbox;
    const isBelow = (table: Box, entry: Box) => middleY(table) > entry[3] && overlapX(table, entry) > 0;
    const standsBetween = ({ bbox }: WordTable) =>
      (middleY(bbox) < row.bbox[1] && isBelow(bbox, above)) ||
      (middleY(bbox) < row.bbox[3] && paragraphsOf(group).some(entry => isBelow(bbox, entry.bbox)));
    if (tables.some(standsBetween)) break;

    const pairs = neighbours(group);
    const gap = row.paragraphs[0]!.bbox[1] - above[3];
    const pitch = pairs.length ? largest(pairs.map(([a, b]) => b.baseline - a.baseline)) : Infinity;
    if (gap > Math.max(3 * body, Math.min(pitch, 6 * body))) break;

    const grown = inkedStretches([...inked, ...row.paragraphs.map(withSign)]);
    // The letters of close rows overlap.
    const widestGap = Math.max(0, largest(pairs.map(([a, b]) => b.bbox[1] - a.bbox[3])));
    if (grown.length < 2 || (pairs.length && (gap > 1.8 * widestGap + 2 || grown.length > inked.length))) break;
    group.push(row);
    inked = grown;
  }
  return group;
}

/** Beside one of the later lines of an entry. */
const startsBeside = ({ baseline }: Row, above: Row[]) =>
  paragraphsOf(above).some(({ lines, size }) => baseline < lines.at(-1)!.baseline + size / 2);

/** A row goes on for as long as one of its entries does: what starts beside the later lines belongs to it. */
function withWholeEntries(rows: Row[]): Row[] {
  return stretches(rows, startsBeside).map(parts => ({ ...parts[0]!, paragraphs: paragraphsOf(parts), bbox: boxAround(parts) }));
}

function inkedStretches(things: { bbox: Box }[]): { bbox: Box }[] {
  const [left, , right] = boxAround(things);
  const edges = [left, ...gutters(things, 1).flat(), right];
  return edges.flatMap((edge, index) => (index % 2 ? [] : { bbox: [edge, 0, edges[index + 1]!, 0] as Box }));
}

function columnsOf(rows: Row[]): Column[] {
  const cuts = gutters(paragraphsOf(rows).map(withSign), 1).map(mean);
  const slotOf = ({ bbox }: WordParagraph) => cuts.filter(cut => cut < middleX(bbox)).length;
  if (cuts.length >= MOST_COLUMNS) return [];
  // Letters that lie over one another may leave a line that ends before it starts, and so a slot without entries.
  return [...new Set(paragraphsOf(rows).map(slotOf))]
    .sort((a, b) => a - b)
    .map(slot => describeColumn(rows.map(row => row.paragraphs.filter(paragraph => slotOf(paragraph) === slot))));
}

/** How many columns an entry covers, where it is more than one. */
type Spans = ReadonlyMap<WordParagraph, number>;

function describeColumn(entries: WordParagraph[][], spans?: Spans): Column {
  const all = entries.flat().filter(entry => (spans?.get(entry) ?? 1) === 1);
  const linesUp = (place: (box: Box) => number) => spread(all.map(({ bbox }) => place(bbox))) <= 1.5;
  const [lefts, rights] = [linesUp(box => box[0]), linesUp(box => box[2])];
  const rtl = 2 * all.filter(paragraph => paragraph.rtl).length > all.length;
  const holdsFigures = all.every(paragraph => FIGURES.test(paragraphText(paragraph)));

  function alignment(): Alignment {
    if (endInLine(entries.slice(1).flat())) return 'right';
    if (lefts && !(rights && (rtl || holdsFigures))) return 'left';
    if (rights) return 'right';
    return linesUp(middleX) ? 'centre' : startAligned(rtl);
  }
  return { entries, bbox: boxAround(all.map(withSign)), align: alignment(), isLined: lefts || rights };
}

/** Amounts end at their last digit, wherever their head, their sign or a bracket stands. Years line up on both sides. */
function endInLine(entries: WordParagraph[]): boolean {
  const figures = entries.filter(entry => entry.lines.length === 1 && isFigure(paragraphText(entry)));
  const ends = figures.flatMap(({ lines }) => {
    const { text, xs, x1 } = lines[0]!.runs.findLast(run => /\d/.test(run.text))!;
    return xs?.[text.search(/\D*$/)] ?? x1;
  });
  const haveSigns = figures.some(entry => /^\p{Sc}/u.test(paragraphText(entry)));
  const areEven = !haveSigns && spread(figures.map(({ bbox }) => bbox[0])) <= 1.5;
  return figures.length > 1 && 2 * figures.length > entries.length && !areEven && spread(ends) <= 1.5;
}

function isTable(rows: Row[], columns: Column[]): boolean {
  if (columns.length < 2 || rows.filter(row => row.paragraphs.length > 1).length < 2) return false;
  if (rows.length === 2 && columns.length === 2 && !columns.every(column => column.isLined)) return false;
  const uses = columns.map(({ entries }) => entries.filter(entry => entry.length).length);
  const isFull = uses.every(count => count >= 2) && sum(uses) >= 0.6 * rows.length * columns.length;
  return isFull && median(paragraphsOf(rows).map(wordsIn)) <= 15;
}

/** The first lines of the page's columns, below a date or a title, stand side by side like entries. */
function runOnBelow(rows: Row[], columns: Column[], flow: WordParagraph[]): boolean {
  const [, , , end] = rows.at(-1)!.bbox;
  const goesOn = ({ bbox }: Column, index: number) =>
    flow.some(
      text =>
        isRunningText(text) &&
        text.bbox[1] >= end - 1 &&
        text.bbox[1] - end <= FARTHEST_TEXT * text.size &&
        overlapX(text.bbox, bbox) > 0 &&
        columns.every((other, at) => at === index || !overlapX(text.bbox, other.bbox)),
    );
  return columns.filter(goesOn).length > 1;
}

/** Where a rule along one of them ends, as that over a sum: it would go on up to the edge. */
function edgeBetween(before: Column, after: Column, rulesBefore: (Rule | undefined)[], rulesAfter: (Rule | undefined)[]): number {
  const ends = [...rulesAfter.flatMap(rule => rule?.x0 ?? []), ...rulesBefore.flatMap(rule => rule?.x1 ?? [])];
  const end = ends.find(x => x > before.bbox[2] && x < after.bbox[0]);
  if (end !== undefined) return end;
  if (after.align === 'left') return after.bbox[0];
  return before.align === 'right' ? before.bbox[2] : (before.bbox[2] + after.bbox[0]) / 2;
}

/** For each edge of the rows, the rule that runs there along this column, as under a sum. */
function rulesAlong({ bbox: [left, , right] }: Column, ys: number[], work: PageWork): (Rule | undefined)[] {
  const along = freeRules(work).filter(
    rule => !rule.vertical && !isWhite(rule.color) && overlap(rule.x0, rule.x1, left, right) >= 0.6 * (right - left),
  );
  const nearestEdge = ({ y0 }: Rule) => best(ys, y => -Math.abs(y - y0));
  return ys.map(y => along.find(rule => isNear(rule.y0, y, RULE_REACH) && nearestEdge(rule) === y));
}

function edgeBelow({ bbox: above }: Row, { bbox: below }: Row, work: PageWork): number {
  const partsThem = ({ vertical, x0, x1, y0 }: Rule) =>
    !vertical && y0 >= above[3] && y0 <= below[1] && overlap(x0, x1, below[0], below[2]) > 0;
  return freeRules(work).findLast(partsThem)?.y0 ?? Math.max(above[3], below[1] - 2);
}

function tableOf(rows: Row[], columns: Column[], work: OwnWork, spans?: Spans): WordTable {
  const [top, bottom] = [rows[0]!.bbox[1] - 2, rows.at(-1)!.bbox[3] + 2];
  const last = columns.at(-1)!;
  // The lines to write on reach further than the names under them.
  const isLineOf = ({ vertical, x0, y0 }: Rule) =>
    last.align === 'left' &&
    !vertical &&
    isNear(x0, last.bbox[0], RULE_REACH) &&
    y0 > top - RULE_REACH &&
    y0 < bottom + RULE_REACH;
  const others = freeLines(work).filter(({ line }) => !rows.some(row => holdsCentre(row.bbox, line.bbox)));
  /** Behind the last label of its row. */
  const isLineBehind = ({ vertical, x0, x1, y0 }: Rule) =>
    !vertical &&
    x0 >= last.bbox[2] &&
    rows.some(({ baseline }) => y0 >= baseline && y0 < baseline + RULE_REACH) &&
    !others.some(({ line }) => meet(line.bbox, [last.bbox[2], y0 - work.body, x1, y0]));
  const ends = freeRules(work)
    .filter(rule => isLineOf(rule) || isLineBehind(rule))
    .map(({ x1 }) => x1);
  const [left, right] = [columns[0]!.bbox[0], largest([last.bbox[2] + Math.max(6, 0.6 * work.body), ...ends])];
  const ys = [top, ...neighbours(rows).map(([above, below]) => edgeBelow(above, below, work)), bottom];
  const bbox: Box = [left, top, right, bottom];

  const rules = columns.map(column => rulesAlong(column, ys, work));
  const edges = neighbours(columns).map(([before, after], index) => edgeBetween(before, after, rules[index]!, rules[index + 1]!));
  const xs = [left, ...edges, right];
  take(
    rules.flat().filter(rule => rule !== undefined),
    work,
  );
  const borders = rules.map(own => own.map(rule => rule && { width: rule.width, color: rule.color }));

  const fills = freeFills(work);
  const spanOf = (row: number, col: number) =>
    Math.min(largest([1, ...columns[col]!.entries[row]!.map(entry => spans?.get(entry) ?? 1)]), columns.length - col);
  const isCovered = (row: number, col: number) => columns.slice(0, col).some((_, before) => before + spanOf(row, before) > col);
  function cellAt(row: number, col: number): WordCell {
    const { entries, align } = columns[col]!;
    const colSpan = spanOf(row, col);
    const box: Box = [xs[col]!, ys[row]!, xs[col + colSpan]!, ys[row + 1]!];
    return {
      row,
      col,
      rowSpan: 1,
      colSpan,
      bbox: box,
      borders: { top: borders[col]![row], bottom: borders[col]![row + 1] },
      fill: fills.find(({ rect }) => area(box) > 0 && sharedArea(rect, box) >= 0.6 * area(box))?.color,
      blocks: entries[row]!.map(entry => ({ ...asEntry(entry, align), id: work.nextId() })),
    };
  }
  const cells = rows.flatMap((_, row) => columns.flatMap((_, col) => (isCovered(row, col) ? [] : cellAt(row, col))));
  const all = paragraphsOf(rows);
  const rtl = 2 * all.filter(paragraph => paragraph.rtl).length >= all.length;
  return { type: 'table', id: work.nextId(), bbox, xs, ys, cells, ruled: false, rtl };
}
