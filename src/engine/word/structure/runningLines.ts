// Takes the lines that repeat at the top and bottom of the pages out of them, as header and footer.
import type { Box, PageLayout, TabStop, WordBlock, WordLine, WordParagraph, WordRun } from '../../../shared/word/pageLayout';
import { boxAround, byLeft, middleX } from '../../base/boxes';
import { stretches } from '../../base/groups';
import { isNear, largest } from '../../base/numbers';
import { extent, isRowOfTexts } from '../measures/blocks';
import { lineText, tabBefore, withSpaceBehind } from '../measures/texts';
import { baselineOf, findRunningLines, textsOf, type RunningLine } from './findRunningLines';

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

export function takeRunningLines(pages: PageLayout[]): RunningParts {
  const found = [...findRunningLines(pages, 'header'), ...findRunningLines(pages, 'footer')];
  const offset = found.find(line => line.offset !== undefined)?.offset;
  // Word counts pages in one way only. A number that counts in another stays on its page as it stands.
  const lines = found.filter(line => (line.offset ?? offset) === offset);
  const firstNumber = offset ? 1 + offset : undefined;

  function rowsWith(isThere: (line: RunningLine) => boolean): RunningRows {
    const there = lines.filter(isThere);
    const [header, footer] = (['header', 'footer'] as const).map(zone => there.filter(line => line.zone === zone));
    return { header: rowsOf(header!, pages), footer: rowsOf(footer!, pages) };
  }
  const [odd, even] = [rowsWith(({ side }) => side !== 'even'), rowsWith(({ side }) => side !== 'odd')];
  const differs = lines.some(({ side }) => side !== 'all');
  const isOnFirstPage = ({ occurrences }: RunningLine) => occurrences[0]!.page === 0;
  const hasOwnFirst = lines.some(line => line.side !== 'even' && !isOnFirstPage(line));

  const taken = new Set<WordBlock>(lines.flatMap(({ occurrences }) => occurrences.map(({ paragraph }) => paragraph)));
  for (const page of pages) removeFrom(page, taken);
  // Word goes by the numbers that the pages carry, not by their positions.
  const isSwapped = firstNumber !== undefined && firstNumber % 2 === 0;
  return {
    ...(differs && isSwapped ? even : odd),
    ...(differs && { even: isSwapped ? odd : even }),
    ...(hasOwnFirst && { first: rowsWith(isOnFirstPage) }),
    pageHeight: pages[lines.find(({ zone }) => zone === 'footer')?.occurrences[0]!.page ?? 0]!.height,
    firstNumber,
  };
}

/** How far down the headers reach. Below it begins the text, or each page would push its own over to the next. */
export function headerEnd({ header, first, even }: RunningParts): number {
  return largest([0, ...[header, first?.header, even?.header].flatMap(rows => (rows ?? []).flatMap(extent))]);
}

/** What stands on the page at this position. */
export function runningOn(index: number, { first, even, firstNumber = 1, ...usual }: RunningParts): RunningRows {
  if (index === 0 && first) return first;
  return even && (firstNumber + index) % 2 === 0 ? even : usual;
}

function rowsOf(lines: RunningLine[], pages: PageLayout[]): WordParagraph[] | undefined {
  if (!lines[0]) return undefined;
  const { width } = pages[lines[0].occurrences[0]!.page]!;
  const isText = ({ paragraph }: RunningLine) => !paragraph.rule;
  const isLevel = (line: RunningLine, [first]: RunningLine[]) =>
    isText(line) && isText(first!) && isNear(baselineOf(line), baselineOf(first!), 2);
  const rows = stretches(lines, isLevel);
  return rows.map(row => oneLine(row.map(({ paragraph }) => paragraph).sort(byLeft), width));
}

function oneLine(pieces: WordParagraph[], pageWidth: number): WordParagraph {
  const first = pieces[0]!;
  const stops = pieces.map(piece => anchorOf(piece, pageWidth));
  // A line with tab stops of its own is measured from its left end.
  if (pieces.length === 1) return first.tabs ? heldAtRight(first, first.tabs, pageWidth) : { ...first, align: stops[0]!.align };

  const needsTab = (index: number) => index > 0 || stops[0]!.align !== 'left';
  const runs = pieces.map(inOneLine).flatMap((own, index) => (needsTab(index) ? [tabBefore(own[0]!), ...own] : own));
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

function inOneLine({ lines }: WordParagraph): WordRun[] {
  const partsWords = (line: WordLine) => line !== lines.at(-1) && !/\s$/.test(lineText(line));
  return lines.flatMap(line => (partsWords(line) ? line.runs.with(-1, withSpaceBehind(line.runs.at(-1)!)) : line.runs));
}

/** What stands last ends where it did, however wide its page number gets. */
function heldAtRight(line: WordParagraph, tabs: TabStop[], pageWidth: number): WordParagraph {
  const last = tabs.at(-1)!;
  const isHeld = last.align === 'left' && isAtRight(last.x, line.bbox[2], pageWidth);
  return { ...line, align: 'left', tabs: isHeld ? [...tabs.slice(0, -1), { x: line.bbox[2], align: 'right' }] : tabs };
}

const isAtRight = (start: number, end: number, pageWidth: number) => end >= 0.6 * pageWidth && start > 0.45 * pageWidth;

function anchorOf({ bbox, tabs }: WordParagraph, pageWidth: number): TabStop {
  if (!tabs && isNear(middleX(bbox), pageWidth / 2, 0.04 * pageWidth)) return { x: pageWidth / 2, align: 'centre' };
  return !tabs && isAtRight(bbox[0], bbox[2], pageWidth) ? { x: bbox[2], align: 'right' } : { x: bbox[0], align: 'left' };
}

export function removeFrom(page: PageLayout, gone: Set<WordBlock>): void {
  for (const band of page.bands) {
    const left = band.blocks.map(block => without(gone, block));
    band.column = left.flatMap((blocks, index) => blocks.map(() => band.column[index]!));
    band.blocks = left.flat();
  }
  page.bands = page.bands.filter(band => band.blocks.length);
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
