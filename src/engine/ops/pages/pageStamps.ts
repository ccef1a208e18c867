// Operations on headers and footers, watermarks and backgrounds.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { clamp } from '../../../shared/clamp';
import { CANCELLED, NOTHING_TO_REMOVE } from '../../../shared/errorCodes';
import type { OnPages } from '../../../shared/operations/onPages';
import type { StampKind } from '../../../shared/operations/pageStamps';
import { ascending } from '../../../shared/pages/pageRange';
import { stampFontNeeds } from '../../../shared/pages/stampFontNeeds';
import type { EngineContext } from '../../document/context';
import type { HandlerOf, OperationRequest } from '../../document/operations';
import { withPageCopy } from '../../document/pageCopy';
import { pageLabels } from '../../pages/labels/labelTree';
import { indicesOf, indicesOrAll, pageMutation } from '../../pages/pageMutation';
import { applyStamp, newStampId } from '../../pages/stamps/applyStamp';
import { drawPreview } from '../../pages/stamps/drawPreview';
import { FontBook } from '../../pages/stamps/FontBook';
import { hidesBackground } from '../../pages/stamps/hidesBackground';
import { isOverprinted } from '../../pages/stamps/isOverprinted';
import { listStamps, removeStamps, replacedWith } from '../../pages/stamps/placedStamps';
import { validateSpec } from '../../pages/stamps/stampSpec';
import { pauseNowAndThen } from './pauseNowAndThen';

const NOUNS: Record<StampKind, string> = {
  'header-footer': 'header and footer',
  watermark: 'watermark',
  background: 'background',
};
const LARGEST_PREVIEW_SCALE = 4;

const stamp: HandlerOf<'pages.stamp'> = async (context, { docId, pageIds, spec, replaceId }) => {
  validateSpec(spec);
  const indices = ascending(indicesOrAll(context, docId, pageIds));
  const { pdf } = context.get(docId);
  const labels = pageLabels(pdf);
  const label = `${replaceId ? 'Update' : 'Add'} ${NOUNS[spec.kind]}`;
  const stampId = newStampId();
  return destroyAfter(await FontBook.prepare(pdf, stampFontNeeds(spec, labels)), fonts => {
    const result = pageMutation(context, docId, label, 'all', pdf => {
      if (replaceId) {
        const ids = replacedWith(pdf, replaceId);
        removeStamps(pdf, [...labels.keys()], { ids: [replaceId] });
        removeStamps(pdf, indices, { ids });
      }
      applyStamp(pdf, indices, spec, { labels, fonts }, stampId);
    });
    return { ...result, stampId };
  });
};

const remove: HandlerOf<'pages.removeStamps'> = (context, { docId, pageIds, ids, kind }) => {
  const indices = indicesOrAll(context, docId, pageIds);
  let removedFrom = 0;
  const result = pageMutation(context, docId, `Remove ${kind ? NOUNS[kind] : 'page stamps'}`, 'all', pdf => {
    removedFrom = removeStamps(pdf, indices, { ids, kind });
    if (removedFrom === 0) throw new Error(NOTHING_TO_REMOVE);
  });
  return { ...result, removedFrom };
};

const list: HandlerOf<'pages.listStamps'> = (context, { docId }) => {
  const pageIds = context.pages(docId).map(page => page.id);
  return listStamps(context.get(docId).pdf, pageIds);
};

type PageTest = (pdf: PDFDocument, index: number) => boolean;

async function pagesWhere(isSo: PageTest, context: EngineContext, { docId, pageIds }: OnPages, request: OperationRequest) {
  const found: number[] = [];
  for (const [position, index] of indicesOf(context, docId, pageIds).entries()) {
    if (request.cancelled()) throw new Error(CANCELLED);
    if (!context.skipBlocked(docId, index) && isSo(context.get(docId).pdf, index)) found.push(pageIds[position]!);
    await pauseNowAndThen(request, { done: position + 1, total: pageIds.length });
  }
  return found;
}

const hidingBackground: HandlerOf<'pages.hidingBackground'> = (context, args, request) =>
  pagesWhere(hidesBackground, context, args, request);

const overprinted: HandlerOf<'pages.overprinted'> = async (context, { stampId, ...args }, request) => {
  const found = await pagesWhere((pdf, index) => isOverprinted(pdf, index, stampId), context, args, request);
  // It may have been undone meanwhile.
  return listStamps(context.get(args.docId).pdf, []).some(({ id }) => id === stampId) ? found : [];
};

const preview: HandlerOf<'pages.stampPreview'> = async (context, { docId, pageId, spec, scale, replaceId, ...run }) => {
  validateSpec(spec);
  if (!(scale > 0 && scale <= LARGEST_PREVIEW_SCALE)) throw new Error('Preview scale is out of range.');
  const index = context.pageIndex(docId, pageId);
  context.assertRunnable(docId, index);
  const { pdf } = context.get(docId);
  const count = Math.max(1, Math.trunc(run.count ?? 1));
  const position = clamp(Math.trunc(run.position ?? 0), 0, count - 1);
  const labels = [pageLabels(pdf)[index]!];
  const ids = replaceId && replacedWith(pdf, replaceId);
  return destroyAfter(await FontBook.prepare(pdf, stampFontNeeds(spec, labels)), fonts =>
    withPageCopy(pdf, index, copy => {
      if (ids) removeStamps(copy, [0], { ids });
      applyStamp(copy, [0], spec, { labels, fonts, numbering: { position, count } }, 'preview');
      return drawPreview(copy, pdf, index, scale);
    }),
  );
};

export const stampOps = {
  'pages.stamp': stamp,
  'pages.removeStamps': remove,
  'pages.listStamps': list,
  'pages.hidingBackground': hidingBackground,
  'pages.overprinted': overprinted,
  'pages.stampPreview': preview,
};
