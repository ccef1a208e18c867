// What is typed or drawn and not yet in the document is neither saved around nor lost with its component.
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { holdEdit, type Commit, type HoldOptions } from '../../../state/openEditors';
import { markUnsaved, useUnsavedMark } from '../../../state/unsavedWork';
import type { Annotation } from '../store/annotationStore';

/** For text that has left its editor: saving, closing and undo stop when `work` answers false. It has asked the queue already. */
export function untilTaken(docId: string, work: Promise<boolean>): Promise<boolean> {
  return work.finally(holdEdit(docId, () => work)).finally(markUnsaved(docId));
}

interface HeldEditOptions extends HoldOptions {
  /** In place of `commit`, when the document is settled. */
  settle?: Commit;
}

/**
 * Runs `commit` when the document is settled and when the component goes. It must do nothing while nothing waits.
 * The other options are those of `holdEdit`.
 */
export function useHeldEdit(docId: string, commit: Commit, options: HeldEditOptions = {}): void {
  const latest = useRef({ commit, ...options });
  useLayoutEffect(() => {
    latest.current = { commit, ...options };
  });
  useEffect(() => {
    const settle = () => (latest.current.settle ?? latest.current.commit)();
    const release = holdEdit(docId, settle, {
      save: () => (latest.current.save ?? settle)(),
      unsent: () => latest.current.unsent?.() ?? [],
      discard: latest.current.discard && (() => latest.current.discard?.()),
    });
    return () => {
      release();
      void latest.current.commit();
    };
  }, [docId]);
}

/** What the engine has refused, and the text that it was to replace. Its field may be gone by then: it waits for the next. */
const refusals = new Map<string, { text: string; stored: string }>();

/** A field that shows the annotation's text until it is typed in, and then keeps what was typed until `send` has succeeded. */
export function useHeldText(item: Annotation, property: 'contents' | 'author', send: (text: string) => Promise<boolean>) {
  const { docId, pageId, id, [property]: stored } = item;
  const key = `${docId} ${id} ${property}`;
  const [typed, setTyped] = useState(() => (refusals.get(key)?.stored === stored ? refusals.get(key)?.text : undefined));
  const unsent = useRef(typed);
  /** The last one that was sent, until it is answered. */
  const underWay = useRef<string>(undefined);
  useUnsavedMark(docId, typed !== undefined && typed !== stored);

  async function commit(): Promise<boolean> {
    const text = unsent.current;
    if (text === undefined) return true;
    unsent.current = undefined;
    if (text === underWay.current) return true;
    let isTaken = text === stored && underWay.current === undefined;
    if (!isTaken) {
      underWay.current = text;
      try {
        isTaken = await untilTaken(docId, send(text));
        if (underWay.current !== text) return isTaken; // another one has taken its place
      } finally {
        if (underWay.current === text) underWay.current = undefined;
      }
    }
    if (!isTaken) {
      unsent.current ??= text;
      refusals.set(key, { text, stored });
      return false;
    }
    refusals.delete(key);
    if (unsent.current === undefined) setTyped(undefined);
    return true;
  }
  useHeldEdit(docId, commit, {
    discard() {
      unsent.current = undefined;
      refusals.delete(key);
      setTyped(undefined);
    },
    unsent() {
      const text = unsent.current;
      const isNew = text !== undefined && text !== stored;
      return isNew ? [{ method: 'annots.update', args: { docId, pageId, id, patch: { [property]: text } } }] : [];
    },
  });

  function onChange({ target }: { target: { value: string } }): void {
    unsent.current = target.value;
    setTyped(target.value);
  }
  return {
    commit,
    field: { value: typed ?? stored, onChange, dir: 'auto', 'data-own-undo': typed === undefined ? undefined : '' },
  };
}
