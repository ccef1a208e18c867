// Joins lines into the blocks that become paragraphs: by size, spacing, indent and look.
import { unspacedEnds } from '../../shared/text/unspacedWords';
import { COLUMN_REACH } from './columns';
import { areCentred, endsInDots, type Line } from './lines';
import { beginsWithNumber, isItemStart, isListStart, startsItem } from './listMarkers';
import { lookChanges } from './looks';
import { DEEPEST_NUMBER } from './itemNumbers';
import { MARK_SIZE } from './rows';
import { drawnLeading } from './runs';
import {
  BEGINS_SENTENCE,
  BEGINS_SMALL,
  ENDS_SENTENCE,
  isDateDivided,
  isMostlyLetters,
  isProse,
  isRunningText,
} from './sentences';
import { firstOf, indexBy } from './sortedLists';
import { CJK, WITHOUT_BLANKS } from '../base/scripts';

/** From top to bottom; never empty. */
export type Block = Line[];
/** Whether something stands between two lines that would otherwise join. */
export type AreDivided = (above: Line, below: Line) => boolean;
/** Looks at all lines of the page first. */
export type FindDividers = (lines: readonly Line[]) => AreDivided;

const MOST_OPEN = 64;

// From one baseline to the next.
/** In text sizes: lines of one text never stand closer. */
const LEAST_STEP = 0.7;
/** In leadings: between lines that stand one and a half apart, and those with an empty line between them. */
const LONGEST_STEP = 1.6;
/** In text sizes, where no leading tells: the same. */
export const LONGEST_FIRST_STEP = 1.6;
/** In text sizes: two lines apart, where letters have a case, and in a font for those that stand high above each other, as Burmese ones do. */
const [LONGEST_CASED_STEP, LONGEST_PROSE_STEP] = [2.9, 4.5];
/** In steps of the running text around: rounded baselines differ by less, and the room between paragraphs is more. */
const SAME_STEP = 1.08;
/** The same where a sentence surely goes on. */
const RUN_ON_STEP = 1.15;
/** In steps within the paragraph: superscripts and other fonts push a line down by less than the room between paragraphs. */
const SPACED_STEP = 1.25;

// All others in text sizes.
/** About half a page: text that is further away may be set otherwise. */
const STEP_REACH = 30;
/** First lines are indented by a letter at least, and in typescripts by half an inch at most. */
export const [LEAST_INDENT, DEEPEST_INDENT] = [0.6, 5];
/** Articles of Japanese statutes begin a letter further out than they go on, with the room around that letter. */
const LONGEST_HANG = 1.4;
/** About how high the number of a footnote stands, and how far before its text. */
const RAISED = 0.35;
/** Four words or so: narrower lines are labels and cells. */
export const NARROWEST_TEXT = 12;

/** So many lines that begin at one place show how far apart their column's lines stand. */
const TELLING_STEPS = 3;
/** In points: beginnings that differ by less are one place. */
const SAME_EDGE = 0.75;
/** In points: browsers set lines on whole pixels, and even steps differ by one of them. */
const ROUNDED = 0.8;
/** The share of lines around that may begin at one place in text that is held elsewhere. */
const MOST_ALIKE = 0.4;

/** The lines must be sorted by baseline. The blocks come in the order in which they began. */
export function blocksOf(lines: readonly Line[], findDividers: FindDividers): Block[] {
  const around = linesAround(lines);
  const takesLine = joining(lines, around, findDividers(lines));
  const stepNear = proseSteps(lines, around);
  const blocks: Block[] = [];
  const boxes = new Map<string, Block>();
  let open: Block[] = [];
  for (const line of lines) {
    const usualStep = stepNear(line);
    if (open.length > MOST_OPEN) open = open.filter(block => isInReach(block.at(-1)!, line, usualStep));
    const continued = line.boxTag ? boxes.get(line.boxTag) : open.findLast(block => takesLine(block, line, usualStep));
    if (continued) {
      continued.push(line);
      continue;
    }
    const block = [line];
    blocks.push(block);
    if (line.boxTag) boxes.set(line.boxTag, block);
    else open.push(block);
  }
  return blocks.flatMap(block =>
    block[0]!.boxTag ? [block] : cutAtHeadings(block).flatMap(piece => cutAtRoom(piece, around.isFull)),
  );
}

