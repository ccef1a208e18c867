// Walks the pages band by band, and places every block at the distance that it had from the one above.
import { clamp } from '../../../shared/clamp';
import type { LayoutBand, PageLayout, Span, WordBlock, WordPicture, WordTable } from '../../../shared/word/pageLayout';
import { meet, overlapY } from '../../base/boxes';
import { largest, smallest } from '../../base/numbers';
import { blocksOf, extent, gutterKey, isParagraph } from '../measures/blocks';
import { bottomAfter, HAIRLINE, squeezed } from './heights';
import { SLACK, type SectionGeometry } from './pageGeometry';
import { filler, sideNote, spacer, writeBlock } from './paragraphs';
import type { Section } from './sections';
import { writeTable } from './tables';
import type { Area, BlockExtras, Place, Writer } from './writer';

/** The outer columns reach to the margins: not every word processor lets those change in the middle of a page. */
function areasOf(columns: Span[], [left, right]: Span): Area[] {
  if (columns.length === 1) return [{ left, right }];
  return columns.map((used, index) => ({
    left: index === 0 ? left : used[0],
    right: index === columns.length - 1 ? right : used[1],
    used,
  }));
}

/**
 * The space goes before their section, after its last text: inside, word processors differ on whether it counts for one
 * column or for all. 0 for a band of one column.
 */
function gapAboveColumns({ columns, blocks }: LayoutBand, cursor: number): number {
  const inFlow = blocks.filter(block => block.type === 'paragraph' || !block.float);
  const gap = smallest(inFlow.map(block => extent(block)[0])) - cursor;
  return columns.length > 1 && gap > 2 && gap < Infinity ? gap : 0;
}

/** Of a gap: what it gives to the foot of a page that is full, unless it is as low as between paragraphs. */
const MOST_GIVEN = 1 / 3;
/** In points. */
const LOWEST_GIVING = 18;
/** Of a table's row: lower ones are alike, and to be filled in. */
const LOWEST_BLANK_FOOT = 60;

/** With the paragraph that it continues. */
const isWritten = (block: WordBlock) => isParagraph(block) && block.isContinuation === true;

/** Of a line that ends at the right, some word processors let the picture hide the beginning that it holds beside it. */
const fromLeft = <Block extends WordBlock>(block: Block): Block =>
  isParagraph(block) && block.lines.length === 1 && block.align === 'right' && !block.rtl ? { ...block, align: 'left' } : block;

export class Body {
  readonly sections: Section[] = [];
  /** Both wait for the next element that is written. */
  private needsPageBreak = false;
  private unanchored: WordPicture[] = [];
  /** In points: how much nearer the page's blocks should still move, and from where on they may. */
  private lacking = 0;
  private movesFrom = 0;
  private pageWidth = 0;
  /** Nothing on the page stands below its foot. */
  private last?: WordBlock;

  constructor(private readonly writer: Writer) {}

  addPage(page: PageLayout, geometry: SectionGeometry): void {
    const { left, right, top } = geometry.margins;
    this.pageWidth = geometry.width;
    const between: Span = [left, geometry.width - right];
    const blank: LayoutBand = { columns: [between], blocks: [], column: [], breaks: false, top, bottom: top };
    this.unanchored = [...(page.ground ?? []), ...(page.overlays ?? [])];
    const blocks = blocksOf(page);
    this.lacking = SLACK.wanted - (geometry.height - geometry.margins.bottom - largest(blocks.map(block => extent(block)[1])));
    // What keeps its place on the page must still lie behind its text, or beside it, as the box for an answer does.
    const beside = blocks.filter(block => block.type !== 'paragraph' && block.float);
    const moving = blocks.filter(block => !beside.includes(block));
    const kept = [
      ...this.unanchored.filter(({ bbox }) => moving.some(block => meet(block.bbox, bbox))),
      ...beside.filter(({ bbox }) => moving.some(block => overlapY(block.bbox, bbox) > 0)),
    ];
    this.movesFrom = largest([0, ...kept.map(({ bbox }) => bbox[3])]);
    this.last = page.bands.at(-1)?.columns.length === 1 ? blocks.at(-1) : undefined;

    let cursor = top;
    (page.bands.length ? page.bands : [blank]).forEach((band, index, bands) => {
      const areas = areasOf(band.columns, between);
      const columns = areas.length > 1 ? areas.map(({ left, right }): Span => [left, right]) : undefined;
      if (columns && index > 0) cursor = this.spaceAboveColumns(band, cursor);
      const [first] = band.blocks;
      this.enterSection(geometry, columns, index === 0 && !(first && isWritten(first)));
      cursor = this.addBand(band, areas, cursor, bands[index + 1]);
    });
  }

  private get children(): Section['children'] {
    return this.sections.at(-1)!.children;
  }

  private enterSection(geometry: SectionGeometry, columns: Span[] | undefined, startsPage: boolean): void {
    const open = this.sections.at(-1);
    if (open?.geometry === geometry && gutterKey(open.columns ?? []) === gutterKey(columns ?? []))
      this.needsPageBreak = startsPage;
    else this.sections.push({ geometry, columns, type: open && (startsPage ? 'nextPage' : 'continuous'), children: [] });
  }

  /** For what could not hold it itself, see `addBand`. */
  private spaceAboveColumns(band: LayoutBand, cursor: number): number {
    const gap = gapAboveColumns(band, cursor);
    if (gap) this.children.push(spacer(this.writer, {}, gap));
    return cursor + gap;
  }

