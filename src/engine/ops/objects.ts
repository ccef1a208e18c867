// Operations on the objects of a page.
import type { OperationTable } from '../document/operations';

export const namespace = 'objects';
export const ops: OperationTable<typeof namespace> = {};
