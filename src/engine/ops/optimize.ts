// Operations on the size of a file.
import type { OperationTable } from '../document/operations';

export const namespace = 'optimize';
export const ops: OperationTable<typeof namespace> = {};
