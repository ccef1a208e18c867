// Whether a page covers what lies behind its content: scans, and what browsers and mail programs print, paint their sheet, mostly white.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import { withPageCopy } from '../../document/pageCopy';
import { removeStamps } from './placedStamps';

/** Pixels a point. */
const SCALE = 0.1;
const OPAQUE = 250;
const CHANNELS = 4;

export function hidesBackground(pdf: PDFDocument, index: number): boolean {
  return withPageCopy(pdf, index, copy => {
    removeStamps(copy, [0], { kind: 'background' });
    return destroyAfter(copy.loadPage(0), page =>
      destroyAfter(page.toPixmap(mupdf.Matrix.scale(SCALE, SCALE), mupdf.ColorSpace.DeviceRGB, true, false), pixmap => {
        const pixels = pixmap.getPixels();
        let covered = 0;
        for (let alpha = CHANNELS - 1; alpha < pixels.length; alpha += CHANNELS) if (pixels[alpha]! >= OPAQUE) covered++;
        return covered * CHANNELS > pixels.length / 2;
      }),
    );
  });
}
