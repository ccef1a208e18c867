// Takes the lines that repeat at the top and bottom of the pages out of them, as header and footer.
import type { Box, PageLayout, TabStop, WordBlock, WordParagraph, WordRun } from '../../../shared/word/pageLayout';
import { blocksOf, isParagraph, isRowOfTexts, withMarkerAsText } from '../measures/blocks';
import { boxAround, byLeft, middleX } from '../measures/boxes';
import { groupBy, stretches } from '../measures/groups';
import { commonest, isNear, spread } from '../measures/numbers';
import { DIGIT, paragraphText, runsOf, tabBefore, toNumber } from '../measures/texts';

export type Zone = 'header' | 'footer';

/** One line for each row, from the top. */
export interface RunningRows {
  header?: WordParagraph[];
  footer?: WordParagraph[];
}

export interface RunningParts extends RunningRows {
  /** The first page has a header and a footer of its own, though they may be empty. */
  first?: RunningRows;
  /** So have the pages with even numbers. */
  even?: RunningRows;
  /** Of a page on which the footer stands. */
  pageHeight: number;
  /** The number that the first page carries, when that is not 1. */
  firstNumber?: number;
}

interface Occurrence {
  /** The position among the converted pages. */
  page: number;
  paragraph: WordParagraph;
  text: string;
}

interface RunningLine {
  occurrences: Occurrence[];
  /** With its page numbers as fields. */
  paragraph: WordParagraph;
  /** The printed page number less the counted one. */
  offset?: number;
  side: Side;
}

/** By their positions, the first page is odd. */
type Side = 'all' | 'odd' | 'even';

const DIGITS = new RegExp(`(${DIGIT}+)`, 'g');
const FEWEST_OCCURRENCES = 3;
/** The first page may carry the number 0, but none below. */
const LEAST_OFFSET = -1;

const baselineOf = ({ paragraph }: RunningLine) => paragraph.lines[0]!.baseline;

const isOdd = (page: number) => page % 2 === 0;
const isOnFirstPage = (lines: RunningLine[]) => lines.some(({ occurrences }) => occurrences[0]!.page === 0);

export function takeRunningLines(pages: PageLayout[]): RunningParts {
  const found = [runningLines(pages, 'header'), runningLines(pages, 'footer')] as const;
  const offset = found.flat().find(line => line.offset !== undefined)?.offset;
  // Word counts pages in one way only. A number that counts in another stays on its page as it stands.
  const [top, bottom] = found.map(lines => lines.filter(line => (line.offset ?? offset) === offset)) as [
    RunningLine[],
    RunningLine[],
  ];
  const firstNumber = offset ? 1 + offset : undefined;

  const on = (lines: RunningLine[], side: Side) => lines.filter(line => line.side === 'all' || line.side === side);
  const rowsOn = (side: Side): RunningRows => ({ header: rowsOf(on(top, side), pages), footer: rowsOf(on(bottom, side), pages) });
  const differs = [...top, ...bottom].some(({ side }) => side !== 'all');
  const [odd, even] = [rowsOn('odd'), rowsOn('even')];
  const hasOwnFirst = [top, bottom].map(lines => on(lines, 'odd')).some(lines => lines.length > 0 && !isOnFirstPage(lines));
  const first = { header: isOnFirstPage(top) ? odd.header : undefined, footer: isOnFirstPage(bottom) ? odd.footer : undefined };

  removeFrom(pages, new Set([...top, ...bottom].flatMap(({ occurrences }) => occurrences.map(({ paragraph }) => paragraph))));
  // Word goes by the numbers that the pages carry, not by their positions.
  const isSwapped = firstNumber !== undefined && firstNumber % 2 === 0;
  return {
    ...(differs && isSwapped ? even : odd),
    ...(differs && { even: isSwapped ? odd : even }),
    ...(hasOwnFirst && { first }),
    pageHeight: pages[bottom[0]?.occurrences[0]!.page ?? 0]!.height,
    firstNumber,
  };
}

/** What stands on the page at this position. */
export function runningOn(index: number, { first, even, firstNumber = 1, ...usual }: RunningParts): RunningRows {
  if (index === 0 && first) return first;
  return even && (firstNumber + index) % 2 === 0 ? even : usual;
}

