// Operations on a document's properties.
import { changedFields } from '../../shared/description';
import { readDescription, writeDescription } from '../document/information';
import type { HandlerOf, OperationTable } from '../document/operations';
import { readProperties } from '../metadata/readProperties';

const get: HandlerOf<'metadata.get'> = (context, { docId, pageIndex = 0 }) => {
  const { pdf, modified } = context.get(docId);
  const properties = readProperties(pdf, context.pages(docId), pageIndex);
  return { ...properties, modified: properties.modified && (modified?.toISOString() ?? properties.modified) };
};

const set: HandlerOf<'metadata.set'> = (context, { docId, fields }) => {
  const changed = changedFields(fields, readDescription(context.get(docId).pdf));
  if (changed.length === 0) return null;
  return context.mutate(docId, 'Edit document properties', [], pdf => writeDescription(pdf, fields, changed));
};

export const namespace = 'metadata';
export const ops: OperationTable<typeof namespace> = { 'metadata.get': get, 'metadata.set': set };
