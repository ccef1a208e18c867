// What a page keeps of each text box that we wrote, so that it is found again with the same frame and settings.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import type { Alignment, TextDirection } from '../../shared/text/paragraphs';
import { SOFT_END } from '../../shared/text/softEnds';
import { concat, IDENTITY, transformRect, union, type Matrix, type Rect } from '../base/geometry';
import { entries, get, textOf } from '../base/pdfObjects';
import { TEXT_BOXES_KEY } from '../content/changing/ownMarks';
import { statedBoxes } from '../content/interpretPage';
import { basisFor } from './layoutBasis';
import type { StoodPlaces, WrittenDirections } from './rows';
import type { PageParagraph } from './runs';

/** Stored as JSON. Its rectangles are in the layout space of its turn. */
export interface TextBoxMeta {
  /** Left out when 0. */
  turn?: number;
  bbox: Rect;
  /** Where the paragraph stood before it was first set anew. */
  stood?: Rect;
  leading: number;
  hangingIndent?: number;
  numberStop?: number;
  alignment: Alignment;
  /** Older files don't tell it. */
  direction?: TextDirection;
  /** As it was typed. */
  text: string;
  autoWidth: boolean;
}

/** It comes from the file, so any member may be anything. */
export type StoredBox = Partial<Record<keyof TextBoxMeta, unknown>>;

const LONGEST_ENTRY = 1_000_000;
export const WIDEST_FRAME = 100_000;
const DIVIDES = /\p{L}[-\u00ad\u2010]$/u;
const TURNS = [0, 1, 2, 3];
const ALIGNMENTS: Alignment[] = ['left', 'right', 'centre', 'justified'];

/** By tag. Entries that can't be read are left out. */
export function storedBoxes(pdf: PDFDocument, index: number): Map<string, StoredBox> {
  const boxes = new Map<string, StoredBox>();
  for (const [tag, entry] of entries(get(pdf.findPage(index), TEXT_BOXES_KEY))) {
    const json = textOf(entry);
    const box: unknown = json.length < LONGEST_ENTRY && attempt(() => JSON.parse(json));
    if (typeof box === 'object' && box !== null) boxes.set(tag, box);
  }
  return boxes;
}

/** Without a box, the tag's entry goes. The dictionary is made anew, since a duplicated page may share it. */
export function storeBox(pdf: PDFDocument, index: number, tag: string, box: StoredBox | undefined): void {
  const page = pdf.findPage(index);
  const kept = entries(get(page, TEXT_BOXES_KEY)).filter(([key]) => key !== tag);
  const all: [string, PDFObject][] = box ? [...kept, [tag, pdf.newString(JSON.stringify(box))]] : kept;
  if (all.length > 0) page.put(TEXT_BOXES_KEY, Object.fromEntries(all));
  else page.delete(TEXT_BOXES_KEY);
}

/**
 * Frames count from a corner of the crop box. This keeps them around their text while the page gets other boxes.
 * `matrix` tells how the content has been shifted and scaled, in user space.
 */
export function keepStoredBoxes(pdf: PDFDocument, index: number, matrix: Matrix, changePageBoxes: () => void): void {
  const space = () => ({ ...statedBoxes(pdf.findPage(index)), userToPage: IDENTITY });
  const before = space();
  changePageBoxes();
  for (const [tag, box] of storedBoxes(pdf, index)) {
    const turn = TURNS.find(candidate => isOfTurn(box, candidate));
    if (turn === undefined) continue;
    const change = concat(concat(basisFor(before, turn).layoutToUser, matrix), basisFor(space(), turn).userToLayout);
    storeBox(pdf, index, tag, movedBox(box, change));
  }
}

function movedBox(box: StoredBox, matrix: Matrix): StoredBox {
  const frame = (value: unknown) => (isFrame(value) ? transformRect(value, matrix) : undefined);
  const length = (value: unknown) => (isNumber(value) ? value * matrix[0] : undefined);
  return {
    ...box,
    bbox: frame(box.bbox),
    stood: frame(box.stood),
    leading: length(box.leading),
    hangingIndent: length(box.hangingIndent),
    numberStop: length(box.numberStop),
  };
}

export function stoodPlaces(boxes: Map<string, StoredBox>, turn: number): StoodPlaces {
  return new Map([...boxes].flatMap(([tag, box]) => (isOfTurn(box, turn) && isFrame(box.stood) ? [[tag, box.stood]] : [])));
}

export function writtenDirections(boxes: Map<string, StoredBox>): WrittenDirections {
  return new Map(
    [...boxes].flatMap(([tag, { direction }]) => (direction === 'ltr' || direction === 'rtl' ? [[tag, direction]] : [])),
  );
}

/** The paragraph stays as it was detected when the entry tells of another text or turn. */
export function withStoredFrame(paragraph: PageParagraph, box: StoredBox, turn: number): PageParagraph {
  const { bbox, leading, hangingIndent, numberStop } = box;
  const text = typeof box.text === 'string' ? withHyphensOf(paragraph, box.text) : undefined;
  if (text === undefined || !isOfTurn(box, turn) || !isFrame(bbox)) return paragraph;
  const width = bbox[2] - bbox[0];
  if (width === 0 || width > WIDEST_FRAME) return paragraph;
  return {
    ...paragraph,
    layoutBBox: bbox,
    bbox: union(paragraph.bbox, transformRect(bbox, paragraph.layoutToPage)),
    text,
    autoWidth: box.autoWidth === true,
    alignment: ALIGNMENTS.find(alignment => alignment === box.alignment) ?? paragraph.alignment,
    ...(isNumber(leading) && leading > 0 && { leading }),
    ...(isNumber(hangingIndent) && hangingIndent >= 0 && hangingIndent < width && { hangingIndent }),
    ...(isNumber(numberStop) && numberStop > 0 && numberStop < width && { numberStop }),
  };
}

/** The text as it was typed, with the hyphens that are still drawn in its words. Nothing when another text is drawn. */
function withHyphensOf({ lines }: PageParagraph, typed: string): string | undefined {
  const drawn = lines.map(line => line.text.replace(/\s/g, ''));
  let [text, at] = ['', 0];
  for (const [index, line] of drawn.entries()) {
    for (let place = 0; place < line.length; place++) {
      while (/\s/.test(typed[at] ?? '')) text += typed[at++];
      const endsLine = place === line.length - 1 && index < drawn.length - 1;
      if (typed[at] === line[place]) text += typed[at++];
      else if (DIVIDES.test(line.slice(0, place + 1))) text += line[place]! + (endsLine ? SOFT_END : '');
      else return undefined;
    }
  }
  return /\S/.test(typed.slice(at)) ? undefined : text + typed.slice(at);
}

const isOfTurn = (box: StoredBox, turn: number) => (box.turn ?? 0) === turn;
const isNumber = (value: unknown): value is number => Number.isFinite(value);

function isFrame(value: unknown): value is Rect {
  return Array.isArray(value) && value.length === 4 && value.every(isNumber) && value[2]! >= value[0]! && value[3]! > value[1]!;
}
