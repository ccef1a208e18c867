// Operations on form fields.
import type { OperationTable } from '../document/operations';

export const namespace = 'forms';
export const ops: OperationTable<typeof namespace> = {};
