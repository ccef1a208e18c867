// Operations on form fields.
import type { OperationTable } from '../runtime/operations';

export const namespace = 'forms';
export const ops: OperationTable<typeof namespace> = {};
