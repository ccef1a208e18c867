// Operations on the size of a file.
import { journalOf, markUnsaved } from '../document/journal';
import type { HandlerOf, OperationTable } from '../document/operations';
import { applyAll } from '../reduce/applyAll';
import { reduce, runnableSettings } from '../reduce/reduce';

const apply: HandlerOf<'optimize.apply'> = (context, { docId, settings, replacements }) => {
  const record = context.get(docId);
  const { position } = journalOf(record);
  let imagesReplaced = 0;
  const result = context.mutate(docId, 'Reduce file size', 'all', pdf => {
    imagesReplaced = applyAll(pdf, runnableSettings(record, settings), replacements);
  });
  if (result.journal.position > position) return { ...result, imagesReplaced, canBeUndone: true };
  // The whole gain lies in how the file is written.
  markUnsaved(record);
  return { ...context.result(docId, 'all'), historyDropped: result.historyDropped, imagesReplaced, canBeUndone: false };
};

export const namespace = 'optimize';
export const ops: OperationTable<typeof namespace> = {
  'optimize.reduce': reduce,
  'optimize.apply': apply,
};
