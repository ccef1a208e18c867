// Operations on redactions.
import type { OperationTable } from '../runtime/operations';

export const namespace = 'redact';
export const ops: OperationTable<typeof namespace> = {};
