// Parts lines that were read across the cells of a table, or across the gutter between two columns.
import type { WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { overlapX } from '../../../base/boxes';
import { groupBy, neighbours, stretches } from '../../../base/groups';
import { isNear, smallest } from '../../../base/numbers';
import type { Rule } from '../../../drawn/drawing';
import { segments, type Segment } from '../../../drawn/grid';
import { COLUMN_GAP, COLUMN_REACH, WIDEST_STRETCHED } from '../../../paragraphs/columns';
import { NARROWEST_GUTTER } from '../../measures/rows';
import { isFigure } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';
import { byBaseline, isPlainText, lineSize, remake, withOwnLeading } from './lineMeasures';
import { piecesOf, wordsOf } from './runCuts';

/** The room between two words. */
interface Gap {
  from: number;
  to: number;
  /** In text sizes: where a wider gap parts two cells. */
  widest: number;
  /** The word behind it. */
  after: string;
}

// In text sizes.
/** Four or five lines up and down: a gutter goes through all of them. */
const NEARBY = 6;
/** A rule that parts cells is higher than one line; the stroke of a letter or a bracket isn't. */
const SHORTEST_WALL = 1.9;
/** Two of them never follow each other in a sentence, however close they stand. */
const AMOUNT = /^[-(+]?\d[\d.,\u2019]*[.,]\d{2,3}[)%]?$/;

export function partColumns(paragraphs: WordParagraph[], rules: Rule[], nextId: NextId): WordParagraph[] {
  const upright = segments(rules, true);
  const allLines = paragraphs.flatMap(({ lines }) => lines);
  const wallsOf = (line: WordLine) => {
    const gaps = gapsOf(line);
    const shownByLines = (gap: Gap) => gutterIn(gap, line, allLines) ?? channelIn(gap, line, allLines);
    const stretched = isStretched(line, gaps);
    return gaps.flatMap(gap => ruleIn(gap, line, upright) ?? (stretched ? undefined : shownByLines(gap)) ?? []);
  };
  return paragraphs.flatMap(paragraph =>
    paragraph.rtl || !isPlainText(paragraph)
      ? paragraph
      : byColumn(paragraph, wallsOf, nextId).flatMap(column => byCell(column, nextId)),
  );
}

/** A full line was stretched: its wide gaps are spaces, unless a figure stands behind them. */
const isStretched = (line: WordLine, gaps: Gap[]) =>
  line.softEnd && !gaps.some(({ from, to, after }) => to - from > WIDEST_STRETCHED * lineSize(line) && isFigure(after));

function byColumn(paragraph: WordParagraph, wallsOf: (line: WordLine) => number[], nextId: NextId): WordParagraph[] {
  const walls = paragraph.lines.map(wallsOf);
  const allWalls = walls.flat();
  if (!allWalls.length) return [paragraph];
  const pieces = paragraph.lines.flatMap((line, row) => piecesOf(line, walls[row]!).map(piece => ({ piece, row })));
  return groupBy(pieces, ({ piece }) => wallsBefore(piece.bbox[0], allWalls))
    .flatMap(column => stretches(column, ({ row }, above) => row === above.at(-1)!.row + 1))
    .map(stretch =>
      part(
        paragraph,
        stretch.map(({ piece }) => piece),
        nextId,
      ),
    );
}

/** A line with cells begins a paragraph for each. The lines below go on in the one under which they stand, if it is only one. */
function byCell(paragraph: WordParagraph, nextId: NextId): WordParagraph[] {
  const cellStarts = (line: WordLine) => {
    const gaps = gapsOf(line);
    if (isStretched(line, gaps)) return [];
    return gaps.flatMap(({ from, to, widest }) => (to - from >= widest * lineSize(line) ? to : []));
  };
  const rows = paragraph.lines.map(line => piecesOf(line, cellStarts(line)));
  if (rows.every(row => row.length === 1)) return [paragraph];

  return stretches(rows, row => row.length === 1).flatMap(([first = [], ...later]) => {
    const cells = first.map(piece => [piece]);
    const below = later.flat();
    const above = first.filter(({ bbox }) => below.some(line => overlapX(bbox, line.bbox) > 0));
    const startsUnder = (piece: WordLine) => isNear(piece.bbox[0], below[0]?.bbox[0] ?? NaN, 2);
    const goesOn = first.length === 1 || (above.length === 1 && startsUnder(above[0]!));
    if (goesOn) cells[first.indexOf(above[0] ?? first[0]!)]!.push(...below);
    else if (below.length) cells.push(below);
    return cells.map(lines => part(paragraph, lines, nextId));
  });
}

function part(paragraph: WordParagraph, lines: WordLine[], nextId: NextId): WordParagraph {
  return { ...withOwnLeading(remake(paragraph, lines, nextId())), align: 'left' };
}

const wallsBefore = (x: number, walls: number[]) => walls.filter(wall => wall <= x + 0.5).length;

function gapsOf({ runs, rtl }: WordLine): Gap[] {
  return rtl
    ? []
    : neighbours(runs.flatMap(wordsOf)).map(([before, after]) => ({
        from: before.x1,
        to: after.x0,
        widest: widestGap(before.text, after.text),
        after: after.text,
      }));
}

function widestGap(before: string, after: string): number {
  if (AMOUNT.test(before.trim()) && AMOUNT.test(after.trim())) return 0;
  return isFigure(before) && isFigure(after) ? NARROWEST_GUTTER : COLUMN_GAP;
}

/** A rule that runs past one line only is the side of a boxed word. */
function ruleIn({ from, to }: Gap, line: WordLine, upright: Segment[]): number | undefined {
  const { bbox, baseline } = line;
  if (to - from < 1) return undefined;
  const passes = ({ start, end }: Segment) =>
    start <= bbox[1] + 2 && end >= baseline && end - start >= SHORTEST_WALL * lineSize(line);
  return upright.find(rule => rule.position >= from - 0.5 && rule.position <= to + 0.5 && passes(rule))?.position;
}

/** A gap in which more lines nearby begin than run across it. */
function gutterIn({ from, to }: Gap, line: WordLine, allLines: WordLine[]): number | undefined {
  const size = lineSize(line);
  if (to - from < NARROWEST_GUTTER * size) return undefined;
  const nearby = allLines.filter(({ baseline }) => isNear(baseline, line.baseline, NEARBY * size)).map(({ bbox }) => bbox);
  const starts = nearby.map(([left]) => left).filter(left => left > from + size / 2 && left <= to + 1);
  const crossing = nearby.filter(([left, , right]) => left < from && right > to);
  return starts.length >= Math.max(2, crossing.length) ? smallest([to, ...starts]) : undefined;
}

/** A wide gap that most rows nearby leave free as well, between entries on both its sides: headings are wider than their figures. */
function channelIn({ from, to }: Gap, line: WordLine, allLines: WordLine[]): number | undefined {
  const size = lineSize(line);
  if (to - from < WIDEST_STRETCHED * size) return undefined;
  const nearby = allLines.filter(
    ({ baseline }) => !isNear(baseline, line.baseline, 1) && isNear(baseline, line.baseline, COLUMN_REACH * size),
  );
  const rows = stretches(nearby.toSorted(byBaseline), ({ baseline }, [first]) => isNear(baseline, first!.baseline, 1));
  const isCrossed = (row: WordLine[]) => row.some(({ bbox }) => bbox[0] < to - 1 && bbox[2] > from + 1);
  const isFree = (row: WordLine[]) =>
    !isCrossed(row) && row.some(({ bbox }) => bbox[2] <= from + 1) && row.some(({ bbox }) => bbox[0] >= to - 1);
  const free = rows.filter(isFree).length;
  return free >= 2 && free > rows.filter(isCrossed).length ? to : undefined;
}
