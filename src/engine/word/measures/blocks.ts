// Questions about the blocks of a page, and the ways through them.
import type {
  Box,
  PageLayout,
  Span,
  WordBlock,
  WordLine,
  WordParagraph,
  WordPicture,
  WordTable,
} from '../../../shared/word/pageLayout';
import { union } from '../../base/geometry';
import { isNear } from '../../base/numbers';
import { runsOf } from './texts';

/** The share of a paragraph's leading that lies above the baseline. */
export const ASCENT = 0.8;

/** In points: what text keeps free at the sides of a picture. */
export const WRAP_DISTANCE = 6;

export const isParagraph = (block: WordBlock): block is WordParagraph => block.type === 'paragraph';
export const blocksOf = (page: PageLayout) => page.bands.flatMap(band => band.blocks);
export const paragraphsInCells = ({ cells }: Pick<WordTable, 'cells'>) => paragraphsIn(cells.flatMap(cell => cell.blocks));
export const paragraphsOf = (page: PageLayout) => paragraphsIn(blocksOf(page));

/** Those to which the page's text refers. */
export const footnotesOf = (page: PageLayout) =>
  paragraphsOf(page)
    .flatMap(runsOf)
    .flatMap(({ footnote }) => footnote ?? []);
export const noteParagraphsOf = (page: PageLayout) => footnotesOf(page).flatMap(({ paragraphs }) => paragraphs);

/** Within lines of text. */
export const picturesInText = (page: PageLayout): WordPicture[] =>
  paragraphsOf(page)
    .flatMap(runsOf)
    .flatMap(({ shows }) => shows?.picture ?? []);

/** Those that are pictures, also within lines of text. */
export const formulasOf = (page: PageLayout): WordPicture[] =>
  [...picturesIn(blocksOf(page)), ...picturesInText(page)].filter(({ formula }) => formula);

export function picturesIn(blocks: WordBlock[]): WordPicture[] {
  return blocks.flatMap(block => {
    if (block.type === 'table') return picturesIn(block.cells.flatMap(cell => cell.blocks));
    return block.type === 'picture' ? block : [];
  });
}

/** A table that does no more than hold things side by side. */
export const isRowOfTexts = ({ ruled, ys }: WordTable) => !ruled && ys.length === 2;

/** In reading order, those in cells too. */
export function paragraphsIn(blocks: WordBlock[]): WordParagraph[] {
  return blocks.flatMap(block => (block.type === 'table' ? paragraphsInCells(block) : isParagraph(block) ? [block] : []));
}

/** The blocks with what `change` makes of each paragraph, of those in cells too. */
export function withParagraphs(blocks: WordBlock[], change: (paragraph: WordParagraph) => WordParagraph): WordBlock[] {
  return blocks.map(block => {
    if (block.type !== 'table') return isParagraph(block) ? change(block) : block;
    return { ...block, cells: block.cells.map(cell => ({ ...cell, blocks: withParagraphs(cell.blocks, change) })) };
  });
}

/** Word's columns stay the same as long as this does. */
export const gutterKey = (columns: readonly Span[]) => columns.flat().slice(1, -1).map(Math.round).join();

/** The same bytes in the same place. */
export function isSamePicture(a: Pick<WordPicture, 'bbox' | 'data'>, b: Pick<WordPicture, 'bbox' | 'data'>): boolean {
  const [one, other] = [new Uint8Array(a.data), new Uint8Array(b.data)];
  const isThere = a.bbox.every((edge, side) => isNear(edge, b.bbox[side]!, 1));
  return isThere && one.length === other.length && one.every((byte, index) => byte === other[index]);
}

/** The room without which a block cannot be set: a single line needs only its letters' size, whatever its leading. */
export function leastBox(block: WordBlock): Box {
  const isSingle = isParagraph(block) && block.lines.length === 1;
  const [top, bottom] = extent(isSingle ? { ...block, leading: block.size } : block);
  const [left, , right] = isParagraph(block) ? withMarkerAsText(block).bbox : block.bbox;
  return [left, top, right, bottom];
}

/** The room that a block takes in Word's flow of text. */
export function extent(block: WordBlock): [top: number, bottom: number] {
  if (!isParagraph(block) || block.rule || !block.lines.length) return [block.bbox[1], block.bbox[3]];
  const { lines, leading } = block;
  return [lines[0]!.baseline - leading * ASCENT, lines.at(-1)!.baseline + leading * (1 - ASCENT)];
}

/** For a paragraph whose number or bullet no numbering writes. One that stood apart from the text joins its first line. */
export function withMarkerAsText(paragraph: WordParagraph): WordParagraph {
  const { marker, rtl, lines } = paragraph;
  const plain = { ...paragraph, marker: undefined, list: undefined };
  const [first] = lines;
  if (!marker || marker.strip !== undefined || !first?.runs[0]) return plain;

  const [x0, x1] = rtl ? [marker.textX, marker.x] : [marker.x, marker.textX];
  const { font, lineHeight, size, bold, italic, color } = first.runs[0];
  const sign = { text: `${marker.text} `, font, lineHeight, size, bold, italic, color, rtl, x0, x1 };
  const bbox: Box = union(first.bbox, [x0, first.bbox[1], x1, first.bbox[3]]);
  const line: WordLine = { ...first, bbox, runs: [sign, ...first.runs] };
  return { ...plain, bbox: union(paragraph.bbox, bbox), lines: lines.with(0, line) };
}
