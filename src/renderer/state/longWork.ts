// Work that has no dialog to show its progress: once it has taken a noticeable time, the status bar names it.
import { create } from 'zustand';

const NOTICEABLE_MILLISECONDS = 400;

/** The oldest first. */
export const useLongWork = create<{ works: { label: string }[] }>(() => ({ works: [] }));

export function showWhileLong<T>(label: string, work: Promise<T>): Promise<T> {
  const entry = { label };
  const timer = setTimeout(() => useLongWork.setState(({ works }) => ({ works: [...works, entry] })), NOTICEABLE_MILLISECONDS);
  function end(): void {
    clearTimeout(timer);
    useLongWork.setState(({ works }) => ({ works: works.filter(other => other !== entry) }));
  }
  work.then(end, end);
  return work;
}
