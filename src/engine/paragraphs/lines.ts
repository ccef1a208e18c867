// Cuts a page's rows into lines: at columns, rules, our own text boxes, and after bullets.
import { touches } from '../../shared/text/nastaliq';
import type { LinePiece, TextDirection } from '../../shared/text/paragraphs';
import { transformRect, type Rect } from '../base/geometry';
import { flattenObjects, type PageModel, type TextRun } from '../content/model';
import { seenBox } from '../content/seenBox';
import { COLUMN_GAP, columnIndex, drawingOrder, isRule, rulingIndex, type IsParted } from './columns';
import { layersOf } from './layers';
import { layoutBasis } from './layoutBasis';
import { withLargeSignsInLine } from './largeSigns';
import { columnsOfNumbers, countLinesOfText, partsOf, standOutside } from './lineNumbers';
import {
  clustersAsRead,
  lineDirection,
  piecesOf,
  tellNamesOfBrackets,
  textOfPieces,
  turnedShare,
  type Cluster,
} from './lineText';
import { detachedMarker, isNumberMarker, startsItem } from './listMarkers';
import { lookOfLine, type Look } from './looks';
import { itemNumbers, type IsNumberOf } from './itemNumbers';
import { baselineRowsOf, isMarkText, isPageRun, MARK_SIZE, rowsWithOwnLines, runsByBox, SAME_BASELINE } from './rows';
import type { Row, StoodPlaces, WrittenDirections } from './rows';
import { BEGINS_SENTENCE } from './sentences';
import { withStretchedLinesWhole } from './stretchedLines';
import { turnedLinesOf } from './turnedLines';
import { withoutWordFrames } from './wordFrames';
import { boxAround, dominantOf, leftToRight, ownRise, placeRun, type PlacedRun } from './runs';

/** In layout space. */
export interface Line {
  runs: TextRun[];
  /** Its first run that is no mark. */
  wordRun: TextRun;
  /** The first of those that draw most of its letters. */
  mainRun: TextRun;
  box: Rect;
  baseline: number;
  rises?: Record<string, number>;
  /** It runs at an angle, or from top to bottom with upright letters. */
  turned?: 'tilted' | 'vertical';
  direction: TextDirection;
  /** As its words are read. */
  clusters: readonly Cluster[];
  pieces: LinePiece[];
  text: string;
  look: Look | undefined;
  boxTag?: string;
  /** A bullet by itself, or the first line of a list item. Neither continues a paragraph. */
  role?: 'bullet' | 'item';
  /** Its right edge, or where a footnote's mark begins behind its words: TeX lets that stand out of a centred line. */
  wordsEnd: number;
  /** The x at which the text after an item's number begins. */
  numberStop?: number;
}

/** Sorted by baseline, then by left edge. */
export function linesOfPage(model: PageModel, stood: StoodPlaces, written: WrittenDirections = new Map()): Line[] {
  const { userToLayout } = layoutBasis(model);
  const objects = flattenObjects(model.objects);
  const placed = withSignsOnLine(
    withClimbingLinesLevel(
      objects
        .filter(object => object.kind === 'text')
        .filter(run => run.glyphs.length > 0 && (run.text !== '' || run.actualText !== undefined))
        .map(run => placeRun(run, userToLayout))
        .filter(({ baseline }) => Number.isFinite(baseline)),
    ),
  );
  const turned = turnedLinesOf(model, placed.filter(isPageRun));
  const ofTurned = new Set(turned.flatMap(line => line.runs));
  const level = placed.filter(run => !ofTurned.has(run));
  const runs = withLargeSignsInLine(model, level).sort((a, b) => a.baseline - b.baseline || a.left - b.left);
  const rows = withStretchedLinesWhole(
    rowsWithOwnLines(runs, stood).flatMap(row => layersOf(row, userToLayout)),
    userToLayout,
  );
  tellNamesOfBrackets(rows);

  const ruledBoxes = objects.flatMap(object => {
    if (object.kind !== 'path') return [];
    const box = transformRect(seenBox(model, object), userToLayout);
    return isRule(object, box[2] - box[0]) ? [box] : [];
  });
  const inRows = rows.flat();
  const leastSize = inRows.reduce((least, { size }) => (size < least ? size : least), Infinity);
  const hasRuling = rulingIndex(withoutWordFrames(ruledBoxes, rows), leastSize);
  const isDrawnApart = drawingOrder(rows);
  const startsColumn = columnIndex(rows, stood, isDrawnApart);
  const isBesideLines = (numbers: Row) => standOutside(numbers, inRows) && countLinesOfText(numbers, inRows);
  const parting: Parting = {
    lineNumbers: new Set(columnsOfNumbers(inRows).filter(isBesideLines).flat().flatMap(partsOf)),
    isParted: (before, after) => hasRuling(before, after) || startsColumn(before, after),
    isDrawnApart,
    isNumberOf: itemNumbers(rows, (before, after) => hasRuling(before, after) || isDrawnApart(before, after)),
  };

  const around = directionIn(placed);
  const pageLines = rows.flatMap(row => linesOfRow(model, leftToRight(row), parting, around));
  const boxLines = [...runsByBox(runs)].flatMap(([boxTag, box]) => {
    const told = written.get(boxTag);
    const direction = told && lineDirection(box, () => around(box), told);
    return baselineRowsOf(box).map(row => ({ ...lineOf(model, leftToRight(row), around, undefined, direction), boxTag }));
  });
  const turnedLines = turned.map(({ runs, isVertical }): Line => {
    const turned = isVertical ? 'vertical' : 'tilted';
    return { ...lineOf(model, runs, around), baseline: runs[0]!.baseline, rises: undefined, turned };
  });
  return [...pageLines, ...boxLines, ...turnedLines].sort((a, b) => a.baseline - b.baseline || a.box[0] - b.box[0]);
}

