// The files that a split would make, asked for whenever the user pauses.
import type { SplitOptions, SplitPart } from '../../../../shared/operations/pages';
import { PRIORITY } from '../../../engine-client/priorities';
import { pageContext } from '../../../services/pages/pageContext';
import { useAnswer } from '../parts/useAnswer';

const PAUSE_MS = 200;

interface Plan {
  parts?: SplitPart[];
  error?: string;
  isCurrent: boolean;
}

function askPlan(request: SplitOptions, signal: AbortSignal): Promise<SplitPart[]> {
  return pageContext().engine.call('pages.splitPlan', request, { priority: PRIORITY.dialogFacts, signal });
}

/** The plan before stays until the next has come; only one that `isCurrent` may be acted on. */
export function useSplitPlan(request: SplitOptions | null, revision: number): Plan {
  const { value, error, isCurrent } = useAnswer([request, revision], request && (signal => askPlan(request, signal)), PAUSE_MS);
  if (!request) return { isCurrent: false };
  return error ? { error, isCurrent } : { parts: value, isCurrent };
}
