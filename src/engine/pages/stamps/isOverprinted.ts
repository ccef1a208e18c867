// Whether a header or footer lies on something that the page shows there already, such as its old number, or close to other text; or on
// a ground on which it can hardly be read.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { drawInk, type InkPicture } from '../../../mupdf/drawing/drawnInk';
import { colouredChars, type ColouredChar } from '../../../mupdf/text/told/lines';
import type { Rect } from '../../../shared/pageSpaces';
import { area, expand, intersect } from '../../base/geometry';
import { ContentsEditor, stampIdOf } from '../../content/changing/stampedContents';
import { withPageCopy } from '../../document/pageCopy';

/** Pixels a point. */
const SCALE = 2;
/** In heights of the letters. */
const DIGIT_HEIGHT = 0.7;
const WIDEST_SPACE = 1;
/** In text sizes: two lines of one text have more room between them. */
const CLOSEST_TEXT = 0.35;
/** Of 255. */
const LEAST_CONTRAST = 64;
/** Of the pixels behind a line's letters. With less, what stands beside them only touches them. */
const LEAST_INK = 0.02;

export function isOverprinted(pdf: PDFDocument, index: number, stampId: string): boolean {
  return withPageCopy(pdf, index, copy => {
    const page = copy.findPage(0);
    const editor = new ContentsEditor(copy);
    const { behind, own, front } = editor.read(page);
    const isStamp = (stream: PDFObject) => stampIdOf(stream) === stampId;
    editor.write(page, { behind: [], own: [], front: front.filter(isStamp) });
    const lines = linesOf(copy);
    if (!lines.length) return false;

    editor.write(page, { behind, own, front: front.filter(stream => !isStamp(stream)) });
    const boxes = lines.flat().map(boxOf);
    const side = (at: number, furthest: typeof Math.min) => furthest(...boxes.map(box => box[at]!));
    const bounds: Rect<'shown'> = [side(0, Math.min), side(1, Math.min), side(2, Math.max), side(3, Math.max)];
    const below = destroyAfter(copy.loadPage(0), page => drawInk(page, { scale: SCALE, bounds, withText: true }));
    const others = linesOf(copy).flat().map(boxOf);
    const isCloseToText = (char: ColouredChar) => {
      const around = expand(boxOf(char), CLOSEST_TEXT * char.size);
      return others.some(other => area(intersect(other, around)) > 0);
    };
    return lines.some(line => line.some(isCloseToText) || liesOnInk(line, below));
  });
}

/** The letters of the page, from one wide gap to the next. */
function linesOf(pdf: PDFDocument): ColouredChar[][] {
  const chars = destroyAfter(pdf.loadPage(0), page => destroyAfter(page.toStructuredText('preserve-whitespace'), colouredChars));
  const lines: ColouredChar[][] = [];
  for (const char of chars.filter(({ c }) => c.trim())) {
    const [[x, y], last] = [char.origin, lines.at(-1)?.at(-1)];
    const isNext = last && y === last.origin[1] && Math.abs(x - last.quad[2]) < WIDEST_SPACE * char.size;
    if (isNext) lines.at(-1)!.push(char);
    else lines.push([char]);
  }
  return lines;
}

function boxOf({ quad: [x0, , x1], origin: [, y], size }: ColouredChar): Rect<'shown'> {
  return [Math.min(x0, x1), y - DIGIT_HEIGHT * size, Math.max(x0, x1), y];
}

function liesOnInk(line: ColouredChar[], { pixels, width, scale, origin: [left, top] }: InkPicture): boolean {
  const behind = line.flatMap(char => {
    const [x0, y0, x1, y1] = boxOf(char).map(edge => Math.round(edge * scale)) as Rect<'shown'>;
    const rows = Array.from({ length: y1 - y0 }, (_, row) => (y0 + row - top) * width - left);
    return rows.flatMap(row => [...pixels.subarray(row + x0, row + x1)]);
  });
  if (!behind.length) return false;
  const ground = behind.sort((a, b) => a - b)[behind.length >> 1]!;
  const [red, green, blue] = line[0]!.color;
  const isOff = (grey: number) => Math.abs(grey - ground) >= LEAST_CONTRAST;
  return !isOff(255 * (0.3 * red + 0.59 * green + 0.11 * blue)) || behind.filter(isOff).length > LEAST_INK * behind.length;
}
