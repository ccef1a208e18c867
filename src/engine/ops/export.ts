// Operations on pages that leave as images or new files.
import type { OperationTable } from '../document/operations';

export const namespace = 'export';
export const ops: OperationTable<typeof namespace> = {};
