// Operations on attached files.
import type { OperationTable } from '../runtime/operations';

export const namespace = 'attachments';
export const ops: OperationTable<typeof namespace> = {};
