// Tells which lines of a paragraph ended only because they were full. There, words may flow on into the next line.
import { IDEOGRAPH } from '../../shared/text/softEnds';
import type { PageModel } from '../content/model';
import { areEntries, isAddress, isContact } from './addresses';
import { LEAST_INDENT } from './blocks';
import { clustersAsRead } from './lineText';
import { isClauseNumber, isItemStart, isListStart, startsItem } from './listMarkers';
import { fontStyle, type PageLine, type PageParagraph } from './runs';
import { BEGINS_SENTENCE, ENDS_SENTENCE, isRunningText } from './sentences';
import { CJK } from '../base/scripts';
import { growthFrame } from './growthRoom';

/** How far the lines of a paragraph may reach. */
export interface LineRoom {
  /** From where each line begins. For lines that are centred or end at the right, it is the longest that counts. */
  widthOf(line: PageLine): number;
  /** Nearly all of its lines end at one place: they were stretched to do so. */
  isBlock: boolean;
  /** So was its last line, since the text goes on elsewhere, as in the next column. */
  runsOn: boolean;
}

/** In points: lines that end so close to each other end at one place. Word processors are off by as much. */
const SAME_END = 1;
const FLUSH_SHARE = 0.75;
/** Of the longest line, or of the free room. */
const ALIKE_SHARE = 0.85;
/** Of so many, a single one that ends elsewhere is more than the others make up for. */
const FEW_LINES = 3;
/** In text sizes: how far careful typesetters let hyphens and stops hang out. */
const FURTHEST_OUT = 0.2;
const HANGS_OUT = /[-\u2010.,:;'"\u2019\u201d]\s*$/;
/** In text sizes: a word that would have fitted behind the narrowest space was put on the next line on purpose. */
const NARROWEST_SPACE = 0.2;
/** In letters, and the share of its width that must be free beside a list of short lines. */
const SHORT_LINE = 25;
const FREE_SHARE = 0.5;
/** The share of a paragraph's lines that may end early without a meaning. */
const MOST_ENDED_EARLY = 0.2;
/** More of them are the lines of a program or a poem, of which the longest only looks full. */
const SHARE_IN_LISTING = 0.5;
/** How full a line is at least that ended early amid its sentence, and how many words it has. */
const LEAST_FILLED = 0.6;
const WORDS_OF_PROSE = 4;
const WORDS_OF_LONG_LINE = 10;
const PROSE = /^[\p{L}\p{M}\p{N}\s.,;:!?()/_'"°%§&\u2018-\u201f\u2013\u2014-]+$/u;
/** "Melissa K. Dix", "s/ Melissa K. Dix", "Deborah S. Hunt, Clerk". */
const NAME = /^(\/?s\/ ?)?\p{Lu}[\p{L}'\u2019-]+ (\p{Lu}\. ?)+\p{Lu}[\p{L}'\u2019-]+(, \S+)?$/u;
/** "March 16, 2022", "8. Januar 2024". */
const DATE = /^(\p{L}{3,}\.? \d{1,2}|\d{1,2}\S{0,2} (de )?\p{L}{3,}\.?),? (de )?\d{4}$/u;
/** "Hon.: Victoria A. Roberts", and the same in Chinese and Japanese. */
const LABELLED = /^(\p{Lu}[\p{L}. ]{1,15}:|\p{Lo}{2,8}[:\uff1a→]) ?\S/u;
/** "1/4 c. sugar", "2 large eggs", "½ tsp salt". */
export const QUANTITY = /^\s*(\d+([ .,/\u2044\u2013-]\d+)*|\d* ?[\u00bc-\u00be\u2150-\u215e]) ?\p{L}/u;
/** "L298HN (Horizontal)": the number of a part. */
const BEGINS_WITH_CODE = /^\s*(?=\S*\p{Lu})(?=\S*\d)[\p{Lu}\d-]{3,}\s/u;
const ENDS_WITH_NAME = /(^|\s)[\p{Lu}\p{N}\p{Sc}]\S*\s*$/u;
/** Behind a comma, within brackets, or with a small word such as "of", but not as "5 ml" does. */
const GOES_ON = /([,/&]|\([^)]*|(?<![\s\d])\s+\p{Ll}{1,3})\s*$/u;
const TYPED_INDENT = /^\s{2}/;
/** In text sizes: what a cell may keep free beside its words. */
const CELL_MARGIN = 1;
/** In text sizes: the baselines of a row's cells lie closer to each other. */
const SAME_ROW = 0.2;
/** On a plan: "GUEST ROOM", and below it "18'-9\"X11'-0\"". */
const ROOM = /^\s*\p{Lu}+( \p{Lu}+){0,2}\s*$/u;
const MEASURE = /^\s*\d[^\p{L}]*\d['"]?( ?[xX×] ?\d[^\p{L}]*)\s*$/u;
/** Behind a hyphen, a dash or a slash without a blank. */
const ENDS_IN_WORD = /[\p{L}\p{N}/][-\u00ad\u2010\u2013\u2014/]\s*$/u;
/** How much wider a row's widest gap is than its narrowest where it leads to another column. A full line's were all stretched. */
const LEADS_ACROSS = 6;
/** In text sizes: the least space of a line that was stretched although there was room for more, and that of a typewriter. */
const [TORN_SPACE, WIDE_SPACE] = [2, 0.6];
/** Underscores and dots are there to be written on. */
const DIVIDER = /^\s*([=\-*])\1{14,}\s*$/;
/** Dots that lead to a page number, to a price such as "R$ 12.50", or to a box to be ticked. */
const ENDS_IN_DOTS =
  /(?<![.\u00b7\u2024]\s*)([.\u00b7\u2024]\s*){5,}(?![.\u00b7\u2024\s])([^\p{L}.]*|(?=.*\d)(?!.*\.\.).{1,16})$/u;
/** In leadings: how far away a neighbour may stand whose lines tell how wide the column is. */
const NEIGHBOUR_REACH = 2.5;

export function lineRoom(model: PageModel, paragraph: PageParagraph, all: readonly PageParagraph[]): LineRoom {
  const { lines, alignment, direction } = paragraph;
  if (!isHeldAtStart(paragraph)) {
    const inColumn = neighbours(paragraph, all, alignment === 'centre' ? 'middle' : 'end').flatMap(other => other.lines);
    const longest = Math.max(...[...lines, ...inColumn].map(widthOf));
    const room = alignment === 'centre' ? centredRoom(model, paragraph, all, longest) : longest;
    return { widthOf: () => room, isBlock: false, runsOn: false };
  }
  const reachOf = ({ ends: [left, right] }: PageLine) => (direction === 'rtl' ? -left : right);
  const endOf = (line: PageLine) => ({ end: reachOf(line), mayHangOut: HANGS_OUT.test(line.text) });
  const own = lines.slice(0, -1).map(endOf);
  const { size } = paragraph.dominantStyle;
  const widthFrom =
    (edge: number) =>
    ({ layoutBBox: [left, , right] }: PageLine) =>
      edge - (direction === 'rtl' ? -right : left);
  const divider = dividerBeside(paragraph, all);
  if (divider) {
    const edge = Math.max(reachOf(divider), ...lines.map(reachOf));
    return { widthOf: widthFrom(edge), isBlock: false, runsOn: false };
  }
  // A few lines show only with those around them whether they were stretched: one of them may have been too full, and two may end
  // at one place by chance. Between headings, none stand near.
  const longLines = (reach: number) =>
    neighbours(paragraph, all, 'start', reach)
      .flatMap(other => other.lines.slice(0, -1))
      .filter(line => widthOf(line) >= LEAST_FILLED * widthOf(lines[0]!))
      .map(endOf);
  const withThose = (others: LineReach[]) => others.length > 0 && flushEnd([...own, ...others], own, size);
  const alone = own.length > 1 && flushEnd(own, own, size);
  const flushAmongOthers = () => {
    const inColumn = longLines(Infinity);
    const endsElsewhere = (line: LineReach) => !(alone && alone.holds(line));
    const isLikeThem = inColumn.filter(endsElsewhere).length <= Math.max(1, inColumn.length / 2);
    return alone && isLikeThem ? alone : withThose(longLines(NEIGHBOUR_REACH)) || withThose(inColumn);
  };
  const flush = (own.length > 2 && alone) || (own.length <= FEW_LINES && flushAmongOthers());
  // Numbers above longer lines, as in the cells of a table, also end at one place.
  const isOverrun = flush && own.length === 1 && reachOf(lines[1]!) > flush.edge + SAME_END + FURTHEST_OUT * size;
  // The last line of a centred label begins further in than all others, two of which may end at one place.
  const isInset = own.length > 1 && startOf(lines.at(-1)!) > Math.max(...lines.slice(0, -1).map(startOf)) + LEAST_INDENT * size;
  if (flush && !isOverrun && !isInset)
    return { widthOf: widthFrom(flush.edge), isBlock: true, runsOn: flush.holds(endOf(lines.at(-1)!)) };
  const longest = Math.max(...lines.map(reachOf));
  const inColumn = Math.max(...neighbours(paragraph, all).flatMap(other => other.lines.map(reachOf)));
  if (inColumn <= longest + SAME_END) return { widthOf: widthFrom(longest), isBlock: false, runsOn: false };
  // The lines around a table's cell may be wider than that.
  const { left, right } = growthFrame(model, all, paragraph);
  return {
    widthOf: widthFrom(Math.max(longest, Math.min(inColumn, direction === 'rtl' ? -left : right))),
    isBlock: false,
    runsOn: false,
  };
}

/** Of a title, each line ends where it reads best. The lines of centred text are alike, or as long as what is around allows. */
function centredRoom(model: PageModel, paragraph: PageParagraph, all: readonly PageParagraph[], longest: number): number {
  const widths = paragraph.lines.slice(0, -1).map(widthOf);
  const { left, right, from, to } = growthFrame(model, all, paragraph);
  const free = to - from + 2 * Math.min(from - left, right - to);
  const areAlike = widths.length > 1 && Math.min(...widths) >= ALIKE_SHARE * Math.max(...widths);
  if (!areAlike && longest < ALIKE_SHARE * free) return free;
  // Nobody sees where its column ends: only that no next word had room.
  const { lines, dominantStyle } = paragraph;
  const taken = lines.slice(1).map((next, index) => widthWithNext(lines[index]!, next, dominantStyle.size));
  return Math.max(longest, Math.min(free, 0.99 * Math.min(...taken)));
}

/** A receipt parts its entries by rows of one sign, which tell how wide its column is. */
function dividerBeside(paragraph: PageParagraph, all: readonly PageParagraph[]): PageLine | undefined {
  const inColumn = heldNear(placeOf(paragraph, 'start'), 'start', all).filter(
    ({ direction }) => direction === paragraph.direction,
  );
  return inColumn.flatMap(({ lines }) => lines).find(({ text }) => DIVIDER.test(text));
}

interface LineReach {
  end: number;
  mayHangOut: boolean;
}

/** Where nearly all of these lines end, and most of the paragraph's own, when they were stretched to one place. */
function flushEnd(inner: LineReach[], own: LineReach[], size: number) {
  const telling = inner.some(({ mayHangOut }) => !mayHangOut) ? inner.filter(({ mayHangOut }) => !mayHangOut) : inner;
  const middle = telling.map(({ end }) => end).sort((a, b) => a - b)[telling.length >> 1] ?? 0;
  const holds = ({ end, mayHangOut }: LineReach) =>
    Math.abs(end - middle) <= SAME_END || (mayHangOut && end > middle && end - middle <= FURTHEST_OUT * size);
  const count = inner.filter(holds).length;
  const isFlush = count >= 2 && count >= FLUSH_SHARE * inner.length && own.filter(holds).length > own.length / 2;
  return isFlush ? { edge: middle, holds } : undefined;
}

/** For each line but the last, whether its end is soft. */
export function softEnds(model: PageModel, paragraph: PageParagraph, all: readonly PageParagraph[]): boolean[] {
  const { lines, boxTag, dominantStyle } = paragraph;
  if (lines.length < 2) return [];
  if (boxTag) return typedEnds(paragraph);
  const room = lineRoom(model, paragraph, all);
  const texts = lines.map(({ text }) => text);
  const areApart =
    isShortList(model, paragraph, all) ||
    isAddress(texts) ||
    areSentences(texts) ||
    areLooseEntries(paragraph, all) ||
    (areEntries(texts) && texts.every(text => BEGINS_WITH_CODE.test(text))) ||
    (areCellsOfRows(paragraph, all) && !fillsCell(model, paragraph, all));
  if (areApart) return texts.slice(1).map(() => false);
  // Of two lines without a text around, the longer one only looks full, unless it is set in as a paragraph's first is.
  const isSetIn = startOf(lines[0]!) > startOf(lines[1]!) + LEAST_INDENT * dominantStyle.size;
  const isAlone =
    lines.length === 2 &&
    !isSetIn &&
    isHeldAtStart(paragraph) &&
    neighbours(paragraph, all).every(other => other.lines.length === 1);
  const runsOn = lines.slice(0, -1).map((line, index) => {
    const next = lines[index + 1]!;
    if (wasTorn(line, next)) return false;
    const width = widthOf(line);
    // Without blanks, a full line may have room for a letter or two.
    const endsEarly = () => !CJK.test(paragraph.text) || width < ALIKE_SHARE * freeWidth(model, paragraph, all);
    const isEnd = !isUnfinished(line, WORDS_OF_PROSE) && BEGINS_SENTENCE.test(next.text);
    const mayEndHere = isAlone && (isEnd || [line, next].every(({ text }) => QUANTITY.test(text))) && endsEarly();
    const most = mayEndHere ? freeWidth(model, paragraph, all) : room.widthOf(line);
    const isFull = ENDS_IN_WORD.test(line.text) || widthWithNext(line, next, dominantStyle.size) > most;
    return isFull || (width >= LEAST_FILLED * most && isAmidSentence(line, next));
  });
  const endedEarly = runsOn.filter(one => !one).length / runsOn.length;
  const isRaggedOnPurpose = !room.isBlock && endedEarly > MOST_ENDED_EARLY;
  return runsOn.map((one, index) => {
    const [line, next] = [lines[index]!, lines[index + 1]!];
    if ([line, next].every(({ text }) => !/\p{L}/u.test(text))) return false;
    const isStretched = room.isBlock && Math.abs(room.widthOf(line) - widthOf(line)) <= SAME_END;
    if (!one || (isLabel(line) && !isStretched) || beginsAnew(paragraph, index + 1)) return false;
    if (ROOM.test(line.text) && MEASURE.test(next.text)) return false;
    if (ENDS_IN_DOTS.test(line.text) || [line, next].some(({ text }) => isContact(text))) return false;
    if (isRowOfCells(line) || isRowOfCells(next) || areEntriesOfHead(line, next) || areApartInCell(line, next)) return false;
    if (isHeadingBeside(line, next, model.fonts, dominantStyle.size)) return false;
    if (!isStretched && [lines[0]!, next].every(one => beginsWithBoldLabel(one, model.fonts))) return false;
    // Also amid notices of a line each, a long sentence runs on.
    if (isUnfinished(line, WORDS_OF_LONG_LINE)) return true;
    if (endedEarly > SHARE_IN_LISTING) return false;
    return !isRaggedOnPurpose || /^[^\p{L}\p{N}]*[\p{Ll}\p{Lo}]/u.test(next.text) || ENDS_IN_WORD.test(line.text);
  });
}

/** Whether a line is a row of cells that are drawn in one go. */
export function isRowOfCells(line: PageLine): boolean {
  const { runs, text } = line;
  if (!Object.keys(line.stops ?? {}).some(at => !isItemStart(text.slice(0, Number(at)).trim()))) return false;
  const gaps = gapsOf(line);
  return Math.max(...gaps) > LEADS_ACROSS * Math.max(NARROWEST_SPACE * runs[0]!.userSize, Math.min(...gaps));
}

/** Word processors stretch a line of a block also where a break was typed: the next word would have had its place there. */
function wasTorn(line: PageLine, next: PageLine): boolean {
  const gaps = gapsOf(line);
  const { userSize } = line.runs[0]!;
  if (!gaps.length || Math.min(...gaps) < TORN_SPACE * userSize) return false;
  const free = gaps.reduce((sum, gap) => sum + gap, 0) - (gaps.length + 1) * WIDE_SPACE * userSize;
  return free > firstWordWidth(next);
}

/** Between its words. */
function gapsOf({ runs, direction }: PageLine): number[] {
  const gaps: number[] = [];
  let reach: number | undefined;
  let isApart = false;
  for (const { text: read, start, end } of clustersAsRead(runs, direction)) {
    if (read.trim()) {
      if (isApart && reach !== undefined) gaps.push(start - reach);
      reach = end;
    }
    isApart = !read.trim();
  }
  return gaps;
}

/** A sentence in each line, as in a list without signs. Two may end at one place by chance. */
const areSentences = (texts: readonly string[]) =>
  texts.length > 2 && texts.every(text => BEGINS_SENTENCE.test(text) && ENDS_SENTENCE.test(text));

/** As the classes of pupils whose names stand beside them. Of two lines, the second may begin a noun by chance. */
function areCellsOfRows({ lines, dominantStyle }: PageParagraph, all: readonly PageParagraph[]): boolean {
  const texts = lines.map(({ text }) => text);
  if (!texts.every(text => BEGINS_SENTENCE.test(text)) || !areEntries(texts)) return false;
  if (texts.slice(0, -1).some(text => GOES_ON.test(text) || ENDS_IN_WORD.test(text))) return false;
  // Sentences in capitals have more words than entries.
  if (!texts.some(text => /\p{Ll}/u.test(text)) && texts.some(text => /\S\s+\S+\s+\S/.test(text))) return false;
  // A cell of a timetable holds a teacher, and below in other letters a subject that may take two lines.
  if (!lines.every(({ runs }) => runs.some(run => run.fontKey === dominantStyle.fontKey))) return false;
  const mayRunOn = texts.length === 2 && !ENDS_WITH_NAME.test(texts[0]!);
  const isCell = ({ text }: PageLine) => (mayRunOn ? BEGINS_SENTENCE.test(text) : text.trim() !== '');
  const others = all.flatMap(({ lines: own }) => (own === lines ? [] : own.filter(isCell)));
  return lines.every(line => others.some(other => areInRow(line, other, dominantStyle.size)));
}

/** Whether the page draws a cell in which no line had room for the next word. */
function fillsCell(model: PageModel, paragraph: PageParagraph, all: readonly PageParagraph[]): boolean {
  const { lines, dominantStyle, cell } = paragraph;
  const last = lines.at(-1)!;
  if (!cell || last.layoutBaseline > cell[3]) return false;
  // With others that look alike, they are entries of a list.
  const isAlike = (other: PageParagraph) => other.cell === cell && other.dominantStyle.fontKey === dominantStyle.fontKey;
  if (all.some(other => other.lines !== lines && isAlike(other))) return false;
  // A column may also be just as wide as its entries. Of more than two lines, all but the last are full where a text runs on.
  const isFull = (line: PageLine) => widthOf(line) >= ALIKE_SHARE * (cell[2] - cell[0]);
  if (lines.length > 2 && lines.some(line => isFull(line) === (line === last))) return false;
  const { left, right } = growthFrame(model, all, paragraph);
  const room = right - left - CELL_MARGIN * dominantStyle.size;
  return lines.slice(1).every((next, index) => widthWithNext(lines[index]!, next, dominantStyle.size) > room);
}

export const areInRow = (line: PageLine, other: PageLine, size: number) =>
  Math.abs(other.layoutBaseline - line.layoutBaseline) <= SAME_ROW * size;

/** As the dishes of a menu, which stand further apart than the two lines that a long one takes. */
function areLooseEntries(paragraph: PageParagraph, all: readonly PageParagraph[]): boolean {
  const { lines, leading } = paragraph;
  if (lines.length <= FEW_LINES || !lines.every(({ text }) => /^\s*\p{Lu}/u.test(text))) return false;
  return neighbours(paragraph, all, 'start', Infinity).some(
    other => other.lines.length > 1 && other.leading < ALIKE_SHARE * leading,
  );
}

/** As in the head of a court paper and below its signature: labels, or a name or date that has its line for itself. */
function areEntriesOfHead(line: PageLine, next: PageLine): boolean {
  const [text, below] = [line.text.trim(), next.text.trim()];
  const isEntry = (one: string) => NAME.test(one) || DATE.test(one);
  if (LABELLED.test(text) && LABELLED.test(below) && !text.endsWith(',')) return true;
  return (isEntry(text) && BEGINS_SENTENCE.test(below)) || (isEntry(below) && !isUnfinished(line, WORDS_OF_PROSE));
}

/** As a teacher below the subject, which is bold, and the days below the number of their week. */
function areApartInCell(line: PageLine, next: PageLine): boolean {
  if (isRunningText(line) || /,\s*$/.test(line.text) || !BEGINS_SENTENCE.test(next.text)) return false;
  const fonts = new Set(line.runs.map(({ fontKey }) => fontKey));
  return !next.runs.some(({ fontKey }) => fonts.has(fontKey)) || (/\d\s*$/.test(line.text) && /^\s*\d/.test(next.text));
}

/** The bold one of them stands further out than the other, or begins behind a whole sentence. */
function isHeadingBeside(line: PageLine, next: PageLine, fonts: PageModel['fonts'], size: number): boolean {
  const isBold = ({ runs }: PageLine) =>
    runs.map(({ fontKey }) => fonts.get(fontKey)).every(font => font && fontStyle(font).bold);
  const areApart = Math.abs(startOf(line) - startOf(next)) > LEAST_INDENT * size || ENDS_SENTENCE.test(line.text);
  const shared = new Set(line.runs.map(({ fontKey }) => fontKey));
  return (
    areApart &&
    BEGINS_SENTENCE.test(next.text) &&
    isBold(line) !== isBold(next) &&
    !next.runs.some(run => shared.has(run.fontKey))
  );
}

/** "Absent: Ann Lee", of which the first word is bold. */
function beginsWithBoldLabel({ runs, direction }: PageLine, fonts: PageModel['fonts']): boolean {
  if (direction === 'rtl') return false;
  const isBold = ({ fontKey, text }: PageLine['runs'][number]) => {
    const font = fonts.get(fontKey);
    return !text.trim() || (font !== undefined && fontStyle(font).bold);
  };
  const end = runs.findIndex(run => !isBold(run));
  const label = runs.slice(0, Math.max(0, end)).map(({ text }) => text);
  return /^\s*\p{Lu}.*:\s*$/u.test(label.join(''));
}

/** Running text, and no list, verse or code. */
function isAmidSentence(line: PageLine, next: PageLine): boolean {
  return isUnfinished(line, WORDS_OF_PROSE) && PROSE.test(next.text) && /^\p{Ll}/u.test(next.text);
}

function isUnfinished({ text }: PageLine, leastWords: number): boolean {
  return PROSE.test(text) && (text.match(/\p{L}+/gu) ?? []).length >= leastWords && /[\p{L}\p{N},]\s*$/u.test(text);
}

const isLabel = ({ text }: PageLine) => text.length < SHORT_LINE && /[:\uff1a]\s*$/.test(text);

/** Labels or an address: a few words a line, or something new in each, and much free space beside them. */
function isShortList(model: PageModel, paragraph: PageParagraph, all: readonly PageParagraph[]): boolean {
  const { text, lines, layoutBBox, alignment, direction } = paragraph;
  const isShort = text.length < SHORT_LINE * lines.length || areEntries(lines.map(line => line.text));
  if (!isShort || CJK.test(text)) return false;
  const { left, right } = growthFrame(model, all, paragraph);
  const isHeldAtRight = alignment === 'right' || (alignment !== 'left' && direction === 'rtl');
  const free = isHeldAtRight ? layoutBBox[0] - left : right - layoutBBox[2];
  return free > FREE_SHARE * (layoutBBox[2] - layoutBBox[0]);
}

/** From where the paragraph's lines begin to what is around them. */
function freeWidth(model: PageModel, paragraph: PageParagraph, all: readonly PageParagraph[]): number {
  const { left, right, from, to } = growthFrame(model, all, paragraph);
  return paragraph.direction === 'rtl' ? to - left : right - from;
}

/** An own box keeps its text as it was typed. */
function typedEnds({ lines, text }: PageParagraph): boolean[] {
  const gaps = text.match(/\s*\S/g) ?? [];
  let letters = 0;
  return lines.slice(0, -1).map(line => !gaps[(letters += line.text.replace(/\s/g, '').length)]?.includes('\n'));
}

export const isHeldAtStart = ({ alignment, direction }: PageParagraph) =>
  alignment === 'justified' || alignment === (direction === 'rtl' ? 'right' : 'left');

/** "2.3 The buyer". */
function isClause(text: string): boolean {
  const [number = '', word = ''] = text.trim().split(/\s+/);
  return isClauseNumber(number) && /^\p{Lu}/u.test(word);
}

function beginsAnew(paragraph: PageParagraph, index: number): boolean {
  const { lines, direction, dominantStyle } = paragraph;
  const { text } = lines[index]!;
  if (isListStart(text) || startsItem(text) || hasTypedIndent(lines, index)) return true;
  // The sentence before may end with "and".
  if (isClause(text) && lines.slice(0, index).some(line => isClause(line.text))) return true;
  if (!isHeldAtStart(paragraph) || lines.length < 3) return false;
  const indents = lines.slice(1).map(({ layoutBBox: [left, , right] }) => (direction === 'rtl' ? -right : left));
  const usual = indents.toSorted((a, b) => a - b)[(indents.length - 1) >> 1]!;
  return indents[index - 1]! > usual + LEAST_INDENT * dominantStyle.size;
}

/** An indent may also be typed. But where the next line has one, too, a sentence may go on. */
function hasTypedIndent(lines: readonly PageLine[], index: number): boolean {
  const [above, { text }, below] = [lines[index - 1]!, lines[index]!, lines[index + 1]];
  if (!TYPED_INDENT.test(text) || !BEGINS_SENTENCE.test(text) || GOES_ON.test(above.text)) return false;
  return (below && !TYPED_INDENT.test(below.text)) || !isUnfinished(above, WORDS_OF_PROSE);
}

type Hold = 'start' | 'middle' | 'end';

/** Twice the place, so that the middle needs no halving. */
function placeOf({ layoutBBox: [left, , right], direction }: PageParagraph, heldAt: Hold): number {
  if (heldAt === 'middle') return left + right;
  return 2 * ((heldAt === 'start') === (direction === 'rtl') ? right : left);
}

/** Twice a point: paragraphs that are held so close to each other are held at one place. */
const SAME_PLACE = 2;
const columns = new WeakMap<readonly PageParagraph[], Map<string, PageParagraph[]>>();

/** Those that may be held at the place. A map has thousands of labels, and each asks for its neighbours, so they are sorted once. */
function heldNear(place: number, heldAt: Hold, all: readonly PageParagraph[]): PageParagraph[] {
  const cellOf = (at: number) => Math.floor(at / SAME_PLACE);
  let cells = columns.get(all);
  if (!cells) {
    columns.set(all, (cells = new Map<string, PageParagraph[]>()));
    for (const paragraph of all) {
      for (const hold of ['start', 'middle', 'end'] as const) {
        const key = `${hold} ${cellOf(placeOf(paragraph, hold))}`;
        const cell = cells.get(key);
        if (cell) cell.push(paragraph);
        else cells.set(key, [paragraph]);
      }
    }
  }
  return [-1, 0, 1].flatMap(step => cells.get(`${heldAt} ${cellOf(place) + step}`) ?? []);
}

/** Those that are held at the same place, so that their lines tell how wide the column is. */
function neighbours(
  paragraph: PageParagraph,
  all: readonly PageParagraph[],
  heldAt: Hold = 'start',
  reach = NEIGHBOUR_REACH,
): PageParagraph[] {
  const { layoutBBox: box, leading, dominantStyle, direction } = paragraph;
  const place = placeOf(paragraph, heldAt);
  return heldNear(place, heldAt, all).filter(other => {
    const { layoutBBox, dominantStyle: own } = other;
    if (other === paragraph || other.turned || other.direction !== direction) return false;
    if (Math.abs(placeOf(other, heldAt) - place) > SAME_PLACE) return false;
    const distance = Math.max(layoutBBox[1] - box[3], box[1] - layoutBBox[3]);
    const isAlike = Math.abs(own.size - dominantStyle.size) <= 0.06 * own.size;
    return isAlike && distance <= reach * leading;
  });
}

const widthOf = ({ ends: [left, right] }: PageLine) => right - left;
/** Had it taken the next line's first word. */
const widthWithNext = (line: PageLine, next: PageLine, size: number) =>
  widthOf(line) + NARROWEST_SPACE * size + firstWordWidth(next);
/** As far as it reads. */
const startOf = ({ ends: [left, right], direction }: PageLine) => (direction === 'rtl' ? -right : left);

function firstWordWidth({ text, runs, direction }: PageLine): number {
  const word = new RegExp(`^\\s*(${IDEOGRAPH.source}|\\S+?(?=${IDEOGRAPH.source}|\\s|$))`, 'u').exec(text)?.[1] ?? '';
  let [length, left, right] = [0, Infinity, -Infinity];
  for (const { text: read, start, end } of clustersAsRead(runs, direction)) {
    if (!read.trim()) continue;
    [left, right] = [Math.min(left, start), Math.max(right, end)];
    if ((length += read.trim().length) >= word.length) return right - left;
  }
  return 0;
}
