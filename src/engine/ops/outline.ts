// Operations on bookmarks.
import type { HandlerOf, OperationTable } from '../document/operations';
import { readTree } from '../outline/readTree';
import { writeTree } from '../outline/writeTree';

const get: HandlerOf<'outline.get'> = (context, { docId }) => readTree(context.get(docId).pdf);

const set: HandlerOf<'outline.set'> = (context, { docId, tree, label = 'Edit bookmarks' }) =>
  context.mutate(docId, label, [], () => writeTree(context.get(docId), tree));

export const namespace = 'outline';
export const ops: OperationTable<typeof namespace> = { 'outline.get': get, 'outline.set': set };
