// Reads one page without changing it: its picture, its text, its links.
import type { PDFPage, Rect } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { copyPicture, drawAndTake, drawRecorded, recordPage, type Take } from '../../mupdf/drawing/draw';
import { anyLacksLetters } from '../../mupdf/fonts/standIns';
import { mupdf } from '../../mupdf/library';
import { links } from '../../mupdf/objects/navigation';
import { messageOf, NOT_SHOWN } from '../../shared/errorCodes';
import type { LinkInfo, OnPage, PageText, RenderArgs, RenderResult } from '../../shared/operations/core';
import type { EngineContext } from '../document/context';
import { withLayersForPaper } from '../document/layerVisibility';
import { LACKING_LETTERS } from './lackingLetters';
import { TEXT_ON_INK } from './textOnInk';

const LARGEST_FACTOR = 64;
const UNDECODABLE_PAGE =
  /brotli compression not enabled|failed to decode|cannot decode|unknown filter|unknown compression|jpx|jbig2/i;

export function renderPage(context: EngineContext, args: RenderArgs): RenderResult {
  const start = performance.now();
  return { ...render(context, args, copyPicture), ...gapsOf(context, args), elapsedMs: performance.now() - start };
}

/** Pixels that no cache will keep go straight into their bitmap: copying them first costs as much as drawing a page of text. */
export async function renderForWindow(context: EngineContext, args: RenderArgs): Promise<RenderResult> {
  if (args.cache !== false || typeof createImageBitmap !== 'function') return renderPage(context, args);
  const start = performance.now();
  const bitmap = await render(context, args, ({ pixels, width, height }) =>
    createImageBitmap(new ImageData(pixels, width, height)),
  );
  const gaps = gapsOf(context, args);
  return { bitmap, width: bitmap.width, height: bitmap.height, ...gaps, elapsedMs: performance.now() - start };
}

const gapsOf = (context: EngineContext, { docId, pageId }: OnPage) =>
  anyLacksLetters() ? context.reading(docId, context.pageIndex(docId, pageId), LACKING_LETTERS) : {};

function render<Result>(context: EngineContext, args: RenderArgs, take: Take<Result>): Result {
  const factor = args.scale * (args.dpr || 1);
  if (!(factor > 0 && factor <= LARGEST_FACTOR)) throw new Error('Zoom is out of range.');
  return withDrawablePage(context, args, page => drawPage(context, page, factor, args, take));
}

/** Data that MuPDF can't decode makes the page one that is not shown. */
export function withDrawablePage<Result>(context: EngineContext, args: OnPage, draw: (page: PDFPage) => Result): Result {
  try {
    return withPage(context, args, draw);
  } catch (error) {
    if (!UNDECODABLE_PAGE.test(messageOf(error))) throw error;
    throw new Error(`${NOT_SHOWN}:${args.pageId} ${messageOf(error).slice(0, 120)}`, { cause: error });
  }
}

export function pageText(context: EngineContext, args: OnPage): PageText {
  const { lines } = context.reading(args.docId, context.pageIndex(args.docId, args.pageId), TEXT_ON_INK);
  return { text: lines.map(({ text }) => `${text}\n`).join(''), lines };
}

export function pageLinks(context: EngineContext, args: OnPage): LinkInfo[] {
  const { pdf } = context.get(args.docId);
  return withPage(context, args, links).map(link => {
    const page = link.external ? -1 : (attempt(() => pdf.resolveLink(link.uri)) ?? -1);
    return page >= 0 ? { ...link, page } : link;
  });
}

function drawPage<Result>(context: EngineContext, page: PDFPage, factor: number, args: RenderArgs, take: Take<Result>): Result {
  const { docId, pageId, rect, annots = true, forms = true, printed = false } = args;
  const { pdf, displayLists } = context.get(docId);
  const matrix = mupdf.Matrix.scale(factor, factor);
  const overlays = { annots, forms, printed };
  const drawn = <T>(draw: () => T): T => (printed ? withLayersForPaper(pdf, draw) : draw());
  if (!rect) return drawn(() => drawAndTake(page, matrix, overlays, take));
  const list = displayLists.obtain(`${pageId} ${annots} ${forms} ${printed}`, () => drawn(() => recordPage(page, overlays)));
  return drawRecorded(list, matrix, rect.map(edge => edge * factor) as Rect, take);
}

function withPage<Result>(context: EngineContext, { docId, pageId }: OnPage, read: (page: PDFPage) => Result): Result {
  const index = context.pageIndex(docId, pageId);
  return destroyAfter(context.get(docId).pdf.loadPage(index), page => {
    context.assertRunnable(docId, index);
    return read(page);
  });
}
