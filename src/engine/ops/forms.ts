// Operations on form fields.
import type { OperationTable } from '../document/operations';

export const namespace = 'forms';
export const ops: Partial<OperationTable<typeof namespace>> = {};
