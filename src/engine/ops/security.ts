// Operations on passwords and permissions.
import type { OperationTable } from '../runtime/operations';

export const namespace = 'security';
export const ops: OperationTable<typeof namespace> = {};
