// Operations on bookmarks.
import type { OperationTable } from '../runtime/operations';

export const namespace = 'outline';
export const ops: OperationTable<typeof namespace> = {};
