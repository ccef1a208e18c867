// Gathers the items into lists with levels, whose numbering goes on across paragraphs, pages and interruptions.
import type { ListMarker, PageLayout, WordBlock, WordParagraph } from '../../../shared/word/pageLayout';
import { groupBy } from '../../base/groups';
import { isNear } from '../../base/numbers';
import { blocksOf, isParagraph } from '../measures/blocks';

export interface ListLevel extends Pick<ListMarker, 'kind' | 'text' | 'format' | 'pattern' | 'x' | 'textX'> {
  start: number;
}

export interface ShapedList {
  id: number;
  levels: ListLevel[];
}

/** A list, and how far it has counted. */
interface Counting {
  list: ShapedList;
  /** The last value on each level. */
  values: number[];
  /** Of the latest item. */
  textX: number;
}

const MOST_LEVELS = 9;

const valueOf = (marker: ListMarker) => marker.value ?? 1;

/** Word would set the sign apart from the middle, and out of a narrow cell. */
const isCentredWithSign = ({ align, marker }: WordParagraph) => align === 'centre' && marker?.strip !== undefined;

/** A level has one sign: a cross among ticks needs another list. */
function fits(level: ListLevel, { kind, text, format, pattern }: ListMarker): boolean {
  const isAlike = level.format === format && level.pattern === pattern;
  return level.kind === kind && (kind === 'bullet' ? level.text === text : isAlike);
}

/** Numbers that end at one place begin at several: the texts behind them line up. */
function standsAt(level: ListLevel, marker: ListMarker): boolean {
  return isNear(level.x, marker.x, 4) || (fits(level, marker) && isNear(level.textX, marker.textX, 1));
}

function levelOf(marker: ListMarker): ListLevel {
  const { kind, text, format, pattern, x, textX } = marker;
  return { kind, text, format, pattern, x, textX, start: valueOf(marker) };
}

function countsOn({ list, values }: Counting, depth: number, marker: ListMarker): boolean {
  const level = list.levels[depth]!;
  return standsAt(level, marker) && fits(level, marker) && values[depth] === valueOf(marker) - 1;
}

/** Gives each item its place. A table's cell holds lists of its own. */
export function lists(pages: PageLayout[]): ShapedList[] {
  const gatherer = new ListGatherer();
  function read(block: WordBlock): void {
    // A side note is written without numbering, and stands outside the text that it interrupts.
    if (isParagraph(block) && !block.side && !block.isContinuation) gatherer.read(block);
    if (block.type !== 'table') return;
    for (const cell of block.cells) {
      gatherer.endList();
      cell.blocks.forEach(read);
    }
    gatherer.endList();
  }
  pages.flatMap(blocksOf).forEach(read);
  gatherer.releaseStrays();
  return gatherer.lists;
}

class ListGatherer {
  readonly lists: ShapedList[] = [];
  private readonly items: WordParagraph[] = [];
  private open?: Counting;
  private readonly ended: Counting[] = [];

  read(paragraph: WordParagraph): void {
    if (!paragraph.marker || isCentredWithSign(paragraph)) {
      if (!this.continuesItem(paragraph)) this.endList();
      return;
    }
    const marker = (paragraph.marker = this.chooseReading(paragraph.marker));
    const level = this.levelInOpenList(marker, paragraph.rtl);
    if (level === undefined) {
      this.endList();
      this.open = this.takeUpAgain(marker) ?? this.startList(marker);
    }
    const open = this.open!;
    open.values.length = level ?? 0;
    open.values.push(valueOf(marker));
    open.textX = marker.textX;
    paragraph.list = { id: open.list.id, level: level ?? 0 };
    this.items.push(paragraph);
  }

  /** A number that neither begins a count nor has its neighbour beside it counts nothing: it stays text. */
  releaseStrays(): void {
    for (const items of groupBy(this.items, ({ list }) => `${list!.id} ${list!.level}`)) {
      const values = items.map(({ marker }) => (marker!.kind === 'number' ? valueOf(marker!) : 1));
      const isStray = (value: number, index: number) =>
        value !== 1 && values[index - 1] !== value - 1 && values[index + 1] !== value + 1;
      items.forEach((item, index) => isStray(values[index]!, index) && delete item.list);
    }
  }

  endList(): void {
    if (this.open) this.ended.push(this.open);
    this.open = undefined;
  }

  private continuesItem({ heading, lines, bbox, rtl }: WordParagraph): boolean {
    return this.open !== undefined && !heading && lines.length > 0 && isNear(bbox[rtl ? 2 : 0], this.open.textX, 3);
  }

  /** "i." after "h." is a letter. */
  private chooseReading({ alt, ...plain }: ListMarker): ListMarker {
    if (!alt) return plain;
    const all = this.open ? [this.open, ...this.ended] : this.ended;
    const continuesList = (marker: ListMarker) =>
      all.some(counting => counting.list.levels.some((_, depth) => countsOn(counting, depth, marker)));
    const other = { ...plain, ...alt };
    return !continuesList(plain) && continuesList(other) ? other : plain;
  }

  /** An item joins only where Word would count to its own number. One that stands deeper than all adds a level. */
  private levelInOpenList(marker: ListMarker, rtl: boolean): number | undefined {
    if (!this.open) return undefined;
    const { list, values } = this.open;
    let depth = list.levels.findIndex(level => standsAt(level, marker));
    if (depth < 0) {
      const deeper = (marker.x - list.levels.at(-1)!.x) * (rtl ? -1 : 1);
      if (deeper < 0 || list.levels.length >= MOST_LEVELS) return undefined;
      depth = list.levels.push(levelOf(marker)) - 1;
    }
    const level = list.levels[depth]!;
    const counted = values[depth] === undefined ? level.start : values[depth]! + 1;
    return fits(level, marker) && (marker.kind === 'bullet' || valueOf(marker) === counted) ? depth : undefined;
  }

  private takeUpAgain(marker: ListMarker): Counting | undefined {
    const index = valueOf(marker) > 1 ? this.ended.findLastIndex(counting => countsOn(counting, 0, marker)) : -1;
    return index < 0 ? undefined : this.ended.splice(index, 1)[0];
  }

  private startList(marker: ListMarker): Counting {
    const list = { id: this.lists.length + 1, levels: [levelOf(marker)] };
    this.lists.push(list);
    return { list, values: [], textX: marker.textX };
  }
}
