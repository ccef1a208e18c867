// Where a page has ink, and how much: its margins, and whether it is blank.
import type { PDFDocument, PDFPage } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import { TEXT_OPTIONS } from '../../../mupdf/readText';
import type { BlankCandidate, Margins } from '../../../shared/operations/pages';
import type { Rect } from '../../base/geometry';
import { sizeOf } from './pageBoxes';

/** Pixels a point, and the grey below which a pixel is ink. The search for blank pages overlooks the tint of scanned paper. */
const FOR_MARGINS = { scale: 0.5, paper: 245 };
const FOR_BLANKS = { scale: 0.25, paper: 230 };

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

export function inspectBlank(pdf: PDFDocument, index: number): Omit<BlankCandidate, 'pageId'> {
  return destroyAfter(pdf.loadPage(index), page => ({
    index,
    ink: inkOf(page, FOR_BLANKS).share,
    hasText: destroyAfter(page.toStructuredText(TEXT_OPTIONS), text => /\S/.test(text.asText())),
    annotations: countAnnotations(page),
  }));
}

/** Each handle would keep the page loaded. */
function countAnnotations(page: PDFPage): number {
  const annotations = page.getAnnotations();
  for (const annotation of annotations) annotation.destroy();
  return annotations.length;
}

/** With annotations and form fields. */
function inkOf(page: PDFPage, { scale, paper }: typeof FOR_MARGINS): Ink {
  return destroyAfter(page.toPixmap(mupdf.Matrix.scale(scale, scale), mupdf.ColorSpace.DeviceGray, false, true), pixmap => {
    const [width, height, stride] = [pixmap.getWidth(), pixmap.getHeight(), pixmap.getStride()];
    const greys = pixmap.getPixels();
    let [count, left, top, right, bottom] = [0, width, height, 0, 0];
    for (let y = 0; y < height; y++) {
      for (let x = 0; x < width; x++) {
        if (greys[y * stride + x]! >= paper) continue;
        count++;
        left = Math.min(left, x);
        right = Math.max(right, x + 1);
        top = Math.min(top, y);
        bottom = y + 1;
      }
    }
    if (count === 0) return { share: 0 };
    return { share: count / (width * height), box: [left / scale, top / scale, right / scale, bottom / scale] };
  });
}
