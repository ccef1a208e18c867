// The files that a split would make, asked for whenever the user pauses.
import { useEffect, useState } from 'react';
import type { SplitOptions, SplitPart } from '../../../../shared/operations/pages';
import { PRIORITY } from '../../../engine-client/priorities';
import { pageContext } from '../../../services/pages/pageContext';
import { friendlyError } from '../../../services/pages/pageTexts';

const PAUSE_MS = 200;

interface Outcome {
  parts?: SplitPart[];
  error?: string;
}
interface Answer extends Outcome {
  request: SplitOptions;
  revision: number;
}

async function askPlan(request: SplitOptions): Promise<Outcome> {
  try {
    return { parts: await pageContext().engine.call('pages.splitPlan', request, { priority: PRIORITY.dialogFacts }) };
  } catch (error) {
    return { error: friendlyError(error) };
  }
}

/** The answer before stays until the next has come; only one that `isCurrent` may be acted on. */
export function useSplitPlan(request: SplitOptions | null, revision: number): Outcome & { isCurrent: boolean } {
  const [answer, setAnswer] = useState<Answer | null>(null);
  if (answer && !request) setAnswer(null);
  useEffect(() => {
    if (!request) return;
    let isWanted = true;
    const timer = setTimeout(async () => {
      const outcome = await askPlan(request);
      if (isWanted) setAnswer({ ...outcome, request, revision });
    }, PAUSE_MS);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [request, revision]);
  return { parts: answer?.parts, error: answer?.error, isCurrent: answer?.request === request && answer.revision === revision };
}
