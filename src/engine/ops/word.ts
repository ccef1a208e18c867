// Operations on pages that leave as a Word file.
import type { OperationTable } from '../document/operations';

export const namespace = 'word';
export const ops: OperationTable<typeof namespace> = {};
