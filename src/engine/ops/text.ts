// Operations on paragraphs.
import type { OperationTable } from '../runtime/operations';

export const namespace = 'text';
export const ops: OperationTable<typeof namespace> = {};