/** Of letters that climb, those are a line that are drawn one after the other and touch. It stands on the lowest. */
function withClimbingLinesLevel(placed: Row): Row {
  if (!placed.some(({ run }) => run.climbs)) return placed;
  const lines: Row[] = [];
  let last: PlacedRun | undefined;
  for (const one of placed.filter(({ run }) => run.glyphs.some(({ advance }) => advance !== 0))) {
    if (last && touches(asLetter(last), asLetter(one))) lines.at(-1)!.push(one);
    else lines.push([one]);
    last = one;
  }
  const levels = new Map<PlacedRun, number>();
  for (const line of lines.filter(parts => parts.some(({ run }) => run.climbs))) {
    const level = Math.max(...line.map(({ baseline }) => baseline));
    for (const one of line) levels.set(one, level);
  }
  return placed.map(one => ({ ...one, baseline: levels.get(one) ?? one.baseline }));
}

const asLetter = ({ left, right, baseline, size, text }: PlacedRun) => ({ start: left, end: right, baseline, size, text });

/** Browsers draw each vowel sign of Hebrew and Arabic at its own height, and say how it reads together with its letter. */
function withSignsOnLine(placed: Row): Row {
  const letters = new Map<string, PlacedRun>();
  for (const letter of placed) {
    const { actualTextSpan: span, glyphs } = letter.run;
    if (span && !letters.has(span) && glyphs.some(({ advance }) => advance !== 0)) letters.set(span, letter);
  }
  return placed.map(sign => {
    const letter = letters.get(sign.run.actualTextSpan ?? '');
    return letter && sign.run.glyphs.every(({ advance }) => advance === 0) ? { ...sign, baseline: letter.baseline } : sign;
  });
}

/** Of what stands above and below them. */
type DirectionAround = (runs: Row) => TextDirection;

const directionIn =
  (placed: Row): DirectionAround =>
  runs => {
    const [left, , right] = boxAround(runs);
    return turnedShare(placed.filter(run => run.left < right && run.right > left)) > 1 ? 'rtl' : 'ltr';
  };

/** What the page tells of the runs of its rows. */
interface Parting {
  /** They stand beside the lines, and count these. */
  lineNumbers: ReadonlySet<PlacedRun>;
  isParted: IsParted;
  isDrawnApart: IsParted;
  isNumberOf: IsNumberOf;
}

function linesOfRow(model: PageModel, row: Row, parting: Parting, around: DirectionAround): Line[] {
  const pageRuns = row.filter(isPageRun).flatMap(partsOf);
  const rtl = pageRuns.length > 1 && lineDirection(pageRuns, () => around(pageRuns)) === 'rtl';
  const first = detachedMarker(rtl ? pageRuns.toReversed() : pageRuns, rtl);
  const bullet = first?.isBullet ? first.runs : [];
  // A number stands in the line that it begins, a bullet before it.
  const beginning = first?.isBullet ? first.body : first?.runs[0];
  return groupsOf(row, bullet, parting).map((drawn): Line => {
    const group = drawn.flatMap(partsOf);
    // Further columns have items too.
    const marker = rtl ? undefined : detachedMarker(group, false);
    const number = marker?.isBullet ? undefined : marker;
    const line = lineOf(model, group, around, number?.runs.at(-1)!.run);
    const isItem = number !== undefined || group.includes(beginning!) || startsItem(line.text);
    return {
      ...line,
      box: withoutStrayBlanks(line, drawn, parting.isDrawnApart),
      role: group.some(run => bullet.includes(run)) ? 'bullet' : isItem ? 'item' : undefined,
      numberStop: number?.body.left,
    };
  });
}

