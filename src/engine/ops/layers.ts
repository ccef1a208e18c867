// Operations on layers.
import type { OperationTable } from '../runtime/operations';

export const namespace = 'layers';
export const ops: OperationTable<typeof namespace> = {};
