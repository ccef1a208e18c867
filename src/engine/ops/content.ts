// Operations on page content as objects.
import { flattenObjects } from '../content/model';
import type { HandlerOf, OperationTable } from '../document/operations';
import { PAGE_MODEL } from '../document/pageModel';
import { summarise } from '../edit/describeObjects';

const listObjects: HandlerOf<'content.objects'> = (context, { docId, pageId }) => {
  const { revision } = context.get(docId);
  const model = context.reading(docId, context.pageIndex(docId, pageId), PAGE_MODEL);
  const objects = flattenObjects(model.objects).map(object => summarise(object, model.fonts));
  return { revision, contentRevision: model.revision, rotate: model.rotate, objects, warnings: model.warnings };
};

export const namespace = 'content';
export const ops: OperationTable<typeof namespace> = { 'content.objects': listObjects };
