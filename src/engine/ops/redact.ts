// Operations on redactions.
import type { OperationTable } from '../document/operations';

export const namespace = 'redact';
export const ops: Partial<OperationTable<typeof namespace>> = {};