/** Answers whether a block goes on with a line below it. */
function joining(lines: readonly Line[], around: LinesAround, areDivided: AreDivided) {
  const { isFull, beginsInColumn, isLineBetween, isTerm } = around;
  const areHeldTogether = textHeldElsewhere(lines);
  const beginsNote = footnotes(lines);
  return (block: Block, line: Line, usualStep: number): boolean => {
    const last = block.at(-1)!;
    const isSecond =
      block.length === 1 &&
      followsFirst(last, line, usualStep, beginsInColumn) &&
      (isFull(last, line) || runsOn(last, line)) &&
      !isTerm(last, line);
    const goesOn =
      isSecond ||
      (continues(block, line, usualStep, areHeldTogether(last, line)) && !beginsNote(line) && !endsBetween(last, line, around));
    return goesOn && !areDivided(last, line) && !isLineBetween(last, line);
  };
}

/** Whether a paragraph ends between two lines at the text's own distance: at a heading, or where a sentence begins further in. */
function endsBetween(above: Line, line: Line, { isFull, isText, isHeading, isFirstLine }: LinesAround): boolean {
  const endsSentence = ENDS_SENTENCE.test(above.text);
  if (!BEGINS_SENTENCE.test(line.text)) return false;
  const lookApart = lookChanges(above.look, line.look) > 0 && (isRunningText(above) || endsSentence || isText(line));
  if (lookApart && (!isFull(above, line) || (endsSentence && isHeading(line)))) return true;
  if (!endsSentence || !isText(line)) return false;
  return isFirstLine(above, line) || (beginsFurtherIn(above, line) && !isFull(above, line));
}

type LinesAround = ReturnType<typeof linesAround>;

/** What a line is, as only the lines around it show. */
function linesAround(lines: readonly Line[]) {
  const startsNear = indexBy(lines, startOf);
  const linesNear = indexBy(lines, line => line.baseline);
  const isFull = (first: Line, next: Line) =>
    endOf(first) + likelyWordWidth(next) > columnEnd(startsNear(startOf(next), 1), next);
  const beginsInColumn = (line: Line) =>
    firstOf(startsNear(startOf(line), 1), other => other !== line && isInColumnReach(other, line)) !== undefined;
  /** Pleading paper numbers its lines in the margin, and not level with the text. What is level with it begins an item or a row. */
  const isLineNumber = (below: Line, line: Line) =>
    endOf(below) <= startOf(line) &&
    !/\p{L}/u.test(below.text) &&
    !firstOf(
      linesNear(below.baseline, 0.3 * line.mainRun.userSize),
      other => startOf(other) >= endOf(below) && /\p{L}/u.test(other.text),
    );
  const lineBelow = (line: Line) => {
    const { userSize } = line.mainRun;
    return firstOf(
      linesNear(line.baseline + 1.5 * userSize, 1.2 * userSize),
      next => standsBelow(next, line) && !isLineNumber(next, line),
    );
  };
  /** The lines of a narrow column have few words, and show only with the next one that they are text. */
  const isText = (line: Line) => {
    if (isRunningText(line)) return true;
    const below = lineBelow(line);
    if (!below || ENDS_SENTENCE.test(line.text) || !isMostlyLetters(line.text)) return false;
    const isWide = line.box[2] - line.box[0] >= NARROWEST_TEXT * line.mainRun.userSize;
    return /^\s*\p{Ll}/u.test(below.text) || (isWide && isFull(line, below));
  };
  /** Whether the text below a line looks otherwise, too, and the line ends before it. */
  const isHeading = (line: Line) => {
    const below = lineBelow(line);
    return !!below && lookChanges(line.look, below.look) > 0 && BEGINS_SENTENCE.test(below.text) && !isFull(line, below);
  };
  /** Whether the text below a line goes back to where it stood before, and the line is indented for that reason. */
  const isFirstLine = (above: Line, line: Line) => {
    const below = lineBelow(line);
    return (
      !!below && beginsFurtherIn(below, line) && [line, below].some(one => Math.abs(startOf(one) - startOf(above)) <= SAME_EDGE)
    );
  };
  /** As in a glossary: what explains the line begins below it, as far in as what explains the term before. */
  const isTerm = (above: Line, line: Line) => {
    const furtherIn = () => startsNear(startOf(above), SAME_EDGE);
    const longest = SAME_STEP * (line.baseline - above.baseline);
    const isBelow = (other: Line) => other.baseline > line.baseline + 1 && other.baseline <= line.baseline + longest;
    if (startOf(above) <= startOf(line) || ENDS_SENTENCE.test(line.text) || !firstOf(furtherIn(), isBelow)) return false;
    return ENDS_SENTENCE.test(above.text) || endOf(above) + likelyWordWidth(line) <= columnEnd(furtherIn(), line);
  };
  /** A line that stands between two others parts them: a name in the middle of a sentence, or the text between two headings. */
  const isLineBetween = (above: Line, below: Line) => {
    const { userSize } = above.mainRun;
    const reach = below.baseline - above.baseline - 2 * LEAST_STEP * userSize;
    const between = reach < 0 ? [] : linesNear((above.baseline + below.baseline) / 2, reach / 2);
    return firstOf(between, line => partsText(line, above, below)) !== undefined;
  };
  return { isFull, beginsInColumn, isText, isHeading, isFirstLine, isLineBetween, isTerm };
}

