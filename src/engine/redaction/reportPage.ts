// What long removals do after each page.
import type { RedactApplyProgress } from '../../shared/operations/redact';
import type { OperationRequest } from '../document/operations';

const OUT_OF_MEMORY = /alloc\b.*failed|out of memory/i;

/** Tells the window that the worker is alive. Fails when the library has run out of memory, which it may only have logged. */
export function reportPage(request: OperationRequest, done: number, pages: number): void {
  if (request.diagnostics().some(line => OUT_OF_MEMORY.test(line))) {
    throw new Error('There is not enough memory to do this in one go. Nothing was changed. Try it with fewer pages.');
  }
  request.progress({ type: 'redactApplyProgress', page: done, pages } satisfies RedactApplyProgress);
}
