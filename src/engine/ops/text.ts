// Operations on paragraphs.
import { destroyAfter } from '../../mupdf/destroyAfter';
import { BoxFonts } from '../annots/drawing/BoxFonts';
import type { HandlerOf, OperationTable } from '../document/operations';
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

export const namespace = 'text';
export const ops: OperationTable<typeof namespace> = {
  'text.paragraphs': listParagraphs,
  'text.registerFonts': registerFonts,
  'text.lacking': lacking,
  'text.preview': plainly(previewParagraph),
  'text.commit': plainly(commit),
  'text.fonts': fontPlan,
  'text.room': room,
  'text.transform': plainly(transform),
  'text.delete': plainly(remove),
};