function partsText(
  { box, text, turned, mainRun }: Line,
  { box: above, mainRun: { userSize } }: Line,
  { box: below }: Line,
): boolean {
  const shared = Math.min(box[2], above[2], below[2]) - Math.max(box[0], above[0], below[0]);
  const isAlike = !turned && text.trim() !== '' && Math.abs(mainRun.userSize - userSize) <= 0.3 * userSize;
  return isAlike && shared >= Math.min(userSize, box[2] - box[0] - 2);
}

/** The mean step between the baselines of at least two lines. */
export function meanStep(lines: readonly Line[]): number {
  return (lines.at(-1)!.baseline - lines[0]!.baseline) / (lines.length - 1);
}

function continues(block: Block, line: Line, usualStep: number, isHeldElsewhere: boolean): boolean {
  const last = block.at(-1)!;
  if (line.role || last.role === 'bullet' || endsInDots(last.text)) return false;
  return canJoin(last, line, usualStep, isHeldElsewhere || centresGoOn(block, line)) && !startsNewBlock(block, line);
}

/** As in a title, however short its last line is. */
function centresGoOn(block: Block, line: Line): boolean {
  const isEven = block.length > 1 && Math.abs(line.baseline - block.at(-1)!.baseline - meanStep(block)) <= ROUNDED;
  return isEven && areCentred(block) && areCentred([...block, line]);
}

/** Tells of two lines of running text whether they are held by their middles, or at the side where reading ends. */
function textHeldElsewhere(lines: readonly Line[]): (above: Line, below: Line) => boolean {
  const middles = ({ box }: Line) => (box[0] + box[2]) / 2;
  const near = [endOf, middles].map(edgeOf => ({ edgeOf, at: indexBy(lines, edgeOf) }));
  return (above, below) => {
    const isNextLine = below.baseline - above.baseline <= LONGEST_FIRST_STEP * above.mainRun.userSize;
    if (!isNextLine || !isRunningText(above) || !isProse(below.text)) return false;
    return near.some(({ edgeOf, at }) => {
      if (Math.abs(edgeOf(above) - edgeOf(below)) > SAME_EDGE) return false;
      const reach = COLUMN_REACH * above.mainRun.userSize;
      const around = [...at(edgeOf(above), SAME_EDGE)].filter(line => Math.abs(line.baseline - above.baseline) <= reach);
      // What begins a sentence in the middle may be another line of a title page. Without small letters, only the room above tells.
      const isFull = () => widthOf(above) + likelyWordWidth(below) > Math.max(...around.map(widthOf));
      const goesOn = /^\s*\p{Ll}/u.test(below.text) || (/^\s*\p{Lo}/u.test(below.text) && around.length > 2 && isFull());
      if (edgeOf === middles && !goesOn) return false;
      // In a block most lines also begin at one place.
      const most = Math.max(
        ...around.map(line => around.filter(other => Math.abs(startOf(other) - startOf(line)) <= SAME_EDGE).length),
      );
      return around.length > 1 && most <= Math.max(1, MOST_ALIKE * around.length);
    });
  };
}

