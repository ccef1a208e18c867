// Operations on logos and stamps to be erased.
import type { OperationTable } from '../document/operations';

export const namespace = 'erase';
export const ops: Partial<OperationTable<typeof namespace>> = {};