function runningLines(pages: PageLayout[], zone: Zone): RunningLine[] {
  const candidates = pages.flatMap((layout, page) =>
    textsOf(blocksOf(layout))
      .filter(({ bbox }) => (zone === 'header' ? bbox[3] <= 0.15 * layout.height : bbox[1] >= 0.85 * layout.height))
      .filter(({ lines, field }) => lines.length >= 1 && lines.length <= 2 && !field)
      .map(paragraph => ({ page, paragraph, text: paragraphText(withMarkerAsText(paragraph)).trim() }))
      .filter(({ text }) => text),
  );
  return groupBy(candidates, ({ text }) => text.replace(DIGITS, '#').replace(/\s+/g, ' ').toLowerCase())
    .flatMap(atOnePlace)
    .map(group => group.filter(({ page }, index) => page !== group[index - 1]?.page))
    .flatMap(group => asRunningLine(group, pages.length) ?? [])
    .sort((a, b) => baselineOf(a) - baselineOf(b));
}

/** Also those that stand beside a logo, or beside each other. */
function textsOf(blocks: WordBlock[]): WordParagraph[] {
  return blocks.flatMap(block => {
    if (isParagraph(block)) return [block];
    return block.type === 'table' && isRowOfTexts(block) ? block.cells.flatMap(cell => textsOf(cell.blocks)) : [];
  });
}

/** The groups within a group whose members share an edge or their middle: page numbers may change sides. */
function atOnePlace(group: Occurrence[]): Occurrence[][] {
  if (!group[0]) return [];
  const first = group[0].paragraph.bbox;
  const isThere = ({ paragraph: { bbox } }: Occurrence) =>
    isNear(bbox[0], first[0], 6) || isNear(bbox[2], first[2], 6) || isNear(middleX(bbox), middleX(first), 6);
  return [group.filter(isThere), ...atOnePlace(group.filter(occurrence => !isThere(occurrence)))];
}

function asRunningLine(group: Occurrence[], pageCount: number): RunningLine | undefined {
  const side = sideOf(group, pageCount);
  if (!side) return undefined;
  const occurrences = side === 'all' ? group : group.filter(({ page }) => isOdd(page) === (side === 'odd'));
  // A cover in colour may show it in white, which no other page would.
  const { paragraph, text } = commonest(
    occurrences,
    ({ paragraph }) => String(runsOf(paragraph)[0]?.color),
    () => 1,
  )!;

  const written = occurrences.map(({ text }) => text.match(DIGITS) ?? []);
  const numbers = written.map(own => own.map(toNumber));
  if (spread(numbers.map(({ length }) => length)) > 0) return undefined;
  const kinds: WordRun['field'][] = [];
  let offset: number | undefined;
  for (const position of numbers[0]!.keys()) {
    const values = numbers.map(own => own[position]!);
    const shifts = values.map((value, index) => value - occurrences[index]!.page - 1);
    if (spread(values) === 0) {
      kinds.push(values[0] === pageCount && kinds.at(-1) === 'page' && countsPages(text, position) ? 'pages' : undefined);
    } else {
      const isPage = spread(shifts) === 0 && shifts[0]! >= LEAST_OFFSET && (offset ?? shifts[0]) === shifts[0];
      // Word writes no zeros in front, as the numbers of evidence have them.
      if (!isPage || written.some(own => /^0./.test(own[position]!))) return undefined;
      kinds.push('page');
      offset = shifts[0];
    }
  }
  return { occurrences, paragraph: withFields(withMarkerAsText(paragraph), kinds), offset, side };
}

/** As in "Page 1 of 5" and "1/5", but not in "Page 1, version 5". */
const countsPages = (text: string, position: number) => /^\s*([/|]|\p{L}{1,5})\s*$/u.test(text.split(DIGITS)[2 * position]!);

/** It will stand on every page of its side, so it must be on two thirds of them: a chapter's title is not. */
function sideOf(occurrences: Occurrence[], pageCount: number): Side | undefined {
  const onOdd = occurrences.filter(({ page }) => isOdd(page)).length;
  const onEven = occurrences.length - onOdd;
  const isMost = (count: number, of: number) => 3 * count >= 2 * of;
  const [isOnOdd, isOnEven] = [isMost(onOdd, Math.ceil(pageCount / 2)), isMost(onEven, pageCount >> 1)];
  if (occurrences.length < FEWEST_OCCURRENCES) return undefined;
  if (isOnOdd && isOnEven) return 'all';
  if (isOnOdd && onOdd >= FEWEST_OCCURRENCES) return 'odd';
  if (isOnEven && onEven >= FEWEST_OCCURRENCES) return 'even';
  return isMost(occurrences.length, pageCount) ? 'all' : undefined;
}