/** Tells whether a line is the first of a footnote: its number stands raised before it. */
function footnotes(lines: readonly Line[]): (line: Line) => boolean {
  const numbers = lines.filter(({ text }) => /^\s*(\d{1,3}|[*\u2020\u2021])\s*$/.test(text));
  const numbersNear = indexBy(numbers, number => number.box[2]);
  return ({ box: [left], baseline, text, mainRun: { userSize } }) =>
    BEGINS_SENTENCE.test(text) &&
    firstOf(numbersNear(left, RAISED * userSize), ({ baseline: own, mainRun }) => {
      const rise = (baseline - own) / userSize;
      return mainRun.userSize <= MARK_SIZE * userSize && rise > 0.5 * RAISED && rise < 2 * RAISED;
    }) !== undefined;
}

/** Along the line, from where its reading begins. */
export const startOf = ({ box, direction }: Line) => (direction === 'rtl' ? -box[2] : box[0]);
const widthOf = ({ box: [left, , right] }: Line) => right - left;
const endOf = ({ box, direction }: Line) => (direction === 'rtl' ? -box[0] : box[2]);

/** A last line of one word may end before the first line of its paragraph begins. */
function standsBelow(below: Line, line: Line): boolean {
  const beginsHere = startOf(below) > startOf(line) - DEEPEST_INDENT * line.mainRun.userSize;
  return below.baseline > line.baseline + 1 && startOf(below) < endOf(line) && (endOf(below) > startOf(line) || beginsHere);
}

/** As the first line of a paragraph does in a book. */
function beginsFurtherIn(text: Line, first: Line): boolean {
  const isIndented = startOf(first) - startOf(text) > LEAST_INDENT * first.mainRun.userSize;
  return isIndented && !isListStart(text.text) && !hangsAtStop(text, first);
}

function isInReach(line: Line, next: Line, usualStep: number): boolean {
  const { baseline, mainRun } = line;
  const longest = LONGEST_STEP * Math.min(drawnLeading(mainRun), 2.5 * mainRun.userSize);
  return next.baseline - baseline <= Math.max(longest, (runsOn(line, next) ? RUN_ON_STEP : SAME_STEP) * usualStep);
}

/** How far apart the lines of the running text around a line stand, be it one and a half or two. Zero where none tells. */
function proseSteps(lines: readonly Line[], { isFull }: LinesAround): (line: Line) => number {
  const linesNear = indexBy(lines, line => line.baseline);
  const steps = lines.flatMap(line => {
    const { baseline, text, mainRun } = line;
    // Where letters have no case, the line above tells that a sentence goes on.
    const isSmall = /^\s*\p{Ll}/u.test(text);
    if (!(isSmall || /^\s*\p{Lo}/u.test(text)) || !isProse(text)) return [];
    const [closest, furthest] = [0.5, isSmall ? LONGEST_CASED_STEP : LONGEST_PROSE_STEP].map(step => step * mainRun.userSize) as [
      number,
      number,
    ];
    const nearest = [...linesNear(baseline - (closest + furthest) / 2, (furthest - closest) / 2)].findLast(above => {
      const indent = startOf(above) - startOf(line);
      const furthestOut = WITHOUT_BLANKS.test(text) ? LONGEST_HANG * mainRun.userSize : 1;
      const isAbove = indent >= -furthestOut && indent <= DEEPEST_INDENT * mainRun.userSize;
      return isAbove && Math.abs(above.mainRun.userSize - mainRun.userSize) <= 0.02 * mainRun.userSize;
    });
    const goesOn = nearest && (isSmall || !ENDS_SENTENCE.test(nearest.text)) && isFull(nearest, line);
    const isWide = nearest && nearest.box[2] - nearest.box[0] >= NARROWEST_TEXT * mainRun.userSize;
    return goesOn && isWide && isRunningText(nearest) ? [{ line, step: baseline - nearest.baseline }] : [];
  });
  const stepsNear = indexBy(steps, ({ line }) => line.baseline);
  const middleOf = (some: typeof steps) => some.map(({ step }) => step).sort((a, b) => a - b)[some.length >> 1]!;
  return line => {
    const { userSize } = line.mainRun;
    const near = [...stepsNear(line.baseline, STEP_REACH * userSize)].filter(
      ({ line: other }) => Math.abs(other.mainRun.userSize - userSize) <= 0.02 * userSize,
    );
    // Court papers set quotations closer than the text around, and further in.
    const column = near.filter(({ line: other }) => Math.abs(startOf(other) - startOf(line)) <= SAME_EDGE);
    // A sentence may end with a single word in its last line.
    const isText = isRunningText(line) || (BEGINS_SMALL.test(line.text) && ENDS_SENTENCE.test(line.text));
    if (column.length >= TELLING_STEPS && isText) {
      const own = middleOf(column);
      const alike = column.filter(({ step }) => Math.abs(step - own) <= 0.03 * own);
      if (alike.length >= 0.75 * column.length) return own;
    }
    // A short letter shows it once.
    return near.length > 1 || (column.length > 0 && isText) ? middleOf(near) : 0;
  };
}

