// Operations on pages.
import { attempt } from '../../mupdf/attempt';
import type { HandlerOf, OperationTable } from '../document/operations';
import { fingerprint, viewSeed } from '../pages/fingerprint';
import { cropBox, inPoints, mediaBox, pageRotation } from '../pages/geometry/pageBoxes';
import { pageLabels, readLabelRanges, writeLabelRanges } from '../pages/labels/labelTree';
import { pageMutation } from '../pages/pageMutation';
import { renderPage } from '../sight/readPage';
import { geometryOps } from './pages/pageGeometry';
import { stampOps } from './pages/pageStamps';
import { structureOps } from './pages/pageStructure';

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

const boxes: HandlerOf<'pages.boxes'> = (context, { docId, pageIds }) => {
  const { pdf } = context.get(docId);
  const labels = pageLabels(pdf);
  const chosen = pageIds && new Set(pageIds);
  const pages = context.pages(docId).filter(({ id }) => chosen?.has(id) ?? true);
  return pages.map(({ id, index }) => {
    const page = pdf.findPage(index);
    const inWindow = { mediaBox: inPoints(mediaBox(page), page), cropBox: inPoints(cropBox(page), page) };
    return { id, index, label: labels[index]!, rotation: pageRotation(page), ...inWindow };
  });
};

const getLabels: HandlerOf<'pages.getLabels'> = (context, { docId }) => {
  const { pdf } = context.get(docId);
  return { ranges: readLabelRanges(pdf), labels: pageLabels(pdf) };
};

const setLabels: HandlerOf<'pages.setLabels'> = (context, { docId, ranges }) => {
  return pageMutation(context, docId, 'Edit page labels', 'all', pdf => writeLabelRanges(pdf, ranges));
};

export const namespace = 'pages';
export const ops: OperationTable<typeof namespace> = {
  ...structureOps,
  ...geometryOps,
  ...stampOps,
  'pages.fingerprints': fingerprints,
  'pages.thumbnail': thumbnail,
  'pages.boxes': boxes,
  'pages.getLabels': getLabels,
  'pages.setLabels': setLabels,
};
