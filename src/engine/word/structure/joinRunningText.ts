// Finds the paragraphs that break off at the foot of a page or a column, or above a figure, and go on at the head of the next or
// below it. In Word they are one, and from a full page or column the text flows: a break amid a sentence would stay there, and
// leave a page nearly blank as soon as somebody writes a few words more.
import type { Continuation, LayoutBand, PageLayout, WordBlock, WordParagraph } from '../../../shared/word/pageLayout';
import { overlap } from '../../base/boxes';
import { neighbours } from '../../base/groups';
import { isNear, largest, smallest } from '../../base/numbers';
import { DEEPEST_INDENT } from '../../paragraphs/blocks';
import { ENDS_SENTENCE } from '../../paragraphs/sentences';
import { emsToSpare, endOf, isPlainText, startOf } from '../layout/paragraphs/lineMeasures';
import { footnotesOf, gutterKey, isParagraph, noteParagraphsOf } from '../measures/blocks';
import { ENDS_IN_HYPHEN, lineText, wordsIn } from '../measures/texts';

/** A column of text on a page: most pages have one. */
interface Column {
  page: PageLayout;
  band: LayoutBand;
  index: number;
  blocks: WordBlock[];
}

/** A figure or a table, its caption, and a line above and below them. */
const MOST_BETWEEN = 4;
const BEGINS_SMALL = /^\p{Ll}/u;
/** In points. */
const SAME_PLACE = 1.5;
/** Fewer are a label or a title. */
const LEAST_WORDS = 5;
/** In leadings. A column that ends further above the margin that the page has at the top would in Word run on below its end. */
const MOST_LEFT_FREE = 4;

/** Changes the paragraphs. */
export function joinRunningText(pages: PageLayout[]): void {
  const columns = pages.flatMap(columnsOf);
  const top = smallest(columns.flatMap(({ blocks }) => blocks.filter(isText)).map(({ bbox }) => bbox[1]));
  for (const { blocks } of columns) joinAroundFigures(blocks);
  for (const [above, below] of pages.flatMap(footnotesOf).flatMap(({ paragraphs }) => neighbours(paragraphs)))
    if (goesOn(above, below, 0)) join(above, below);
  for (const [above, below] of neighbours(columns)) {
    const [last, first] = [above.blocks.at(-1), below.blocks[0]];
    // What has gone above a figure can't take the next column's text there too.
    if (!last || !first || !isText(last) || !isText(first) || last.isContinuation) continue;
    const isFull = footOf(above, top) - last.bbox[3] <= MOST_LEFT_FREE * first.leading;
    const shift = textEdge(above) - textEdge(below);
    const flows = isFull && mayFlow(above, below);
    if ((!flows && !mayBreakWithin(last, first, above, below)) || !goesOn(last, first, shift)) continue;
    join(last, first, { shift, ...(!flows && { breaksColumn: true }) });
  }
}

function join(above: WordParagraph, below: WordParagraph, how: Omit<Continuation, 'paragraph'> = { shift: 0 }): void {
  above.continuation = { paragraph: below, ...how };
  below.isContinuation = true;
}

/** `margin` is as high as the page's. */
function footOf({ page, band, index }: Column, margin: number): number {
  const [left, right] = band.columns[index]!;
  const notes = noteParagraphsOf(page).filter(({ bbox }) => overlap(bbox[0], bbox[2], left, right) > 0);
  return smallest([page.height - margin, ...notes.map(({ bbox }) => bbox[1])]);
}

