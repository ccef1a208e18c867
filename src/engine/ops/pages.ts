// Operations on pages.
import { attempt } from '../../mupdf/attempt';
import { renderPage } from '../core/readPage';
import { fingerprint, viewSeed } from '../pages/fingerprint';
import type { HandlerOf, OperationTable } from '../document/operations';

const fingerprints: HandlerOf<'pages.fingerprints'> = (context, { docId, pageIds }) => {
  const { pdf } = context.get(docId);
  const seed = viewSeed(pdf);
  const found: Record<number, string> = {};
  for (const pageId of pageIds) {
    const page = attempt(() => pdf.findPage(context.pageIndex(docId, pageId)));
    if (page) found[pageId] = fingerprint(page, seed);
  }
  return found;
};

const thumbnail: HandlerOf<'pages.thumbnail'> = (context, { docId, pageId, scale, annots, forms }) => {
  const { pixels, width, height } = renderPage(context, { docId, pageId, scale, dpr: 1, annots, forms });
  const { pdf } = context.get(docId);
  const page = pdf.findPage(context.pageIndex(docId, pageId));
  return { pixels: pixels!, width, height, fingerprint: fingerprint(page, viewSeed(pdf)) };
};

export const namespace = 'pages';
export const ops: Partial<OperationTable<typeof namespace>> = {
  'pages.fingerprints': fingerprints,
  'pages.thumbnail': thumbnail,
};
