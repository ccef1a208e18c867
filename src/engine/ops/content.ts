// Operations on page content as objects.
import { interpretPage } from '../content/interpretPage';
import { flattenObjects } from '../content/model';
import type { HandlerOf, OperationTable } from '../document/operations';
import { summarise } from '../edit/describeObjects';

const listObjects: HandlerOf<'content.objects'> = (context, { docId, pageId }) => {
  const { pdf, revision } = context.get(docId);
  const model = interpretPage(pdf, context.pageIndex(docId, pageId));
  const objects = flattenObjects(model.objects).map(object => summarise(object, model.fonts));
  return { revision, contentRevision: model.revision, rotate: model.rotate, objects, warnings: model.warnings };
};

export const namespace = 'content';
export const ops: OperationTable<typeof namespace> = { 'content.objects': listObjects };