  /** Answers how far down the band reaches. */
  private addBand({ blocks, column, breaks }: LayoutBand, areas: Area[], top: number, next?: LayoutBand): number {
    let cursor = top;
    let lowest = top;
    const boxes = blocks.flatMap(block => (block.type === 'table' && block.float ? [block.bbox] : []));
    if (areas.length > 1 && !isWritten(blocks[0]!)) cursor = this.fillAbove(blocks[0]!, cursor);
    blocks.forEach((block, index) => {
      const startsColumn = column[index] !== (column[index - 1] ?? 0);
      if (startsColumn) cursor = top;
      if (startsColumn && breaks && !isWritten(block)) cursor += this.breakColumn();
      const following = index === blocks.length - 1 && areas.length === 1 ? next : undefined;
      // What keeps its place needs no room in the flow.
      const fitting = isParagraph(block) && block.side ? block : squeezed(block, cursor);
      cursor = this.addBlock(fitting, { ...(areas[column[index]!] ?? areas.at(-1)!), boxes }, cursor, following);
      lowest = Math.max(lowest, cursor);
    });
    // A framed paragraph stands on the page of the one that follows it.
    const last = blocks.at(-1);
    const endsInFrame = last && isParagraph(last) && last.side;
    if (!last || endsInFrame || this.unanchored.length) this.children.push(spacer(this.writer, this.takeExtras()));
    return lowest;
  }

  /** Answers where the block may start. */
  private fillAbove(block: WordBlock, cursor: number): number {
    const gap = extent(block)[0] - cursor;
    if (gap <= 2 || (block.type !== 'paragraph' && block.float)) return cursor;
    this.children.push(filler(this.writer, this.takeExtras(), gap));
    return cursor + gap;
  }

  /** In a paragraph of text, Word would leave the space above it, and a whole line, in the column before. Answers its height. */
  private breakColumn(): number {
    this.children.push(spacer(this.writer, { columnBreak: true }));
    return HAIRLINE;
  }

  /** Answers the bottom of what now stands in the flow. */
  private addBlock(block: WordBlock, area: Area, cursor: number, next?: LayoutBand): number {
    const { writer, children } = this;
    if (isWritten(block)) return extent(block)[1];
    if (block.type === 'picture' && block.float) {
      this.unanchored.push(block);
      return cursor;
    }
    if (block.type === 'paragraph' && block.side) {
      // A page break on a framed paragraph would not move the text beside it, and its pictures would be shut in the frame.
      if (this.needsPageBreak || this.unanchored.length) children.push(spacer(writer, this.takeExtras()));
      children.push(sideNote(writer, block, this.pageWidth));
      return cursor;
    }

    if (block.type === 'table' && block.float) {
      if (this.needsPageBreak || this.unanchored.length) children.push(spacer(writer, this.takeExtras()));
      children.push(writeTable(writer, block, area));
      return cursor;
    }

    // On a paragraph that reads from the right, some word processors measure a picture's place from there.
    if (isParagraph(block) && block.rtl && this.unanchored.length && !this.unanchored.some(({ float }) => float)) {
      children.push(spacer(writer, this.takeExtras()));
      cursor += HAIRLINE;
    }
    const gap = extent(block)[0] - cursor;
    const place = { area, before: area.used ? gap : this.narrowed(gap, cursor), ...this.takeExtras() };
    if (block.type === 'table') this.addTable(block, place, cursor);
    else if (block.type === 'picture' && block.page)
      children.push(spacer(writer, { ...place, anchored: [...place.anchored, block] }));
    else {
      const after = next && block.type === 'paragraph' && !block.rule ? gapAboveColumns(next, bottomAfter(cursor, block)) : 0;
      const holdsFloat = place.anchored.some(({ float }) => float);
      children.push(writeBlock(writer, holdsFloat ? fromLeft(block) : block, { ...place, after }));
      return bottomAfter(cursor, block) + after;
    }
    return bottomAfter(cursor, block);
  }

  /** A table can carry nothing, and two that touch would become one. At the head of a section, some begin a page with it. */
  private addTable(table: WordTable, place: Place, top: number): void {
    const { writer, children } = this;
    const carriesExtras = place.pageBreak || place.anchored?.length;
    const followsColumns = !children.length && this.sections.at(-1)!.type === 'continuous';
    if (carriesExtras || followsColumns || place.before > 2 || children.at(-1) instanceof writer.docx.Table)
      children.push(spacer(writer, place, place.before));
    const takeFrom = (blank: number, isLast: boolean) => {
      if (isLast && table === this.last) return clamp(this.lacking, 0, blank);
      return blank < LOWEST_BLANK_FOOT ? 0 : blank - this.narrowed(blank, top);
    };
    children.push(writeTable(writer, table, place.area, takeFrom));
  }

  private narrowed(gap: number, top: number): number {
    const given = gap < LOWEST_GIVING || top < this.movesFrom ? 0 : clamp(this.lacking, 0, gap * MOST_GIVEN);
    this.lacking -= given;
    return gap - given;
  }

  private takeExtras(): Required<Omit<BlockExtras, 'columnBreak'>> {
    const extras = { pageBreak: this.needsPageBreak, anchored: this.unanchored };
    this.needsPageBreak = false;
    this.unanchored = [];
    return extras;
  }
}