/** In Word, a figure or a table that parts a sentence stands below the paragraph. A formula is a part of its sentence. */
function joinAroundFigures(blocks: WordBlock[]): void {
  blocks.forEach((above, index) => {
    // A single line may be a table's title.
    if (!isText(above) || above.lines.length < 2) return;
    const isNext = (block: WordBlock) =>
      isText(block) && wordsIn(block) >= LEAST_WORDS && BEGINS_SMALL.test(lineText(block.lines[0]!)) && goesOn(above, block, 0);
    const next = blocks.slice(index + 1, index + 2 + MOST_BETWEEN).findIndex(isNext);
    const between = blocks.slice(index + 1, index + 1 + next);
    const mayMove = (block: WordBlock) => (isParagraph(block) ? !block.side : !block.float && !holdsFormula(block));
    if (next < 1 || between.every(isParagraph) || !between.every(mayMove)) return;
    join(above, blocks[index + 1 + next] as WordParagraph);
  });
}

const holdsFormula = (block: WordBlock): boolean =>
  block.type === 'picture'
    ? block.formula !== undefined
    : block.type === 'table' && block.cells.some(cell => cell.blocks.some(holdsFormula));

/** Where the column has room left or something below it, the paragraph goes on behind a column's break. */
function mayBreakWithin(last: WordParagraph, first: WordParagraph, above: Column, { band }: Column): boolean {
  const isAtHead = first.bbox[1] - band.top < first.leading / 2;
  return above.band === band && band.breaks && isAtHead && !ENDS_IN_HYPHEN.test(lineText(last.lines.at(-1)!));
}

function columnsOf(page: PageLayout): Column[] {
  return page.bands.flatMap(band =>
    band.columns.map((_, index) => ({ page, band, index, blocks: band.blocks.filter((_, at) => band.column[at] === index) })),
  );
}

/** What has its place on a page would go to the one before, together with the text that it hangs on. */
function mayFlow({ page, band }: Column, below: Column): boolean {
  const next = below.page;
  // Word would make columns with something below them equally high.
  if (page === next) return band === below.band && band === page.bands.at(-1);
  const isPinned = (block: WordBlock) => (isParagraph(block) ? block.side : block.float);
  const isFree = !next.ground && !next.overlays && !next.scanned && !next.bands.some(({ blocks }) => blocks.some(isPinned));
  const isSamePaper = isNear(page.width, next.width, 1) && isNear(page.height, next.height, 1);
  return isFree && isSamePaper && gutterKey(band.columns) === gutterKey(below.band.columns);
}

const isText = (block: WordBlock): block is WordParagraph =>
  isParagraph(block) && isPlainText(block) && !block.side && !block.tabs && !block.entry && !block.invisible;

/** Where the lines of a column begin, and in text that reads from the right, its other edge. The pages of a book take turns. */
function textEdge({ blocks }: Column): number {
  const texts = blocks.filter(isText);
  const { rtl } = texts[0]!;
  return (rtl ? -1 : 1) * smallest(texts.flatMap(({ lines }) => lines.map(line => startOf(line, rtl))));
}

function goesOn(above: WordParagraph, below: WordParagraph, shift: number): boolean {
  const { rtl, size } = above;
  if (below.marker || below.rtl !== rtl || wordsIn(above) < LEAST_WORDS) return false;
  if (below.font !== above.font || below.bold !== above.bold || !isNear(below.size, size, 0.03 * size)) return false;

  const [last, next] = [above.lines.at(-1)!, below.lines[0]!];
  const move = rtl ? -shift : shift;
  const end = largest([...above.lines.map(line => endOf(line, rtl)), ...below.lines.map(line => endOf(line, rtl) + move)]);
  const isFull = (emsToSpare(end - endOf(last, rtl), last, next) ?? 0) <= 0;
  // Two single lines show nothing of the column's width.
  const isAmidSentence = above.lines.length + below.lines.length > 2 || BEGINS_SMALL.test(lineText(next));
  if (!isFull || !isAmidSentence || ENDS_SENTENCE.test(lineText(last))) return false;

  const indent = startOf(last, rtl) - startOf(next, rtl) - move;
  return above.lines.length > 1 ? isNear(indent, 0, SAME_PLACE) : indent > -SAME_PLACE && indent < DEEPEST_INDENT * size;
}
