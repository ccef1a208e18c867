// Finds the paragraphs that break off at the foot of a page or a full column, and go on at the head of the next. In Word they are
// one, and the text flows: a break amid a sentence would stay there, and leave a page nearly blank as soon as somebody writes a
// few words more.
import type { LayoutBand, PageLayout, WordBlock, WordParagraph } from '../../../shared/word/pageLayout';
import { DEEPEST_INDENT, ENDS_SENTENCE } from '../../paragraphs/blocks';
import { emsToSpare, endOf, isPlainText, startOf } from '../layout/paragraphs/lineMeasures';
import { gutterKey, isParagraph } from '../measures/blocks';
import { neighbours } from '../measures/groups';
import { isNear, largest, smallest } from '../measures/numbers';
import { lineText, wordsIn } from '../measures/texts';

/** A column of text on a page: most pages have one. */
interface Column {
  page: PageLayout;
  band: LayoutBand;
  index: number;
  blocks: WordBlock[];
}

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
  for (const [above, below] of neighbours(columns)) {
    const [last, first] = [above.blocks.at(-1), below.blocks[0]];
    if (!last || !first || !isText(last) || !isText(first)) continue;
    const isFull = above.page.height - last.bbox[3] <= top + MOST_LEFT_FREE * first.leading;
    const shift = textEdge(above) - textEdge(below);
    if (!isFull || !mayFlow(above, below) || !goesOn(last, first, shift)) continue;
    last.continuation = { paragraph: first, shift };
    first.isContinuation = true;
  }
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
  const isAmidSentence = above.lines.length + below.lines.length > 2 || /^\p{Ll}/u.test(lineText(next));
  if (!isFull || !isAmidSentence || ENDS_SENTENCE.test(lineText(last))) return false;

  const indent = startOf(last, rtl) - startOf(next, rtl) - move;
  return above.lines.length > 1 ? isNear(indent, 0, SAME_PLACE) : indent > -SAME_PLACE && indent < DEEPEST_INDENT * size;
}
