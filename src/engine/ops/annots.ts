// Operations on comments.
import type { PDFObject, PDFPage } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { claimedPdfA } from '../../mupdf/saving/save';
import type { OpResult } from '../../shared/documents';
import { NOTHING_TO_FLATTEN } from '../../shared/errorCodes';
import type { AnnotationType } from '../../shared/operations/annots';
import type { OnPage } from '../../shared/operations/core';
import { annotId, findAnnot, isFillSign, withPage } from '../annots/annotations';
import { patchAnnot, transformAnnot } from '../annots/changeAnnot';
import { addReply, createAnnot } from '../annots/createAnnot';
import { BoxFonts } from '../annots/drawing/BoxFonts';
import { bakeAnnotations, undrawnTexts, type Flattened } from '../annots/flattenAnnots';
import { listAnnots } from '../annots/listAnnots';
import { assertOnPage, deleteAnnots, replaceAnnot } from '../annots/removeAnnots';
import { get, textOf } from '../base/pdfObjects';
import type { EngineContext } from '../document/context';
import { hiddenLayers } from '../document/layerVisibility';
import type { HandlerOf, OperationTable } from '../document/operations';

/**
 * The Record type makes the compiler ask for an entry per annotation type. These are default step
 * names: create uses one only when the caller sends no label.
 */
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

/** `texts` are those that the change may draw, beside what the comments with these `ids` hold. */
async function changePage(
  context: EngineContext,
  { docId, pageId }: OnPage,
  label: string,
  { ids = [], texts = [] }: { ids?: number[]; texts?: (string | undefined)[] },
  change: (page: PDFPage, fonts: BoxFonts) => void,
): Promise<OpResult> {
  // The page id is turned into the position that withPage needs.
  const index = context.pageIndex(docId, pageId);
  const { pdf } = context.get(docId);
  // An id is the object number of the comment, so its present text can be read without loading the
  // page. Comments with no text give undefined, which the next line filters out together with
  // missing new texts.
  const held = ids.map(id => textOf(get(pdf.newIndirect(id), 'Contents')));
  const drawn = [...texts, ...held].filter(text => text !== undefined);
  // The fonts have to be ready before the mutation begins, because preparing them is awaited while
  // the change itself runs in a synchronous callback. The second argument is true when the
  // document claims some level of PDF/A.
  return destroyAfter(await BoxFonts.prepare(drawn, claimedPdfA(pdf) > 0), fonts =>
    context.mutateOverlays(docId, label, [pageId], () => withPage(pdf, index, page => change(page, fonts))),
  );
}

const list: HandlerOf<'annots.list'> = (context, { docId, pageId }) => {
  const { pdf, revision } = context.get(docId);
  // Without a pageId the whole document is listed, otherwise a list of just that one page is
  // built, so the code below handles both alike.
  const pages = pageId === undefined ? context.pages(docId) : [context.pageInfo(docId, context.pageIndex(docId, pageId))];
  const layers = hiddenLayers(pdf);
  // A page for which attempt yields nothing counts as having no comments, so it does not cost the
  // caller the items of the other pages.
  return { revision, items: pages.flatMap(page => attempt(() => listAnnots(pdf, page, layers)) ?? []) };
};

const create: HandlerOf<'annots.create'> = async (context, args) => {
  const { spec, replaces, label = LABELS[spec.type] ?? 'Add comment' } = args;
  // The callback sets this variable, since changePage hands back only the result of the mutation.
  let id = 0;
  const result = await changePage(context, args, label, { texts: [spec.contents] }, (page, fonts) => {
    // Checked before anything is created, so an id that does not belong to this page stops the
    // change early.
    if (replaces !== undefined) assertOnPage(page, [replaces]);
    const annot = createAnnot(page, spec, fonts);
    // A replacement is reported under the id of the comment it replaces, so an id that the caller
    // already holds stays the one to use.
    id = replaces ?? annotId(annot);
    if (replaces !== undefined) replaceAnnot(page.getObject(), replaces, annot.getObject());
  });
  return { ...result, annotId: id };
};

