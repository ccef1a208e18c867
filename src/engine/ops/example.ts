// Operations on behalf of the example plugin.
import type { OperationTable } from '../runtime/operations';

export const namespace = 'example';
export const ops: Partial<OperationTable<typeof namespace>> = {};