/** `kinds` tells for each number of the text what it shows. A number that is cut across runs leaves all as text. */
function withFields(paragraph: WordParagraph, kinds: WordRun['field'][]): WordParagraph {
  let count = 0;
  const lines = paragraph.lines.map(line => ({
    ...line,
    runs: line.runs
      // Splitting puts the numbers at the odd places.
      .flatMap(run =>
        run.text
          .split(DIGITS)
          .map((text, index) => ({ ...run, text, xs: undefined, field: index % 2 ? kinds[count++] : undefined })),
      )
      .filter(run => run.text),
  }));
  return count === kinds.length ? { ...paragraph, lines } : paragraph;
}

function rowsOf(lines: RunningLine[], pages: PageLayout[]): WordParagraph[] | undefined {
  if (!lines[0]) return undefined;
  const { width } = pages[lines[0].occurrences[0]!.page]!;
  const rows = stretches(lines, (line, [first]) => isNear(baselineOf(line), baselineOf(first!), 2));
  return rows.map(row => oneLine(row.map(({ paragraph }) => paragraph).sort(byLeft), width));
}

function oneLine(pieces: WordParagraph[], pageWidth: number): WordParagraph {
  const first = pieces[0]!;
  const stops = pieces.map(piece => anchorOf(piece, pageWidth));
  // A line with tab stops of its own is measured from its left end.
  if (pieces.length === 1) return { ...first, align: first.tabs ? 'left' : stops[0]!.align };

  const needsTab = (index: number) => index > 0 || stops[0]!.align !== 'left';
  const runs = pieces.map(runsOf).flatMap((own, index) => (needsTab(index) ? [tabBefore(own[0]!), ...own] : own));
  const tabs = pieces.flatMap((piece, index) => [...(needsTab(index) ? [stops[index]!] : []), ...(piece.tabs ?? [])]);
  const [left, , right] = boxAround(pieces);
  return {
    ...first,
    bbox: [left, first.bbox[1], right, first.bbox[3]],
    lines: [{ ...first.lines[0]!, runs }],
    align: 'left',
    tabs,
  };
}

function anchorOf({ bbox, tabs }: WordParagraph, pageWidth: number): TabStop {
  if (!tabs && isNear(middleX(bbox), pageWidth / 2, 0.04 * pageWidth)) return { x: pageWidth / 2, align: 'centre' };
  const isAtRight = !tabs && bbox[2] >= 0.6 * pageWidth && bbox[0] > 0.45 * pageWidth;
  return isAtRight ? { x: bbox[2], align: 'right' } : { x: bbox[0], align: 'left' };
}

function removeFrom(pages: PageLayout[], gone: Set<WordBlock>): void {
  for (const page of pages) {
    for (const band of page.bands) {
      const left = band.blocks.map(block => without(gone, block));
      band.column = left.flatMap((blocks, index) => blocks.map(() => band.column[index]!));
      band.blocks = left.flat();
    }
    page.bands = page.bands.filter(band => band.blocks.length);
  }
}

/** A row gets no higher than what stays in it, and is none when only one thing does. */
function without(gone: Set<WordBlock>, block: WordBlock): WordBlock[] {
  if (gone.has(block)) return [];
  if (block.type !== 'table' || !isRowOfTexts(block) || !textsOf([block]).some(text => gone.has(text))) return [block];
  const cells = block.cells.map(cell => ({ ...cell, blocks: cell.blocks.flatMap(entry => without(gone, entry)) }));
  const filled = cells.filter(cell => cell.blocks.length);
  if (filled.length < 2) return filled.flatMap(cell => cell.blocks);
  const [, top, , bottom] = boxAround(filled.flatMap(cell => cell.blocks));
  const within = ([left, , right]: Box): Box => [left, top, right, bottom];
  return [
    {
      ...block,
      bbox: within(block.bbox),
      ys: [top, bottom],
      cells: cells.map(cell => ({ ...cell, bbox: within(cell.bbox) })),
    },
  ];
}
