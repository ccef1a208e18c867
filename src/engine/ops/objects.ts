// Operations on the objects of a page.
import type { HandlerOf, OperationTable } from '../document/operations';
import { PAGE_MODEL } from '../document/pageModel';
import { applyAction, label, type ActionOutcome } from '../edit/applyAction';
import { PAGE_OBJECTS } from '../edit/describeObjects';
import { extractImage } from '../edit/pictures/extractImage';
import { guardReplacement } from '../edit/pictures/replaceImage';

const inspect: HandlerOf<'objects.inspect'> = (context, { docId, pageId }) => ({
  revision: context.get(docId).revision,
  ...context.reading(docId, context.pageIndex(docId, pageId), PAGE_OBJECTS),
});

const edit: HandlerOf<'objects.edit'> = (context, { docId, pageId, action }) => {
  const index = context.pageIndex(docId, pageId);
  if (action.type === 'replace')
    guardReplacement(context.get(docId).pdf, context.reading(docId, index, PAGE_MODEL), action.id, action);
  const changedPages = action.type === 'replace' && action.allUses ? 'all' : [pageId];
  const { pdf } = context.get(docId);
  let outcome!: ActionOutcome;
  const result = context.mutate(docId, label(action), changedPages, () => {
    outcome = applyAction(pdf, context.reading(docId, index, PAGE_MODEL), action);
  });
  context.keepReading(docId, pdf, index, PAGE_MODEL, outcome.model);
  return { ...result, newIds: outcome.newIds, selectedIds: outcome.selectedIds };
};

const extract: HandlerOf<'objects.extract'> = (context, { docId, pageId, id }) =>
  extractImage(context.get(docId).pdf, context.reading(docId, context.pageIndex(docId, pageId), PAGE_MODEL), id);

export const namespace = 'objects';
export const ops: OperationTable<typeof namespace> = {
  'objects.edit': edit,
  'objects.extract': extract,
  'objects.inspect': inspect,
};