function canJoin(previous: Line, next: Line, usualStep: number, isHeldElsewhere: boolean): boolean {
  const size = previous.mainRun.userSize;
  if (previous.turned !== next.turned) return false;
  if (Math.abs(next.mainRun.userSize - size) > 0.15 * size || previous.direction !== next.direction) return false;
  if (next.baseline - previous.baseline <= 0.3 * size || !isInReach(previous, next, usualStep)) return false;
  const [left, , right] = previous.box;
  const [nextLeft, , nextRight] = next.box;
  const overlap = Math.min(right, nextRight) - Math.max(left, nextLeft);
  if (overlap < 0.25 * Math.min(right - left, nextRight - nextLeft)) return false;
  const indent = startOf(next) - startOf(previous);
  // In a table of contents, "1.1. General . . . 4" is no second line of "1. About".
  if (/(\.\s?){4}/.test(next.text) && isItemStart(next.text.trim().split(/\s/)[0]!)) return false;
  return isHeldElsewhere || hangsAtStop(previous, next) || Math.abs(indent) <= (isListStart(previous.text) ? 2 : 1.2) * size;
}

/** However far an item's text stands from its number, its later lines begin below it. */
export function hangsAtStop({ numberStop }: Line, next: Line): boolean {
  return numberStop !== undefined && Math.abs(next.box[0] - numberStop) <= SAME_EDGE;
}

/** A sentence goes on below a line that a correction has left a little short. */
function runsOn(above: Line, below: Line): boolean {
  return isRunningText(above) && !ENDS_SENTENCE.test(above.text) && BEGINS_SMALL.test(below.text);
}

/** Whether the first of the two is a first line that stands further in or out than the text that it begins. */
function followsFirst(first: Line, next: Line, usualStep: number, beginsInColumn: (line: Line) => boolean): boolean {
  const size = first.mainRun.userSize;
  const indent = startOf(first) - startOf(next);
  const step = next.baseline - first.baseline;
  const isItem = first.role === 'item' || beginsWithNumber(first.text);
  if (first.direction !== next.direction || first.role === 'bullet' || next.role) return false;
  // Else it is the cell beside it.
  const isBeside = endOf(next) <= startOf(first);
  const isFarOut = isItem || indent > DEEPEST_INDENT * size;
  if (isBeside && !(isRunningText(first) && (!isFarOut || ENDS_SENTENCE.test(next.text)))) return false;
  // A sentence goes on in whatever font. Without one, a line that stands further in may begin a paragraph of its own.
  const goesOn = (isRunningText(first) && BEGINS_SMALL.test(next.text)) || isDateDivided(first, next);
  // As far in begin the first lines of typewritten opinions, and the text behind a label. But so does a list of what may follow.
  const mayBeDeeper = isItem || (goesOn && (indent > 0 || /\S\s+\S+\s+\S/.test(next.text)));
  if (Math.abs(indent) <= 1.2 * size || Math.abs(indent) > (mayBeDeeper ? DEEPEST_NUMBER : DEEPEST_INDENT) * size) return false;
  const longest = Math.max(LONGEST_FIRST_STEP * size, (goesOn ? RUN_ON_STEP : SAME_STEP) * usualStep);
  if (step < LEAST_STEP * size || step > longest || Math.abs(next.mainRun.userSize - size) > 0.06 * size) return false;
  if (isListStart(next.text)) return false;
  if (goesOn) return true;
  if (isItem) return itemGoesOn(first, next);
  const isColumn = beginsInColumn(next);
  // Titles have one middle, and below labels stands what they name. But so does a paragraph, or a source in a list of them.
  const areCentred = Math.abs(first.box[0] + first.box[2] - next.box[0] - next.box[2]) <= size;
  // The last line of a Japanese sentence may be as short as a label.
  const goesOnBelow = isRunningText(next) || (WITHOUT_BLANKS.test(next.text) && ENDS_SENTENCE.test(next.text));
  const isAmidText = isColumn && !ENDS_SENTENCE.test(first.text) && isRunningText(first) && goesOnBelow;
  if ((indent < 0 || areCentred) && !isAmidText) return false;
  if (!BEGINS_SENTENCE.test(first.text) || lookChanges(first.look, next.look) > 0) return false;
  if (!isProse(first.text) || !isProse(next.text)) return false;
  // The short lines of an address may be held at their ends: then no other begins where the next one does.
  return first.box[2] - first.box[0] >= NARROWEST_TEXT * size || /\p{L}-\s*$/u.test(first.text) || isColumn;
}

