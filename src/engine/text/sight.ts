// What a person sees of a page's text: asked of what the PDF library draws, not of the page model from which corrections are planned.
import type { DisplayList, PDFDocument } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { recordPage } from '../../mupdf/drawing/draw';
import { drawInk, type InkPicture } from '../../mupdf/drawing/drawnInk';
import { extractedLines } from '../../mupdf/text/told/lines';
import type { TextLine } from '../../shared/operations/core';
import { area, bounds as boundsOf, expand, intersect, type Point, type Rect } from '../base/geometry';
import { RIGHT_TO_LEFT } from '../base/scripts';
import type { Reading } from '../document/readings';

export interface Sight {
  lines: TextLine[];
  /** As the eye parts them, whatever blanks are drawn there. */
  words: SeenWord[];
  picture: InkPicture;
  /** The same without the text, for who has asked for it. */
  ground?: InkPicture;
}

export interface SeenWord {
  text: string;
  /** Where its baseline lies, across the line. */
  place: number;
}

export interface SeenLetter {
  text: string;
  /** What most letters fill: between the baseline and the top of a small one. */
  body: Rect;
}

interface Look {
  /** The part of the page that is drawn; all of it unless given. */
  bounds?: Rect;
  /** Pixels for each point. */
  scale?: number;
  withGround?: boolean;
  /** How the page looked: a line beside the `bounds` that still stands where it stood isn't read again. */
  before?: Sight;
}

/** In text sizes: letters that stand further apart belong to two words. */
const WORD_GAP = 0.1;
/** In text sizes: how high small letters are. */
const LOW_LETTER = 0.45;
/** Of its length: a line that rises more runs at an angle, as a watermark does. */
const TILTED = 0.1;
/** Of 255. */
const SAME_GREY = 8;
const MOST_PIXELS = 2e6;
const BYTES_OF_LETTER = 200;

export const PAGE_SIGHT: Reading<Sight> = {
  name: 'sight',
  of: 'content',
  kept: 'work',
  sizeOf: ({ lines, picture }) =>
    lines.reduce((sum, { chars }) => sum + chars.length, 0) * BYTES_OF_LETTER + picture.pixels.length,
  make: ({ pdf, index }) => sightOf(pdf, index),
};

export function sightOf(pdf: PDFDocument, index: number, { bounds, scale = 1, withGround = false, before }: Look = {}): Sight {
  return destroyAfter(pdf.loadPage(index), page =>
    destroyAfter(recordPage(page, { annots: false, forms: false }), list => {
      const draw = (withText: boolean) => drawInk(list, { scale, mostPixels: MOST_PIXELS, bounds, withText });
      return { ...seenText(list, linesOf(before, bounds)), picture: draw(true), ...(withGround && { ground: draw(false) }) };
    }),
  );
}

type KnownLines = ReadonlyMap<string, TextLine>;

/** By their boxes, those outside of a part of the page. */
function linesOf(sight: Sight | undefined, part: Rect | undefined): KnownLines {
  const lines = (part && sight?.lines.filter(({ bbox }) => area(intersect(bbox, part)) === 0)) ?? [];
  return new Map(lines.map(line => [line.bbox.join(), line]));
}

function seenText(list: DisplayList, known: KnownLines): Pick<Sight, 'lines' | 'words'> {
  const text = list.toStructuredText('preserve-whitespace,ignore-actualtext,inhibit-spaces');
  const unchanged: TextLine[] = [];
  const isNew = (bbox: Rect) => {
    const line = known.get(bbox.join());
    if (line) unchanged.push(line);
    return !line;
  };
  const read = destroyAfter(text, extracted => extractedLines(extracted, isNew)).flat();
  const lines = [...read, ...unchanged];
  const words: SeenWord[] = [];
  for (const { chars, direction } of lines) {
    const [dx, dy] = direction;
    let last: [start: number, end: number] | undefined;
    for (const { c, quad, size, origin } of chars) {
      if (!c.trim()) continue;
      const [start, end] = [quad[0] * dx + quad[1] * dy, quad[2] * dx + quad[3] * dy];
      // One that stands far before the last letter begins anew, too; but those of Hebrew and Arabic stand before it within a word.
      const goesBack = last && (RIGHT_TO_LEFT.test(c) ? last[0] - end > WORD_GAP * size : start < last[1] - size);
      if (!last || start - last[1] > WORD_GAP * size || goesBack)
        words.push({ text: '', place: origin[1] * dx - origin[0] * dy });
      words.at(-1)!.text += c;
      last = [start, end];
    }
  }
  return { lines, words };
}

/** That can be seen in a part of the page. */
export function lettersIn({ lines }: Sight, part: Rect): SeenLetter[] {
  const letters: SeenLetter[] = [];
  for (const { chars, bbox, direction } of lines) {
    const [dx, dy] = direction;
    const isTilted = Math.min(Math.abs(dx), Math.abs(dy)) > TILTED;
    if (isTilted || !chars.length || area(intersect(expand(bbox, chars[0]!.size), part)) === 0) continue;
    for (const { c, quad, size, origin, isInvisible } of chars) {
      if (!c.trim() || isInvisible) continue;
      const [along, up] = [(quad[2] - quad[0]) * dx + (quad[3] - quad[1]) * dy, LOW_LETTER * size];
      const corner: Point = [origin[0] + along * dx + up * dy, origin[1] + along * dy - up * dx];
      const body = boundsOf([origin, corner]);
      if (area(intersect(body, part)) > 0) letters.push({ text: c, body });
    }
  }
  return letters;
}

/** The part of the page that a picture shows. */
export const sheetOf = ({ origin: [left, top], width, height, scale }: InkPicture): Rect => [
  left / scale,
  top / scale,
  (left + width) / scale,
  (top + height) / scale,
];

/** Whether a drawn part of a page looks as it does in another picture of all of it; or only so much of that part. */
export function isSamePicture(part: InkPicture, whole: InkPicture, box?: Rect): boolean {
  const { pixels, width, height, scale, origin } = part;
  const [left, top] = [origin[0] - whole.origin[0], origin[1] - whole.origin[1]];
  const [x0, y0, x1, y1] = box
    ? [0, 1, 2, 3].map(side => (side < 2 ? Math.floor : Math.ceil)(box[side]! * scale) - origin[side % 2]!)
    : [0, 0, width, height];
  for (let y = Math.max(0, y0!); y < Math.min(height, y1!); y++) {
    for (let x = Math.max(0, x0!); x < Math.min(width, x1!); x++) {
      const other = whole.pixels[(y + top) * whole.width + x + left]!;
      if (Math.abs(pixels[y * width + x]! - other) > SAME_GREY) return false;
    }
  }
  return true;
}
