// Operations on paragraphs.
import type { OperationTable } from '../document/operations';

export const namespace = 'text';
export const ops: Partial<OperationTable<typeof namespace>> = {};
