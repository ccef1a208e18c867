// Shows a document as it would be after some changes, without making them.
import { trapped } from '../../mupdf/library';
import type { EngineCall } from '../../shared/engineOperations';
import { beginTransaction, takeBackTransaction } from './changes';
import type { EngineContext } from './context';
import type { OperationRequest } from './operations';

/** Answers what `look` sees. A change that fails is left out, with all that it has done. */
export async function rehearse<T>(
  context: EngineContext,
  request: OperationRequest,
  docId: string,
  calls: EngineCall[],
  look: () => T,
): Promise<T> {
  if (calls.length === 0) return look();
  const record = context.get(docId);
  beginTransaction(record, '');
  let current: EngineCall | undefined;
  try {
    for (current of calls) await request.run(current);
    current = undefined;
    const seen = look();
    takeBackTransaction(record);
    return seen;
  } catch (error) {
    // After a trap the document is lost.
    if (trapped(error)) throw error;
    takeBackTransaction(record);
    if (!current) throw error;
  }
  const others = calls.filter(call => call !== current);
  return rehearse(context, request, docId, others, look);
}
