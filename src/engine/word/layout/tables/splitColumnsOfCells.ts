// Cuts into its rows a paragraph that is in truth a column of a table's entries.
import type { WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { byLeft, middleY } from '../../../base/boxes';
import { neighbours } from '../../../base/groups';
import { isNear, largest, sum } from '../../../base/numbers';
import { areShortEntries, standLevel } from '../../measures/rows';
import { ENDS_IN_HYPHEN, FIGURES, isFigure, lineText, wordCount } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';
import { ownedLines, type OwnedLine } from '../pageWork';
import { cutParagraph, emsToSpare, isPlainText, remake, withOwnLeading } from '../paragraphs/lineMeasures';

const MOST_WORDS = 6;
const MOST_LABEL_WORDS = 8;
const MEAN_WORDS = 5;
/** In text sizes: the least step from row to row. The lines of one entry follow closer. */
const LEAST_ROW_STEP = 1.5;
/** In text sizes, and at least 1.5 points: nearer baselines than cells need, since lines of running text pass each other by chance. */
const SAME_LINE = 0.15;
/** In text sizes. */
const OFF_MIDDLE = 0.2;
const BEGINS_SMALL = /^\s*\p{Ll}/u;
/** As in "2014 – 2019" or "since May 2021". */
const YEAR = /\b(19|20)\d\d\b/;
const MOST_DATE_WORDS = 5;
const ENDS_IN_COLON = /:\s*$/;

export function splitColumnsOfCells(detected: WordParagraph[], nextId: NextId): WordParagraph[] {
  const around = new Surroundings(detected);
  return detected.flatMap(paragraph => {
    if (paragraph.lines.length < 2 || !isPlainText(paragraph) || paragraph.tabs || runsOn(paragraph)) return paragraph;
    if (isColumn(paragraph, around)) return paragraph.lines.map(line => remake(paragraph, [line], nextId()));
    const rows = cutParagraph(paragraph, rowStarts(paragraph, around), nextId);
    return rows.length > 1 ? rows.map(withOwnLeading) : paragraph;
  });
}

/** Running text, none of whose lines ended on purpose. Entries mostly begin with a capital. */
function runsOn({ lines }: WordParagraph): boolean {
  const later = lines.slice(1);
  const beginning = later.filter(line => /^\s*(\p{Lu}|\d+\s)/u.test(lineText(line)));
  return lines.slice(0, -1).every(line => line.softEnd) && 2 * beginning.length < later.length;
}

/** Tells what stands level with a line in other paragraphs than its owner. */
class Surroundings {
  private readonly columns: Set<WordParagraph>;
  private readonly all: OwnedLine[];

  constructor(paragraphs: WordParagraph[]) {
    const labels = paragraphs.filter(paragraph => cellLines(paragraph) && hasShortEntries(paragraph));
    this.columns = new Set(paragraphs.filter(own => cellLines(own) || labels.some(label => areRows(label, own))));
    this.all = ownedLines(paragraphs);
  }

  /** Whether its lines could all be cells. */
  hasCells(paragraph: WordParagraph): boolean {
    return this.columns.has(paragraph);
  }

  beside(own: WordLine, owner: WordParagraph): OwnedLine[] {
    return this.all.filter(({ line, paragraph }) => {
      const areCells = this.hasCells(owner) && this.hasCells(paragraph);
      return (
        paragraph !== owner &&
        (areCells ? isInRowOf(line, own, owner.size) : standsBeside(line, own, Math.max(1.5, SAME_LINE * owner.size)))
      );
    });
  }

  cellsBeside(own: WordLine, owner: WordParagraph): OwnedLine[] {
    return this.beside(own, owner).filter(({ paragraph }) => this.hasCells(paragraph));
  }

  /** From the left. */
  onRight(own: WordLine, owner: WordParagraph): WordLine[] {
    const others = this.beside(own, owner).map(({ line }) => line);
    return others.filter(({ bbox }) => bbox[0] > own.bbox[0]).sort(byLeft);
  }

  /** From the top, one for each row. */
  middlesOfFigures({ bbox, size }: WordParagraph): number[] {
    const isBeside = (line: WordLine) => line.bbox[0] > bbox[2] && middleY(line.bbox) > bbox[1] && middleY(line.bbox) < bbox[3];
    const figures = this.all.filter(({ line }) => isBeside(line) && isFigure(lineText(line)));
    const middles = figures.map(({ line }) => middleY(line.bbox)).sort((a, b) => a - b);
    return middles.filter((middle, at) => !at || middle - middles[at - 1]! > OFF_MIDDLE * size);
  }

  hasFigures(own: WordLine, owner: WordParagraph): boolean {
    return this.onRight(own, owner).some(line => isFigure(lineText(line)));
  }
}

/** Whether each line is the value of one label, however it reads: text that runs on would have filled its lines. */
function areRows(labels: WordParagraph, { lines, ...values }: WordParagraph): boolean {
  if (lines.length < 2 || lines.length !== labels.lines.length || !isPlainText({ lines, ...values })) return false;
  const edge = largest(lines.map(({ bbox }) => bbox[2]));
  const isParted = ([line, next]: [WordLine, WordLine]) => (emsToSpare(edge - line.bbox[2], line, next) ?? 0) > 0;
  const isValue = (line: WordLine, row: number) =>
    line.bbox[0] > labels.bbox[2] && isInRowOf(labels.lines[row]!, line, values.size);
  return lines.every(isValue) && 2 * neighbours(lines).filter(isParted).length >= lines.length - 1;
}

function isColumn(paragraph: WordParagraph, around: Surroundings): boolean {
  if (!around.hasCells(paragraph)) return false;
  const paired = paragraph.lines.filter(line => around.cellsBeside(line, paragraph).length > 0);
  return paired.length >= Math.max(2, 0.8 * paragraph.lines.length);
}

/** Tells of each line but the first whether it begins a row. */
function rowStarts(owner: WordParagraph, around: Surroundings) {
  const centred = startsOfCentredRows(owner, around);
  if (centred) return (line: WordLine) => centred.has(line);
  const isLevel = owner.lines.map(line => around.hasFigures(line, owner) || around.cellsBeside(line, owner).length > 1);
  const areEndsLevel = endLevel(owner, isLevel);
  return (line: WordLine, above: WordLine, index: number): boolean => {
    if (areEndsLevel && !BEGINS_SMALL.test(lineText(line))) return isLevel[index - 1]!;
    return (
      (beginsRow(line, owner, around) && !goesOnFrom(line, above, owner, around)) ||
      beginsEntry(line, above, owner, around) ||
      followsTable(line, above, owner, around)
    );
  };
}

/** Where each figure stands beside the middle of its label, as spreadsheets centre them, that tells which lines belong together. */
function startsOfCentredRows(owner: WordParagraph, around: Surroundings): Set<WordLine> | undefined {
  const { lines, size } = owner;
  const starts = new Set<WordLine>();
  let start = 0;
  for (const middle of around.middlesOfFigures(owner)) {
    const first = lines[start];
    const isLast = ({ bbox }: WordLine) => isNear((first!.bbox[1] + bbox[3]) / 2, middle, OFF_MIDDLE * size);
    const end = first ? lines.findIndex((line, at) => at >= start && isLast(line)) : -1;
    if (end < 0) return undefined;
    starts.add(first!);
    start = end + 1;
  }
  return start === lines.length && starts.size < start ? starts : undefined;
}

/**
 * Whether the other entries of a row are level with the last line of a longer one, as spreadsheets print them. Where one entry
 * ends, the first word below would have fitted on the line above.
 */
function endLevel({ lines }: WordParagraph, isLevel: boolean[]): boolean {
  const edge = largest(lines.map(({ bbox }) => bbox[2]));
  const isParted = (at: number) => (emsToSpare(edge - lines[at]!.bbox[2], lines[at]!, lines[at + 1]!) ?? 0) > 0;
  const leans = isLevel.flatMap((isStart, above) => {
    const below = isLevel.indexOf(true, above + 1);
    return isStart && below >= above + 2 ? Number(isParted(above)) - Number(isParted(below - 1)) : [];
  });
  return sum(leans) > leans.length / 2;
}

const isFigureLabel = (own: WordLine, value?: WordLine) =>
  value !== undefined && isFigure(lineText(value)) && wordCount(lineText(own)) <= MOST_LABEL_WORDS;

/** A label and its figure, or what follows its colon, belong into one row, however the lines around them read. */
function beginsRow(own: WordLine, owner: WordParagraph, around: Surroundings): boolean {
  const others = around.beside(own, owner);
  if (owner.lines.every(line => FIGURES.test(lineText(line)))) return others.length > 0;
  const [value] = around.onRight(own, owner);
  const before = others.filter(({ line }) => line.bbox[0] < own.bbox[0]);
  const followsColon = before.some(({ line }) => ENDS_IN_COLON.test(lineText(line)));
  const followsDate = !BEGINS_SMALL.test(lineText(own)) && before.some(({ paragraph }) => paragraph.lines.every(isDate));
  return isFigureLabel(own, value) || (value !== undefined && ENDS_IN_COLON.test(lineText(own))) || followsColon || followsDate;
}

function isDate(line: WordLine): boolean {
  const text = lineText(line);
  return YEAR.test(text) && wordCount(text) <= MOST_DATE_WORDS;
}

/** Figures may stand level with the middle or the end of their label, whose earlier lines have none. */
function goesOnFrom(own: WordLine, above: WordLine, owner: WordParagraph, around: Surroundings): boolean {
  return BEGINS_SMALL.test(lineText(own)) && around.beside(above, owner).length === 0;
}

/**
 * However long an entry is, it begins level with its row's label, and further down than a line of its own text would. So does
 * the label, whatever stands beside it.
 */
function beginsEntry(own: WordLine, above: WordLine, owner: WordParagraph, around: Surroundings): boolean {
  const isFarBelow = own.baseline - above.baseline >= LEAST_ROW_STEP * owner.size;
  const others = around.hasCells(owner) ? around.beside(own, owner) : around.cellsBeside(own, owner);
  return isFarBelow && others.some(({ line }) => /\p{L}/u.test(lineText(line)));
}

/** What runs on below the figures is no part of the last row's label. */
function followsTable(own: WordLine, above: WordLine, owner: WordParagraph, around: Surroundings): boolean {
  const [value] = around.onRight(above, owner);
  return isFigureLabel(above, value) && own.bbox[2] > value!.bbox[0];
}

const isClear = (line: WordLine, own: WordLine) => line.bbox[0] >= own.bbox[2] + 1 || line.bbox[2] <= own.bbox[0] - 1;
const isInRowOf = (line: WordLine, own: WordLine, size: number) =>
  isClear(line, own) && standLevel(line.baseline, own.baseline, size);
const standsBeside = (line: WordLine, own: WordLine, reach: number) =>
  isClear(line, own) && isNear(line.baseline, own.baseline, reach);

/** Short lines, few of which go on from the one before. */
export function cellLines(paragraph: WordParagraph): boolean {
  if (!isPlainText(paragraph) || paragraph.tabs) return false;
  const texts = paragraph.lines.map(line => lineText(line).trim());
  if (texts.some(text => wordCount(text) > MOST_WORDS) || texts.join(' ').split(/\s+/).length > MEAN_WORDS * texts.length)
    return false;
  // Values such as "fluent" and "very good" often begin small.
  if (hasShortEntries(paragraph)) return true;
  const goingOn = neighbours(texts).filter(([above, text]) => /^\p{Ll}/u.test(text) || ENDS_IN_HYPHEN.test(above));
  return goingOn.length <= 0.3 * (texts.length - 1);
}

const hasShortEntries = ({ lines }: WordParagraph) => areShortEntries(lines);
