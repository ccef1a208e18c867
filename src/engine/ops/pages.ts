// Operations on pages.
import type { OperationTable } from '../runtime/operations';

export const namespace = 'pages';
export const ops: OperationTable<typeof namespace> = {};
