// Operations on page content as objects.
import type { OperationTable } from '../document/operations';

export const namespace = 'content';
export const ops: OperationTable<typeof namespace> = {};
