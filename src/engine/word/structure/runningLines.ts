// Takes the lines that repeat at the top and bottom of the pages out of them, as header and footer.
import type { PageLayout, TabStop, WordParagraph, WordRun } from '../../../shared/word/pageLayout';
import { blocksOf, isParagraph, withMarkerAsText } from '../measures/blocks';
import { boxAround, byLeft, middleX } from '../measures/boxes';
import { groupBy, stretches } from '../measures/groups';
import { isNear, spread } from '../measures/numbers';
import { DIGIT, paragraphText, runsOf, tabBefore, toNumber } from '../measures/texts';

export type Zone = 'header' | 'footer';

export interface RunningParts {
  /** One line for each row, from the top. */
  header?: WordParagraph[];
  footer?: WordParagraph[];
  /** Of a page on which the footer stands. */
  pageHeight: number;
  /** The first page has a header and a footer of its own. */
  titlePage: boolean;
  firstHeader?: WordParagraph[];
  firstFooter?: WordParagraph[];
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
}

const DIGITS = new RegExp(`(${DIGIT}+)`, 'g');
const FEWEST_OCCURRENCES = 3;

const baselineOf = ({ paragraph }: RunningLine) => paragraph.lines[0]!.baseline;

export function takeRunningLines(pages: PageLayout[]): RunningParts {
  const [top, bottom] = [runningLines(pages, 'header'), runningLines(pages, 'footer')];
  const isOnFirstPage = (lines: RunningLine[]) => lines.some(({ occurrences }) => occurrences[0]!.page === 0);
  const titlePage = [top, bottom].some(lines => lines.length > 0 && !isOnFirstPage(lines));
  const offset = [top, bottom].map(lines => lines.find(line => line.offset !== undefined)?.offset).find(Boolean);
  const [header, footer] = [rowsOf(top, pages), rowsOf(bottom, pages)];

  removeFrom(pages, new Set([...top, ...bottom].flatMap(({ occurrences }) => occurrences.map(({ paragraph }) => paragraph))));
  return {
    header,
    footer,
    pageHeight: pages[bottom[0]?.occurrences[0]!.page ?? 0]!.height,
    titlePage,
    firstHeader: titlePage && isOnFirstPage(top) ? header : undefined,
    firstFooter: titlePage && isOnFirstPage(bottom) ? footer : undefined,
    firstNumber: offset && 1 + offset,
  };
}

function runningLines(pages: PageLayout[], zone: Zone): RunningLine[] {
  const candidates = pages.flatMap((layout, page) =>
    blocksOf(layout)
      .filter(isParagraph)
      .filter(({ bbox }) => (zone === 'header' ? bbox[3] <= 0.15 * layout.height : bbox[1] >= 0.85 * layout.height))
      .filter(({ lines, field }) => lines.length >= 1 && lines.length <= 2 && !field)
      .map(paragraph => ({ page, paragraph, text: paragraphText(withMarkerAsText(paragraph)).trim() }))
      .filter(({ text }) => text),
  );
  return groupBy(candidates, ({ text }) => text.replace(DIGITS, '#').replace(/\s+/g, ' ').toLowerCase())
    .map(group => group.filter(({ page }, index) => page !== group[index - 1]?.page))
    .flatMap(group => asRunningLine(group, pages.length) ?? [])
    .sort((a, b) => baselineOf(a) - baselineOf(b));
}

function asRunningLine(group: Occurrence[], pageCount: number): RunningLine | undefined {
  const { paragraph } = group[0]!;
  const first = paragraph.bbox;
  const occurrences = group.filter(
    ({ paragraph: { bbox } }) =>
      isNear(bbox[0], first[0], 6) || isNear(bbox[2], first[2], 6) || isNear(middleX(bbox), middleX(first), 6),
  );
  if (occurrences.length < FEWEST_OCCURRENCES || !runsThrough(occurrences, pageCount)) return undefined;

  const numbers = occurrences.map(({ text }) => (text.match(DIGITS) ?? []).map(toNumber));
  if (spread(numbers.map(({ length }) => length)) > 0) return undefined;
  const kinds: WordRun['field'][] = [];
  let offset: number | undefined;
  for (const position of numbers[0]!.keys()) {
    const values = numbers.map(own => own[position]!);
    const shifts = values.map((value, index) => value - occurrences[index]!.page - 1);
    if (spread(shifts) === 0) {
      kinds.push('page');
      offset ??= shifts[0];
    } else if (spread(values) === 0) kinds.push(values[0] === pageCount ? 'pages' : undefined);
    else return undefined;
  }
  return { occurrences, paragraph: withFields(withMarkerAsText(paragraph), kinds), offset };
}

/** It will stand on every page, so it must be on two thirds of them, or of the odd or the even ones: a chapter's title is not. */
function runsThrough(occurrences: Occurrence[], pageCount: number): boolean {
  const onOdd = occurrences.filter(({ page }) => page % 2 === 0).length;
  const isMost = (count: number, of: number) => 3 * count >= 2 * of;
  const onEven = occurrences.length - onOdd;
  return isMost(occurrences.length, pageCount) || isMost(onOdd, Math.ceil(pageCount / 2)) || isMost(onEven, pageCount >> 1);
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

function removeFrom(pages: PageLayout[], gone: Set<unknown>): void {
  for (const page of pages) {
    for (const band of page.bands) {
      band.column = band.column.filter((_, index) => !gone.has(band.blocks[index]));
      band.blocks = band.blocks.filter(block => !gone.has(block));
    }
    page.bands = page.bands.filter(band => band.blocks.length);
  }
}
