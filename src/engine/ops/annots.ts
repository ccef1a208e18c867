// Operations on comments.
import type { PDFObject, PDFPage } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import type { OpResult } from '../../shared/documents';
import { NOTHING_TO_FLATTEN } from '../../shared/errorCodes';
import type { AnnotationType } from '../../shared/operations/annots';
import type { OnPage } from '../../shared/operations/core';
import { annotId, findAnnot, hiddenLayers, isFillSign, withPage } from '../annots/annotations';
import { patchAnnot, transformAnnot } from '../annots/changeAnnot';
import { addReply, createAnnot } from '../annots/createAnnot';
import { bakeAnnotations } from '../annots/flattenAnnots';
import { listAnnots } from '../annots/listAnnots';
import { assertOnPage, deleteAnnots, replaceAnnot } from '../annots/removeAnnots';
import type { EngineContext } from '../document/context';
import type { HandlerOf, OperationTable } from '../document/operations';

const LABELS: Record<AnnotationType, string> = {
  Highlight: 'Add highlight',
  Underline: 'Add underline',
  StrikeOut: 'Add strike-through',
  Squiggly: 'Add squiggly underline',
  Text: 'Add sticky note',
  FreeText: 'Add text box',
  Square: 'Add rectangle',
  Circle: 'Add ellipse',
  Line: 'Add line',
  PolyLine: 'Add polyline',
  Polygon: 'Add polygon',
  Ink: 'Add drawing',
  Stamp: 'Add stamp',
};

function changePage(context: EngineContext, { docId, pageId }: OnPage, label: string, change: (page: PDFPage) => void): OpResult {
  const index = context.pageIndex(docId, pageId);
  return context.mutate(docId, label, [pageId], pdf => withPage(pdf, index, change));
}

const list: HandlerOf<'annots.list'> = (context, { docId, pageId }) => {
  const { pdf, revision } = context.get(docId);
  const pages = pageId === undefined ? context.pages(docId) : [context.pageInfo(docId, context.pageIndex(docId, pageId))];
  const layers = hiddenLayers(pdf);
  return { revision, items: pages.flatMap(page => attempt(() => listAnnots(pdf, page, layers)) ?? []) };
};

const create: HandlerOf<'annots.create'> = (context, args) => {
  const { spec, replaces, label = LABELS[spec.type] ?? 'Add comment' } = args;
  let id = 0;
  const result = changePage(context, args, label, page => {
    if (replaces !== undefined) assertOnPage(page, [replaces]);
    const annot = createAnnot(page, spec);
    id = annotId(annot);
    if (replaces !== undefined) replaceAnnot(page.getObject(), replaces, annot.getObject());
  });
  return { ...result, annotId: id };
};

const update: HandlerOf<'annots.update'> = (context, args) =>
  changePage(context, args, args.label ?? 'Edit comment', page => patchAnnot(page, findAnnot(page, args.id), args.patch));

const transform: HandlerOf<'annots.transform'> = (context, args) =>
  changePage(context, args, args.label ?? 'Move comment', page => {
    for (const id of new Set(args.ids)) transformAnnot(page, findAnnot(page, id), args.matrix);
  });

const remove: HandlerOf<'annots.delete'> = (context, { docId, items, label }) => {
  const pageIds = [...new Set(items.map(item => item.pageId))];
  let deleted = 0;
  const result = context.mutate(docId, label ?? (items.length > 1 ? 'Delete comments' : 'Delete comment'), pageIds, pdf => {
    for (const pageId of pageIds) {
      const index = context.pageIndex(docId, pageId);
      const ids = items.filter(item => item.pageId === pageId).map(item => item.id);
      withPage(pdf, index, page => assertOnPage(page, ids));
      deleted += deleteAnnots(pdf.findPage(index), ids);
    }
  });
  return { ...result, deleted };
};

const reply: HandlerOf<'annots.reply'> = (context, args) => {
  const { parentId, contents, author } = args;
  if (!contents.trim()) throw new Error('Write a reply first.');
  let id = 0;
  const result = changePage(context, args, 'Reply to comment', page => {
    id = annotId(addReply(page, findAnnot(page, parentId), contents, author));
  });
  return { ...result, annotId: id };
};

const flatten: HandlerOf<'annots.flatten'> = (context, { docId, scope, items = [] }) => {
  const selected = new Set(items.map(item => item.id));
  const scopes = {
    'fill-sign': { label: 'Flatten signatures into the page', choose: isFillSign },
    selected: { label: 'Flatten selected comments', choose: (comment: PDFObject) => selected.has(comment.asIndirect()) },
    comments: { label: 'Flatten comments', choose: (comment: PDFObject) => !isFillSign(comment) },
  };
  const { label, choose } = scopes[scope] ?? scopes.comments;
  let baked = 0;
  const result = context.mutate(docId, label, 'all', pdf => {
    baked = bakeAnnotations(pdf, choose);
    if (!baked) throw new Error(NOTHING_TO_FLATTEN);
  });
  return { ...result, baked };
};

export const namespace = 'annots';
export const ops: OperationTable<typeof namespace> = {
  'annots.list': list,
  'annots.create': create,
  'annots.update': update,
  'annots.transform': transform,
  'annots.delete': remove,
  'annots.reply': reply,
  'annots.flatten': flatten,
};