/** As a line does that leads to a page number, or leaves room to write on. */
export const endsInDots = (text: string) => /(\.\s?){5}\s*[\divxlc]*\s*$/i.test(text);

/** In later columns, too, the gap behind an item's number is a tab, though the other lines of the column begin behind it. */
const isNumber = (group: Row) => isNumberMarker(textOf(group).trim());
const textOf = (group: Row) => group.map(({ text }) => text).join('');

function groupsOf(row: Row, bullet: readonly PlacedRun[], { lineNumbers, isParted, isNumberOf }: Parting): Row[] {
  const groups: Row[] = [];
  let reach = -Infinity;
  const isBehindLineNumber = (run: PlacedRun) =>
    run.text.trim() !== '' && !lineNumbers.has(run) && lineNumbers.has(groups.at(-1)!.findLast(before => before.text.trim())!);
  /** The right edge of the own boxes that stand after the open group. */
  let barrier: number | undefined;
  for (const [index, run] of row.entries()) {
    if (!isPageRun(run)) {
      if (groups.length > 0 && run.left >= reach - 0.5) barrier = Math.max(barrier ?? -Infinity, run.right);
      continue;
    }
    const last = groups.at(-1)?.at(-1);
    const gap = run.left - reach;
    const isWide = !!last && gap > COLUMN_GAP * Math.min(run.size, last.size);
    const isApart = isWide || (!!last && gap > 0 && !isNumber(groups.at(-1)!) && isParted(last, run));
    const beginsLine =
      !last ||
      isBehindLineNumber(run) ||
      (isApart && !isNumberOf(groups.at(-1)!, row.slice(index))) ||
      (barrier !== undefined && run.left >= barrier - 0.5) ||
      bullet.includes(run) !== bullet.includes(last);
    if (beginsLine) groups.push([run]);
    else groups.at(-1)!.push(run);
    reach = beginsLine ? run.right : Math.max(reach, run.right);
    barrier = undefined;
  }
  return groups;
}

/**
 * Pleading paper has a frame with empty lines, whose blanks may stand in the text's rows. Where they reach far before the text, only
 * a line that begins something tells that it doesn't begin with them.
 */
function withoutStrayBlanks({ box, text, mainRun }: Line, group: Row, isDrawnApart: IsParted): Rect {
  const first = group.findIndex(run => run.text.trim());
  if (first < 1 || !isDrawnApart(group[first - 1]!, group[first]!)) return box;
  const [left, top, right, bottom] = boxAround(group.slice(first));
  const isFar = left - box[0] > mainRun.userSize;
  return isFar && !BEGINS_SENTENCE.test(text) && !startsItem(text) ? box : [left, top, right, bottom];
}

function lineOf(
  model: PageModel,
  group: Row,
  around: DirectionAround,
  spaceAfter?: TextRun,
  direction = lineDirection(group, () => around(group)),
): Line {
  const main = dominantOf(group);
  const isMark = ({ run, size, baseline, text }: PlacedRun) =>
    ownRise(run) !== 0 ||
    (size <= MARK_SIZE * main.size && Math.abs(baseline - main.baseline) > SAME_BASELINE * size && isMarkText(text.trim()));
  const marks = group.every(isMark) ? [] : group.filter(isMark);
  const words = group.filter(run => !marks.includes(run));
  const box = boxAround(group);
  const { baseline } = main;
  const runs = group.map(({ run }) => run);
  const clusters = clustersAsRead(runs, direction, spaceAfter);
  const pieces = piecesOf(clusters);
  return {
    runs,
    wordRun: words[0]!.run,
    mainRun: main.run,
    box,
    wordsEnd: marks.includes(group.at(-1)!) ? group.at(-1)!.left : box[2],
    baseline,
    ...(marks.length > 0 && {
      rises: Object.fromEntries(marks.map(mark => [mark.run.id, baseline - mark.baseline + ownRise(mark.run)])),
    }),
    direction,
    clusters,
    pieces,
    text: textOfPieces(pieces),
    look: lookOfLine(model, runs),
  };
}

/** Whether they have one middle, and no other edge in common. */
export function areCentred(lines: readonly Line[]): boolean {
  const spread = (placeOf: (line: Line) => number) => {
    const places = lines.map(placeOf);
    return Math.max(...places) - Math.min(...places);
  };
  const ends = [({ box }: Line) => box[2], ({ wordsEnd }: Line) => wordsEnd];
  return (
    spread(({ box }) => box[0]) > 1 &&
    ends.some(endOf => spread(endOf) > 1 && spread(line => (line.box[0] + endOf(line)) / 2) <= 1)
  );
}
