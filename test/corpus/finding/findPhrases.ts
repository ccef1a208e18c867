// Asks both searches, Find and "Find and redact", for phrases that stand on a page.
import type { PageInfo } from '../../../src/shared/documents';
import type { ArgsOf, Method, ResultOf } from '../../../src/shared/engineOperations';

/** The names of the searches that found nothing on the page. */
export async function searchesThatMiss(
  call: <M extends Method>(method: M, args: ArgsOf<M>) => Promise<ResultOf<M>>,
  docId: string,
  page: Pick<PageInfo, 'id' | 'index'>,
  query: string,
): Promise<string[]> {
  const found = await call('core.search', { docId, query, range: { from: page.index, to: page.index + 1 } });
  const { hits: marked } = await call('redact.find', { docId, spec: { kind: 'literal', query } });
  const misses = (hits: { pageId: number }[]) => !hits.some(hit => hit.pageId === page.id);
  return [...(misses(found) ? ['Find'] : []), ...(misses(marked) ? ['Find and redact'] : [])];
}