/**
 * Both the new text and the present one are named for the fonts: a patch may leave contents out,
 * and the comment may then be drawn with the text it already has.
 */
const update: HandlerOf<'annots.update'> = (context, args) =>
  changePage(context, args, args.label ?? 'Edit comment', { ids: [args.id], texts: [args.patch.contents] }, (page, fonts) =>
    patchAnnot(page, findAnnot(page, args.id), args.patch, fonts),
  );

const transform: HandlerOf<'annots.transform'> = (context, args) =>
  changePage(context, args, args.label ?? 'Move comment', { ids: args.ids }, (page, fonts) => {
    // The Set matters: an id sent twice would otherwise be transformed twice, and a shift by 10
    // would become one by 20.
    for (const id of new Set(args.ids)) transformAnnot(page, findAnnot(page, id), args.matrix, fonts);
  });

const remove: HandlerOf<'annots.delete'> = (context, { docId, items, label }) => {
  // Pages are made unique so that each is visited once, with all of its ids together: items on
  // pages 3, 3 and 5 give [3, 5].
  const pageIds = [...new Set(items.map(item => item.pageId))];
  let deleted = 0;
  const result = context.mutateOverlays(
    docId,
    label ?? (items.length > 1 ? 'Delete comments' : 'Delete comment'),
    pageIds,
    pdf => {
      for (const pageId of pageIds) {
        const index = context.pageIndex(docId, pageId);
        const ids = items.filter(item => item.pageId === pageId).map(item => item.id);
        // The ids of a page are checked as a group before deleteAnnots touches that page.
        withPage(pdf, index, page => assertOnPage(page, ids));
        deleted += deleteAnnots(pdf.findPage(index), ids);
      }
    },
  );
  return { ...result, deleted };
};

const reply: HandlerOf<'annots.reply'> = async (context, args) => {
  const { parentId, contents } = args;
  // Text of nothing but white space is refused before fonts are prepared or a step is begun. The
  // trim serves this test only, and the reply is passed on as it was typed.
  if (!contents.trim()) throw new Error('Write a reply first.');
  let id = 0;
  const result = await changePage(context, args, 'Reply to comment', {}, (page, fonts) => {
    id = annotId(addReply(page, findAnnot(page, parentId), args, fonts));
  });
  return { ...result, annotId: id };
};

const flatten: HandlerOf<'annots.flatten'> = async (context, { docId, scope, items = [] }) => {
  // Ids are compared with object numbers, which is what asIndirect gives in the 'selected' scope
  // below. The items are ignored in the other scopes.
  const selected = new Set(items.map(item => item.id));
  const scopes = {
    'fill-sign': { label: 'Flatten signatures into the page', choose: isFillSign },
    selected: { label: 'Flatten selected comments', choose: (comment: PDFObject) => selected.has(comment.asIndirect()) },
    comments: { label: 'Flatten comments', choose: (comment: PDFObject) => !isFillSign(comment) },
  };
  // A scope that is not in the table is treated as 'comments', which takes exactly what
  // 'fill-sign' leaves.
  const { label, choose } = scopes[scope] ?? scopes.comments;
  let flattened: Flattened = { baked: 0, kept: [] };
  // The fonts cover the undrawn texts of the whole document, whatever the scope, as the choice is
  // made only later, while baking.
  const result = destroyAfter(await BoxFonts.prepare(undrawnTexts(context.get(docId).pdf)), fonts =>
    context.mutate(docId, label, 'all', pdf => {
      flattened = bakeAnnotations(pdf, fonts, choose);
      // When the scope matches nothing that can be baked, the caller gets this error rather than a
      // result with a count of 0.
      if (!flattened.baked) throw new Error(NOTHING_TO_FLATTEN);
    }),
  );
  return { ...result, ...flattened };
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
