// Operations on comments.
import type { OperationTable } from '../runtime/operations';

export const namespace = 'annots';
export const ops: OperationTable<typeof namespace> = {};
