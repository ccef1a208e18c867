// Draws a page as the file of a picture.
import type { PDFDocument, PDFPage, Pixmap } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { clamp } from '../../shared/clamp';
import { MIME_OF_FORMAT, type ImageFormat, type RenderedPage, type RenderPageRequest } from '../../shared/operations/export';
import { withDrawablePage } from '../sight/readPage';
import type { EngineContext } from '../document/context';
import { layerVisibility, setLayerVisibility } from '../document/layerVisibility';

const MAX_PIXELS = 12e7;

const ENCODERS: Record<ImageFormat, (pixmap: Pixmap, quality: number) => Uint8Array> = {
  png: pixmap => pixmap.asPNG(),
  jpeg: (pixmap, quality) => pixmap.asJPEG(clamp(quality, 10, 100), false),
};

export function renderPageImage(context: EngineContext, args: RenderPageRequest): RenderedPage {
  const { docId, pageId, dpi, hiddenLayers } = args;
  if (!(dpi >= 36 && dpi <= 1200)) throw new Error('Choose a resolution between 36 and 1200 dpi.');
  return withLayersHidden(context.get(docId).pdf, hiddenLayers, () =>
    withDrawablePage(context, args, page => {
      const [left, top, right, bottom] = page.getBounds();
      if (Math.ceil(((right - left) * dpi) / 72) * Math.ceil(((bottom - top) * dpi) / 72) > MAX_PIXELS) {
        throw new Error(`Page ${context.pageIndex(docId, pageId) + 1} is too large at ${dpi} dpi. Choose a lower resolution.`);
      }
      return encode(page, args);
    }),
  );
}

function encode(page: PDFPage, { dpi, format, quality = 90 }: RenderPageRequest): RenderedPage {
  const matrix = mupdf.Matrix.scale(dpi / 72, dpi / 72);
  return destroyAfter(page.toPixmap(matrix, mupdf.ColorSpace.DeviceRGB, false, true), pixmap => {
    pixmap.setResolution(dpi, dpi);
    return {
      bytes: ENCODERS[format](pixmap, quality).buffer as ArrayBuffer,
      width: pixmap.getWidth(),
      height: pixmap.getHeight(),
      mime: MIME_OF_FORMAT[format],
    };
  });
}

function withLayersHidden<Result>(pdf: PDFDocument, hidden: number[] | undefined, work: () => Result): Result {
  if (!hidden) return work();
  const before = layerVisibility(pdf);
  try {
    setLayerVisibility(
      pdf,
      before.map((_, index) => !hidden.includes(index)),
    );
    return work();
  } finally {
    setLayerVisibility(pdf, before);
  }
}
