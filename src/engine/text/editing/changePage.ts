// One step that changes the text of a page.
import type { OpResult } from '../../../shared/documents';
import type { OnPage } from '../../../shared/operations/core';
import type { PageModel } from '../../content/model';
import type { EngineContext } from '../../document/context';
import { PAGE_MODEL } from '../../document/pageModel';
import type { Judge } from '../secondLook';

/**
 * `change` answers the page as it has read it in the end, which saves the next call a reading. When the judge objects, the page is as
 * before.
 */
export function changePage(
  context: EngineContext,
  { docId, pageId }: OnPage,
  label: string,
  change: () => PageModel,
  judge?: Judge,
): OpResult {
  const { pdf } = context.get(docId);
  let model!: PageModel;
  const result = context.mutate(docId, label, [pageId], () => {
    model = change();
    judge?.(pdf);
  });
  context.keepReading(docId, pdf, context.pageIndex(docId, pageId), PAGE_MODEL, model);
  return result;
}
