// What is typed or drawn and not yet in the document is neither saved around nor lost with its component.
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { holdEdit, type Commit } from '../../../state/pendingEdits';

/** Saving, closing and undo wait for `work`, and stop when it answers false. */
export function holdUntilDone(docId: string, work: Promise<boolean>): Promise<boolean> {
  return work.finally(holdEdit(docId, () => work));
}

/** Runs `commit` when the document is settled and when the component goes. It must do nothing while nothing waits. */
export function useHeldEdit(docId: string, commit: Commit): void {
  const latest = useRef(commit);
  useLayoutEffect(() => {
    latest.current = commit;
  });
  useEffect(() => {
    const release = holdEdit(docId, () => latest.current());
    return () => {
      release();
      void latest.current();
    };
  }, [docId]);
}

/** A field that shows `stored` until it is typed in, and then keeps what was typed until `send` has succeeded. */
export function useHeldText(docId: string, stored: string, send: (text: string) => Promise<boolean>) {
  const [typed, setTyped] = useState<string>();
  const unsent = useRef<string>(undefined);

  async function commit(): Promise<boolean> {
    const text = unsent.current;
    if (text === undefined) return true;
    unsent.current = undefined;
    const isTaken = text === stored || (await holdUntilDone(docId, send(text)));
    if (!isTaken) unsent.current ??= text;
    else if (unsent.current === undefined) setTyped(undefined);
    return isTaken;
  }
  useHeldEdit(docId, commit);

  function onChange({ target }: { target: { value: string } }): void {
    unsent.current = target.value;
    setTyped(target.value);
  }
  return {
    commit,
    field: { value: typed ?? stored, onChange, dir: 'auto', 'data-own-undo': typed === undefined ? undefined : '' },
  };
}