/** Below the first line of an item, which a figure may end. */
function itemGoesOn(first: Line, next: Line): boolean {
  const isText = isMostlyLetters(first.text) || BEGINS_SMALL.test(next.text);
  const isSameText = lookChanges(first.look, next.look) === 0 && isText && isMostlyLetters(next.text);
  // Above a column, a number may stand alone.
  return isSameText && !startsItem(first.text) && !endsInDots(first.text);
}

export function likelyWordWidth({ text, box: [left, , right] }: Line): number {
  const word = /^\s*\S+/.exec(text)?.[0] ?? '';
  const length = CJK.test(word.trim()[0] ?? '') ? 1 : (unspacedEnds(word)[0] ?? word.length);
  return ((right - left) * (length + 1)) / Math.max(1, text.length);
}

/** As the lines show that begin where this one does. */
function columnEnd(lines: Iterable<Line>, line: Line): number {
  let end = endOf(line);
  for (const other of lines) if (isInColumnReach(other, line)) end = Math.max(end, endOf(other));
  return end;
}

const isInColumnReach = (other: Line, { baseline, mainRun }: Line) =>
  Math.abs(other.baseline - baseline) <= COLUMN_REACH * mainRun.userSize;

const isUneven = (step: number, leading: number) => Math.abs(step - leading) > 0.12 * leading;

function startsNewBlock(block: Block, next: Line): boolean {
  const previous = block.at(-1)!;
  const changes = lookChanges(previous.look, next.look);
  if (changes > 1) return true;
  if (block.length === 1) return false;
  const step = next.baseline - previous.baseline;
  return step > LONGEST_STEP * meanStep(block) || (changes === 1 && isUneven(step, meanStep(block)));
}

/** A heading of one line is joined before the step of the text below it is known. */
function cutAtHeadings(block: Block): Block[] {
  const pieces: Block[] = [];
  let rest = block;
  for (let cut = headingCut(rest); cut > 0; cut = headingCut(rest)) {
    pieces.push(rest.slice(0, cut));
    rest = rest.slice(cut);
  }
  return [...pieces, rest];
}

/** Paragraphs are parted by their distance alone, where a sentence has ended or a line did so early. */
function cutAtRoom(block: Block, isFull: (line: Line, next: Line) => boolean): Block[] {
  if (block.length < 3) return [block];
  const stepTo = (index: number) => block[index]!.baseline - block[index - 1]!.baseline;
  const closest = Math.min(...block.slice(1).map((_, index) => stepTo(index + 1)));
  const longest = SPACED_STEP * Math.max(closest, 0.9 * block[0]!.mainRun.userSize);
  const starts = block.flatMap((line, index) => {
    const above = block[index - 1];
    if (!above) return index;
    const isEnd = (ENDS_SENTENCE.test(above.text) && BEGINS_SENTENCE.test(line.text)) || !isFull(above, line);
    const isEntry = /\p{L}{3}/u.test(above.text) && !isRunningText(above);
    const isNextEntry = isEntry && stepTo(index) > LONGEST_STEP * closest && BEGINS_SENTENCE.test(line.text);
    return (stepTo(index) > longest && isEnd) || isNextEntry ? index : [];
  });
  return starts.map((start, part) => block.slice(start, starts[part + 1]));
}

function headingCut(lines: Block): number {
  return lines.findIndex((line, index) => {
    const above = lines[index - 1];
    if (!above || lookChanges(above.look, line.look) !== 1) return false;
    let end = index + 1;
    while (end < lines.length && lookChanges(line.look, lines[end]!.look) === 0) end++;
    return end - index > 1 && isUneven(line.baseline - above.baseline, meanStep(lines.slice(index, end)));
  });
}
