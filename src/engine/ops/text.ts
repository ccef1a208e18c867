// Operations on paragraphs.
import { destroyAfter } from '../../mupdf/destroyAfter';
import type { OnPage } from '../../shared/operations/core';
import { BoxFonts } from '../annots/drawing/BoxFonts';
import type { EngineContext } from '../document/context';
import type { HandlerOf, OperationHandler, OperationTable } from '../document/operations';
import { patchesOf } from '../redaction/areas';
import { coveredTexts, marksOnPage } from '../redaction/marks';
import { linesAround } from '../redaction/textLines';
import { commit, fontPlan } from '../text/commit';
import { PAGE_PARAGRAPHS } from '../text/describePage';
import { drawnWith, isDrawnWith } from '../text/editing/drawnWith';
import { inUserSpace, moveParagraphs, widthFactor } from '../text/editing/moveParagraphs';
import { loadFontCutter } from '../reduce/FontCutter';
import { assertFullScope, removeParagraphs } from '../text/editing/removeParagraphs';
import { removeShadow } from '../text/editing/removeShadow';
import { registerSystemFonts } from '../text/fonts/catalogue';
import { defaultStyle } from '../text/layout/defaultStyle';
import { placeOfBox } from '../text/layout/textEdit';
import { pageState, pick } from '../text/pageState';
import { plainly } from '../text/plainWords';
import { preview } from '../text/preview';
import { loadShaper } from '../text/shaping/shape';

const MARK_STAYS = 'A redaction mark stays where it is, and now covers other words. Check it before you apply it.';

const listParagraphs: HandlerOf<'text.paragraphs'> = (context, { docId, pageId }) => {
  // The first click on one of them would wait for it. That click tells of a failure.
  loadShaper().catch(() => {});
  const { revision } = context.get(docId);
  return { revision, ...context.reading(docId, context.pageIndex(docId, pageId), PAGE_PARAGRAPHS) };
};

const previewParagraph: HandlerOf<'text.preview'> = (context, args) => {
  const state = pageState(context, args);
  return preview(state, pick(state, args.paragraphId), args.scale ?? 1, args.area);
};

const room: HandlerOf<'text.room'> = (context, args) =>
  placeOfBox(pageState(context, args), { bbox: args.bbox, autoWidth: true }, args.size ?? defaultStyle.size).growth!;

const transform: HandlerOf<'text.transform'> = (context, { docId, pageId, paragraphIds, matrix, objectIds = [] }) => {
  const state = pageState(context, { docId, pageId });
  const drawn = drawnWith(state.model, objectIds);
  const paragraphs = paragraphIds.map(id => pick(state, id)).filter(paragraph => !isDrawnWith(drawn, paragraph));
  const { width, height } = context.pageInfo(docId, state.index);
  const inUser = inUserSpace(state.model, matrix, [width, height]);
  const factor = widthFactor(state.model, inUser);
  if (factor === undefined || paragraphs.length === 0) {
    let notices: string[] = [];
    const result = context.mutate(docId, 'Move paragraph', [pageId], pdf => {
      for (const paragraph of paragraphs) removeShadow(state, paragraph);
      notices = moveParagraphs(pdf, state.model, paragraphs, inUser, drawn);
    });
    return { ...result, notices };
  }

  if (paragraphs.length !== 1) throw new Error('Resize one paragraph at a time.');
  const { id, text, layoutBBox } = paragraphs[0]!;
  const resized = { paragraphId: id, spans: [{ text }], width: (layoutBBox[2] - layoutBBox[0]) * factor };
  return commit(context, { docId, pageId, expectedRevision: state.revision, ...resized });
};

const remove: HandlerOf<'text.delete'> = (context, { docId, pageId, paragraphIds, objectIds = [] }) => {
  const state = pageState(context, { docId, pageId });
  const drawn = drawnWith(state.model, objectIds);
  const paragraphs = paragraphIds.map(id => pick(state, id)).filter(paragraph => !isDrawnWith(drawn, paragraph));
  assertFullScope(state.model, paragraphs);
  return context.mutate(docId, 'Delete paragraph', [pageId], pdf => {
    for (const paragraph of paragraphs) removeShadow(state, paragraph);
    removeParagraphs(pdf, state.model, paragraphs, drawn);
  });
};

const registerFonts: HandlerOf<'text.registerFonts'> = async (_, { fonts }) => {
  const registered = registerSystemFonts(fonts);
  await loadFontCutter().catch(() => {}); // without it, saving writes some of them whole
  return { registered };
};

const lacking: HandlerOf<'text.lacking'> = async (_, { text }) =>
  destroyAfter(await BoxFonts.prepare([text]), fonts => fonts.lackingLetter(text) ?? null);

function tellingOfMarks<Args extends OnPage, Result extends { notices: string[] }>(
  handler: OperationHandler<Args, Result>,
): OperationHandler<Args, Result> {
  return async (context, args, request) => {
    const before = underMarks(context, args);
    const result = await handler(context, args, request);
    return underMarks(context, args) === before ? result : { ...result, notices: [...result.notices, MARK_STAYS] };
  };
}

/** The words under all redaction marks of the page. */
function underMarks(context: EngineContext, { docId, pageId }: OnPage): string {
  const [{ pdf }, index] = [context.get(docId), context.pageIndex(docId, pageId)];
  const marks = marksOnPage(pdf, index);
  const lines = marks.length ? linesAround(pdf, index, patchesOf(marks)) : [];
  return marks.map(mark => coveredTexts(lines, mark).join(' ')).join('\n');
}

export const namespace = 'text';
export const ops: OperationTable<typeof namespace> = {
  'text.paragraphs': listParagraphs,
  'text.registerFonts': registerFonts,
  'text.lacking': lacking,
  'text.preview': plainly(previewParagraph),
  'text.commit': plainly(tellingOfMarks(commit)),
  'text.fonts': fontPlan,
  'text.room': room,
  'text.transform': plainly(tellingOfMarks(transform)),
  'text.delete': plainly(remove),
};
