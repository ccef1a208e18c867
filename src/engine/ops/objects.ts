// Operations on the objects of a page.
import { shownPart } from '../content/shownPart';
import { hiddenLayers } from '../document/layerVisibility';
import type { HandlerOf, OperationTable } from '../document/operations';
import { applyAction, label, type ActionOutcome } from '../edit/applyAction';
import { inspectObjects } from '../edit/describeObjects';
import { extractImage } from '../edit/pictures/extractImage';
import { guardReplacement } from '../edit/pictures/replaceImage';

const inspect: HandlerOf<'objects.inspect'> = (context, { docId, pageId }) => {
  const { pdf, revision } = context.get(docId);
  const model = shownPart(context.pageModel(docId, context.pageIndex(docId, pageId)), hiddenLayers(pdf));
  const { userToPage, warnings, revision: contentRevision } = model;
  return { revision, contentRevision, userToPage, objects: inspectObjects(pdf, model), warnings };
};

const edit: HandlerOf<'objects.edit'> = (context, { docId, pageId, action }) => {
  const index = context.pageIndex(docId, pageId);
  if (action.type === 'replace')
    guardReplacement(context.get(docId).pdf, context.pageModel(docId, index), action.id, action.bytes);
  const changedPages = action.type === 'replace' && action.allUses ? 'all' : [pageId];
  let outcome!: ActionOutcome;
  const result = context.mutate(docId, label(action), changedPages, pdf => {
    outcome = applyAction(pdf, context.pageModel(docId, index, true), action);
  });
  context.keepPageModel(docId, index, outcome.model);
  return { ...result, newIds: outcome.newIds, selectedIds: outcome.selectedIds };
};

const extract: HandlerOf<'objects.extract'> = (context, { docId, pageId, id }) =>
  extractImage(context.get(docId).pdf, context.pageModel(docId, context.pageIndex(docId, pageId)), id);

export const namespace = 'objects';
export const ops: OperationTable<typeof namespace> = {
  'objects.edit': edit,
  'objects.extract': extract,
  'objects.inspect': inspect,
};
