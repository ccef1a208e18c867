// Operations on the size of a file.
import type { HandlerOf, OperationTable } from '../document/operations';
import { applyAll } from '../reduce/applyAll';
import { reduce, runnableSettings } from '../reduce/reduce';

const apply: HandlerOf<'optimize.apply'> = (context, { docId, settings, replacements }) => {
  let imagesReplaced = 0;
  const result = context.mutate(docId, 'Reduce file size', 'all', pdf => {
    imagesReplaced = applyAll(pdf, runnableSettings(context.get(docId), settings), replacements);
  });
  return { ...result, imagesReplaced };
};

export const namespace = 'optimize';
export const ops: OperationTable<typeof namespace> = {
  'optimize.reduce': reduce,
  'optimize.apply': apply,
};
