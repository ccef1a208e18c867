// Lets a cancel and other calls arrive during a walk over many pages.
import type { PagesProgress } from '../../../shared/operations/pages';
import type { OperationRequest } from '../../document/operations';

const PAGES_BETWEEN_PAUSES = 10;

export async function pauseNowAndThen(request: OperationRequest, progress: PagesProgress): Promise<void> {
  if (progress.done % PAGES_BETWEEN_PAUSES !== 0) return;
  request.progress(progress);
  await request.yield();
}
