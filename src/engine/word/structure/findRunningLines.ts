// Finds the lines that repeat at the top and bottom of the pages, drawn ones too, and the page numbers in them.
import type { PageLayout, WordBlock, WordParagraph, WordRun } from '../../../shared/word/pageLayout';
import { meet, middleX, middleY } from '../../base/boxes';
import { groupBy } from '../../base/groups';
import { best, commonest, isNear, spread } from '../../base/numbers';
import { blocksOf, isParagraph, isRowOfTexts, withMarkerAsText } from '../measures/blocks';
import { DIGIT, paragraphText, runsOf, toNumber } from '../measures/texts';

type Zone = 'header' | 'footer';

interface Occurrence {
  /** The position among the converted pages. */
  page: number;
  paragraph: WordParagraph;
  text: string;
  /** Of its page. */
  width: number;
}

export interface RunningLine {
  zone: Zone;
  /** In page order. */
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
const LONE_NUMBER = /^[^\p{L}\p{N}]*\p{Nd}+[^\p{L}\p{N}]*$/u;
const FEWEST_OCCURRENCES = 3;
/** At the foot of a letter, two pages tell it. At its head stand titles, too. */
export const SHORT_DOCUMENT = 3;
/** In points: nothing but its height tells one drawn line from another. */
const SAME_HEIGHT = 2;
/** In points: a footer may be typed anew for the pages behind a cover, and stand a little aside. */
const SAME_PLACE = 12;
/** The first page may carry the number 0, but none below. */
const LEAST_OFFSET = -1;

export const baselineOf = ({ paragraph }: RunningLine) => paragraph.lines[0]?.baseline ?? paragraph.bbox[1];
const isOdd = (page: number) => page % 2 === 0;

export function findRunningLines(pages: PageLayout[], zone: Zone): RunningLine[] {
  const candidates = pages.flatMap((layout, page) => {
    const texts = textsOf(blocksOf(layout));
    const last = best(
      texts.filter(({ rule }) => !rule),
      ({ bbox }) => bbox[1],
    );
    // Browsers print the number right below the text of a page that ends early.
    const isAtFoot = (text: WordParagraph) =>
      text.bbox[1] >= 0.85 * layout.height || (text === last && LONE_NUMBER.test(paragraphText(text)));
    return (
      texts
        .filter(text => (zone === 'header' ? text.bbox[3] <= 0.15 * layout.height : isAtFoot(text)))
        // What keeps its place on a form would vanish behind the picture of the form.
        .filter(({ lines, field, side, onPicture }) => lines.length <= 2 && !field && !(side && onPicture))
        .map(paragraph => ({ page, width: layout.width, paragraph, text: paragraphText(withMarkerAsText(paragraph)).trim() }))
        .filter(({ paragraph, text }) => text || paragraph.rule)
    );
  });
  const found = groupBy(candidates, ({ text }) => text.replace(DIGITS, '#').replace(/\s+/g, ' ').toLowerCase())
    .flatMap(atOnePlace)
    .map(group => group.filter(({ page }, index) => page !== group[index - 1]?.page))
    .flatMap(group => asRunningLine(group, pages.length, zone) ?? [])
    .sort((a, b) => baselineOf(a) - baselineOf(b));
  if (zone === 'footer') return found.filter(line => !headsTable(line, pages));
  const running = found.filter(line => !coversOthers(line, pages));
  const held = new Set(running.flatMap(({ occurrences }) => occurrences.map(({ paragraph }) => paragraph)));
  return running.filter(line => !partsTitles(line, pages, held));
}

/** The names of a board below "Board:", on each page of a letter. A table stays in the text, and its head with it. */
const headsTable = ({ occurrences }: RunningLine, pages: PageLayout[]): boolean =>
  occurrences.some(({ page, paragraph }) =>
    blocksOf(pages[page]!).some(
      block => block.type === 'table' && !isRowOfTexts(block) && middleY(block.bbox) > paragraph.bbox[3],
    ),
  );

/** A chapter's title, in whose place other pages have their own. The first page gets a header of its own. */
function coversOthers({ occurrences, paragraph, side }: RunningLine, pages: PageLayout[]): boolean {
  const own = new Set(occurrences.map(({ page }) => page));
  return pages.some(
    (layout, page) =>
      page > 0 &&
      !own.has(page) &&
      (side === 'all' || isOdd(page) === (side === 'odd')) &&
      textsOf(blocksOf(layout)).some(text => !text.rule && meet(text.bbox, paragraph.bbox)),
  );
}

/** The line below the titles of later pages: in a header, it would push down the first page, whose text begins further up. */
function partsTitles({ occurrences }: RunningLine, pages: PageLayout[], running: ReadonlySet<WordParagraph>): boolean {
  const [{ page: first, paragraph }] = occurrences as [Occurrence];
  if (!paragraph.rule || first === 0) return false;
  const isBelowText = (layout: PageLayout) =>
    textsOf(blocksOf(layout)).some(text => !running.has(text) && text.bbox[3] <= paragraph.bbox[3]);
  return isBelowText(pages[0]!) && isBelowText(pages[first]!);
}

/** Also those that stand beside a logo, or beside each other. */
export function textsOf(blocks: WordBlock[]): WordParagraph[] {
  return blocks.flatMap(block => {
    if (isParagraph(block)) return [block];
    return block.type === 'table' && isRowOfTexts(block) ? block.cells.flatMap(cell => textsOf(cell.blocks)) : [];
  });
}

/** The groups within a group whose members share an edge or their middle: page numbers may change sides. */
function atOnePlace(group: Occurrence[]): Occurrence[][] {
  if (!group[0]) return [];
  const first = group[0].paragraph.bbox;
  function isThere({ width, paragraph: { bbox, rule } }: Occurrence): boolean {
    const wider = width - group[0]!.width;
    return (
      (!rule || isNear(bbox[1], first[1], SAME_HEIGHT)) &&
      (isNear(bbox[0], first[0], SAME_PLACE) ||
        isNear(bbox[2] - wider, first[2], SAME_PLACE) ||
        isNear(middleX(bbox) - wider / 2, middleX(first), SAME_PLACE))
    );
  }
  return [group.filter(isThere), ...atOnePlace(group.filter(occurrence => !isThere(occurrence)))];
}

function asRunningLine(group: Occurrence[], pageCount: number, zone: Zone): RunningLine | undefined {
  const fewest = zone === 'footer' && pageCount <= SHORT_DOCUMENT ? 2 : FEWEST_OCCURRENCES;
  const side = sideOf(group, pageCount, fewest);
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
      const isCount = kinds.at(-1) === 'page' && countsPages(text, position);
      // It would be untrue on the pages that have no such line.
      if (isCount && pageCount + offset! > values[0]!) return undefined;
      kinds.push(isCount && values[0] === pageCount ? 'pages' : undefined);
    } else {
      const isPage = spread(shifts) === 0 && shifts[0]! >= LEAST_OFFSET && (offset ?? shifts[0]) === shifts[0];
      // Word writes no zeros in front, as the numbers of evidence have them.
      if (!isPage || written.some(own => /^0./.test(own[position]!))) return undefined;
      kinds.push('page');
      offset = shifts[0];
    }
  }
  return { zone, occurrences, paragraph: withFields(withMarkerAsText(paragraph), kinds), offset, side };
}

/** As in "Page 1 of 5" and "1/5", but not in "Page 1, version 5". */
const countsPages = (text: string, position: number) => /^\s*([/|]|\p{L}{1,5})\s*$/u.test(text.split(DIGITS)[2 * position]!);

/** It will stand on every page of its side, so it must be on two thirds of them: a chapter's title is not. */
function sideOf(occurrences: Occurrence[], pageCount: number, fewest: number): Side | undefined {
  const onOdd = occurrences.filter(({ page }) => isOdd(page)).length;
  const onEven = occurrences.length - onOdd;
  const isMost = (count: number, of: number) => 3 * count >= 2 * of;
  const [isOnOdd, isOnEven] = [isMost(onOdd, Math.ceil(pageCount / 2)), isMost(onEven, pageCount >> 1)];
  if (occurrences.length < fewest) return undefined;
  // Two of three pages tell nothing of those with odd numbers.
  if (pageCount <= SHORT_DOCUMENT && occurrences.at(-1)!.page - occurrences[0]!.page >= occurrences.length) return undefined;
  if (isOnOdd && isOnEven) return 'all';
  if (isOnOdd && onOdd >= fewest) return 'odd';
  if (isOnEven && onEven >= fewest) return 'even';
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
