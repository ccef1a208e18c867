// Operations on document properties.
import type { OperationTable } from '../runtime/operations';

export const namespace = 'metadata';
export const ops: OperationTable<typeof namespace> = {};
