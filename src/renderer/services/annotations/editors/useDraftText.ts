// The text of an editor that closes when it is written, and opens again with that text when the engine refuses it.
import { useRef, useState } from 'react';
import { useUnsavedMark } from '../../../state/unsavedWork';
import { useAnnots, type AnnotationDraft } from '../store/annotationStore';
import { holdUntilDone, useHeldEdit } from './heldEdits';

export interface TextTarget {
  docId: string;
  initial: string;
  refusedText?: string;
  close(): void;
  write(text: string): Promise<boolean>;
  reopen(refusedText: string): void;
}

export function draftTarget(draft: AnnotationDraft, create: (text: string) => Promise<boolean>): TextTarget {
  return {
    docId: draft.docId,
    initial: '',
    refusedText: draft.refusedText,
    close: () => useAnnots.setState(state => (state.draft === draft ? { draft: null } : state)),
    write: async text => text.trim() === '' || create(text),
    reopen: refusedText => useAnnots.setState(state => ({ draft: state.draft ?? { ...draft, refusedText } })),
  };
}

export function useDraftText(target: TextTarget) {
  const [text, setText] = useState(target.refusedText ?? target.initial);
  const isDone = useRef(false);
  const wasRefused = text === target.refusedText;
  useUnsavedMark(target.docId, text !== target.initial);

  async function commit(): Promise<boolean> {
    if (isDone.current) return true;
    isDone.current = true;
    target.close();
    const isWritten = text === target.initial || (await holdUntilDone(target.docId, target.write(text)));
    if (!isWritten) target.reopen(text);
    return isWritten;
  }
  // An editor in which nothing was typed stays in the store, for the layer of the next tool.
  useHeldEdit(target.docId, () => text === target.initial || commit());

  return {
    text,
    setText,
    commit,
    /** The focus has left. Refused text waits, or it would take the focus back for ever. */
    leave: () => void (wasRefused || commit()),
    /** Keeps what was typed, but gives up what was refused. */
    dismiss(): void {
      if (!wasRefused) return void commit();
      isDone.current = true;
      target.close();
    },
  };
}
