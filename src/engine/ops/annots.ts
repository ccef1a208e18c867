// Operations on comments.
import type { OperationTable } from '../document/operations';

export const namespace = 'annots';
export const ops: Partial<OperationTable<typeof namespace>> = {};
