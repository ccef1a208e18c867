// Operations on the size of pages and on where their ink lies.
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { CANCELLED } from '../../../shared/errorCodes';
import type { BlankCandidate, Margins } from '../../../shared/operations/pages';
import { ascending } from '../../../shared/pages/pageRange';
import { BoxFonts } from '../../annots/drawing/BoxFonts';
import { undrawnTexts } from '../../annots/flattenAnnots';
import type { HandlerOf } from '../../document/operations';
import { fieldsOf, textsIn } from '../../forms/fieldTree';
import { cropFromMargins, cropPages } from '../../pages/geometry/crop';
import { detectMargins, inspectBlank, looksWrittenOn } from '../../pages/geometry/ink';
import { resizePages } from '../../pages/geometry/resize';
import { nUp } from '../../pages/geometry/sheets';
import { indicesOf, indicesOrAll, pageMutation, stepLabel } from '../../pages/pageMutation';
import { pauseNowAndThen } from './pauseNowAndThen';

const crop: HandlerOf<'pages.crop'> = (context, { docId, pageIds, margins, marginsByPage, removeContent = false }) => {
  const indices = indicesOf(context, docId, pageIds);
  if (!margins && !marginsByPage) throw new Error('Set the crop margins.');
  const crops = indices.map((index, position) => {
    const own = marginsByPage?.[pageIds[position]!] ?? margins;
    if (!own) throw new Error('Set the crop margins for every page.');
    return { index, box: cropFromMargins(context.get(docId).pdf.findPage(index), own) };
  });
  return pageMutation(context, docId, stepLabel('Crop', crops.length), pageIds, pdf => cropPages(pdf, crops, removeContent));
};

const findMargins: HandlerOf<'pages.detectMargins'> = async (context, { docId, pageIds, padding = 6 }, request) => {
  const found: Record<number, Margins | null> = {};
  for (const [position, index] of indicesOf(context, docId, pageIds).entries()) {
    if (request.cancelled()) throw new Error(CANCELLED);
    found[pageIds[position]!] = context.skipBlocked(docId, index) ? null : detectMargins(context.get(docId).pdf, index, padding);
    await pauseNowAndThen(request, { done: position + 1, total: pageIds.length });
  }
  return found;
};

const resize: HandlerOf<'pages.resize'> = (context, { docId, pageIds, size, sizeByPage, mode = 'fit' }) => {
  const targets = indicesOf(context, docId, pageIds).map((index, position) => {
    const own = sizeByPage?.[pageIds[position]!] ?? size;
    if (!own) throw new Error('Set the size for every page.');
    return { index, size: own };
  });
  return pageMutation(context, docId, stepLabel('Resize', targets.length), pageIds, pdf => resizePages(pdf, targets, mode));
};

const nup: HandlerOf<'pages.nup'> = async (context, { docId, pageIds, ...options }) => {
  const { pdf } = context.get(docId);
  const indices = ascending(indicesOrAll(context, docId, pageIds));
  return destroyAfter(await BoxFonts.prepare([...textsIn(fieldsOf(pdf)), ...undrawnTexts(pdf)]), fonts =>
    nUp(pdf, indices, options, fonts),
  );
};

const findBlank: HandlerOf<'pages.findBlank'> = async (context, { docId, pageIds, maxInk = 0.004 }, request) => {
  const pages = context.pages(docId);
  const chosen = new Set(pageIds);
  const found: BlankCandidate[] = [];
  for (const { id, index } of pages.filter(page => chosen.size === 0 || chosen.has(page.id))) {
    if (request.cancelled()) throw new Error(CANCELLED);
    if (context.skipBlocked(docId, index)) continue;
    const page = inspectBlank(context.get(docId).pdf, index);
    if (page.ink <= maxInk && !page.hasText && page.annotations === 0)
      found.push({ ...page, pageId: id, hasWriting: looksWrittenOn(context.get(docId).pdf, index) });
    await pauseNowAndThen(request, { done: index + 1, total: pages.length });
  }
  return found;
};

export const geometryOps = {
  'pages.crop': crop,
  'pages.detectMargins': findMargins,
  'pages.resize': resize,
  'pages.nup': nup,
  'pages.findBlank': findBlank,
};
