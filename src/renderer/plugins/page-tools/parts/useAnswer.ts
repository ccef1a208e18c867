// What a dialog reads from the engine, and reads anew whenever its question changes.
import { useEffect, useEffectEvent, useState } from 'react';
import { shallow } from 'zustand/shallow';
import { friendlyError } from '../../../services/pages/pageTexts';

interface Answer<Value> {
  /** The last that has come. It stays until the next, also after a failure. */
  value?: Value;
  /** Of the last attempt. */
  error?: string;
}

/**
 * `question` lists all that the answer depends on, and an answer to an earlier one is dropped. Without `ask`, the last answer
 * stays. With a pause, nothing is asked while the question keeps changing.
 */
export function useAnswer<Value>(
  question: unknown[],
  ask: ((signal: AbortSignal) => Promise<Value>) | null,
  pauseMs = 0,
): Answer<Value> & { isCurrent: boolean } {
  const [{ answered, ...answer }, setAnswer] = useState<Answer<Value> & { answered?: unknown[] }>({});

  const askNow = useEffectEvent(async (signal: AbortSignal) => {
    if (!ask) return;
    try {
      const value = await ask(signal);
      if (!signal.aborted) setAnswer({ value, answered: question });
    } catch (failure) {
      if (!signal.aborted) setAnswer(({ value }) => ({ value, error: friendlyError(failure), answered: question }));
    }
  });
  useEffect(() => {
    const asking = new AbortController();
    const pause = setTimeout(() => void askNow(asking.signal), pauseMs);
    return () => {
      clearTimeout(pause);
      asking.abort();
    };
  }, question);

  return { ...answer, isCurrent: shallow(answered, question) };
}
