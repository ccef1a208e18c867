// Where a page has ink, and how much: its margins, and whether it is blank.
import type { PDFDocument, PDFPage } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import { TEXT_OPTIONS } from '../../../mupdf/text/readText';
import type { BlankCandidate, Margins } from '../../../shared/operations/pages';
import type { Rect } from '../../base/geometry';
import { sizeOf } from './pageBoxes';

/** Pixels a point, and the grey below which a pixel is ink. The search for blank pages overlooks the tint of scanned paper. */
const FOR_MARGINS = { scale: 0.5, paper: 245 };
const FOR_BLANKS = { scale: 0.25, paper: 230 };
/** In pixels. Letters of a page number are smaller. */
const LEAST_STROKE = 12;
/** Handwriting is looked for at a pixel a point, since a page full of pencil is white at a quarter; on plans at this many pixels. */
const LONGEST_FOR_WRITING = 2000;

type Look = typeof FOR_MARGINS;

interface Ink {
  /** Of all pixels, from 0 to 1. */
  share: number;
  /** In points from the upper left corner. None without ink. */
  box?: Rect;
}

/** Null for a page without ink. */
export function detectMargins(pdf: PDFDocument, index: number, padding: number): Margins | null {
  return destroyAfter(pdf.loadPage(index), page => {
    const { box } = inkOf(page, FOR_MARGINS);
    if (!box) return null;
    const [width, height] = sizeOf(page.getBounds());
    const margin = (free: number) => Math.max(0, Math.round((free - padding) * 10) / 10);
    return { left: margin(box[0]), top: margin(box[1]), right: margin(width - box[2]), bottom: margin(height - box[3]) };
  });
}

export function inspectBlank(pdf: PDFDocument, index: number): Omit<BlankCandidate, 'pageId' | 'hasWriting'> {
  return destroyAfter(pdf.loadPage(index), page => ({
    index,
    ink: inkOf(page, FOR_BLANKS).share,
    hasText: destroyAfter(page.toStructuredText(TEXT_OPTIONS), text => /\S/.test(text.asText())),
    annotations: countAnnotations(page),
  }));
}

/** Whether a scan may show handwriting, such as a signature: strokes, unlike dust, punched holes and the shadows at the edges. */
export function looksWrittenOn(pdf: PDFDocument, index: number): boolean {
  return destroyAfter(pdf.loadPage(index), page => {
    const scale = Math.min(1, LONGEST_FOR_WRITING / Math.max(...sizeOf(page.getBounds())));
    return withGreys(page, { ...FOR_BLANKS, scale }, hasStrokes);
  });
}

/** Each handle would keep the page loaded. */
function countAnnotations(page: PDFPage): number {
  const annotations = page.getAnnotations();
  for (const annotation of annotations) annotation.destroy();
  return annotations.length;
}

function inkOf(page: PDFPage, look: Look): Ink {
  return withGreys(page, look, (isInk, width, height) => {
    let [count, left, top, right, bottom] = [0, width, height, 0, 0];
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        if (!isInk(x, y)) continue;
        count++;
        left = Math.min(left, x);
        right = Math.max(right, x + 1);
        top = Math.min(top, y);
        bottom = y + 1;
      }
    }
    if (count === 0) return { share: 0 };
    const box = [left, top, right, bottom].map(side => side / look.scale) as Rect;
    return { share: count / (width * height), box };
  });
}

type IsInk = (x: number, y: number) => boolean;

/** With annotations and form fields. */
function withGreys<Result>(
  page: PDFPage,
  { scale, paper }: Look,
  read: (isInk: IsInk, width: number, height: number) => Result,
): Result {
  return destroyAfter(page.toPixmap(mupdf.Matrix.scale(scale, scale), mupdf.ColorSpace.DeviceGray, false, true), pixmap => {
    const [greys, stride] = [pixmap.getPixels(), pixmap.getStride()];
    return read((x, y) => greys[y * stride + x]! < paper, pixmap.getWidth(), pixmap.getHeight());
  });
}

/** A mark is ink that hangs together. */
function hasStrokes(isInk: IsInk, width: number, height: number): boolean {
  const seen = new Uint8Array(width * height);
  const isNew = (x: number, y: number) => !seen[y * width + x] && isInk(x, y);

  function isStroke(startX: number, startY: number): boolean {
    const places = [[startX, startY]];
    seen[startY * width + startX] = 1;
    let [left, right, bottom] = [startX, startX, startY];
    for (const [x, y] of places as [number, number][]) {
      [left, right, bottom] = [Math.min(left, x), Math.max(right, x), Math.max(bottom, y)];
      for (let nextY = Math.max(0, y - 1); nextY <= Math.min(height - 1, y + 1); nextY++) {
        for (let nextX = Math.max(0, x - 1); nextX <= Math.min(width - 1, x + 1); nextX++) {
          if (!isNew(nextX, nextY)) continue;
          seen[nextY * width + nextX] = 1;
          places.push([nextX, nextY]);
        }
      }
    }
    if (left === 0 || startY === 0 || right === width - 1 || bottom === height - 1) return false;
    const [across, down] = [right - left + 1, bottom - startY + 1];
    const isLarge = Math.max(across, down) >= LEAST_STROKE && Math.min(across, down) >= LEAST_STROKE / 3;
    return isLarge && places.length < (across * down) / 2;
  }

  for (let y = 0; y < height; y++) for (let x = 0; x < width; x++) if (isNew(x, y) && isStroke(x, y)) return true;
  return false;
}
