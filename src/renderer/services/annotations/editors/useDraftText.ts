// The text of an editor on the page. A save writes it and leaves the editor open; the editor closes when it is ended, and opens
// again with its text when the engine refuses that.
import { useEffect, useRef, useState } from 'react';
import type { EngineCall } from '../../../../shared/engineOperations';
import type { Turn } from '../../../state/DocumentQueue';
import { useUnsavedMark } from '../../../state/unsavedWork';
import { forgetRefusedEditor, reopenEditor, selectOnceMade, useAnnots, type AnnotationDraft } from '../store/annotationStore';
import { prepared } from '../store/changes';
import { untilTaken, useHeldEdit } from './heldEdits';
import type { TextHolder } from './textBoxes';
import { changedTextCall, sendText, type TextCall } from './writeText';

export interface TextTarget {
  docId: string;
  /** The annotation whose text is typed; none for a new one. */
  item?: TextHolder;
  refusedText?: string;
  /** The undo step of a change to the text. */
  label: string;
  close(): void;
  reopen(refusedText: string): void;
  create?(text: string): Promise<TextCall>;
}

export function draftTarget(draft: AnnotationDraft, label: string, create: TextTarget['create']): TextTarget {
  return {
    docId: draft.docId,
    refusedText: draft.refusedText,
    label,
    close: () => useAnnots.setState(state => (state.draft === draft ? { draft: null } : state)),
    reopen: refusedText => reopenEditor(draft.docId, { draft: { ...draft, refusedText } }),
    create,
  };
}

export function useDraftText(target: TextTarget) {
  const [text, setText] = useState(target.refusedText ?? target.item?.contents ?? '');
  /** What the document holds of it. */
  const [written, setWritten] = useState(target.item?.contents ?? '');
  const latest = useRef({ text, holder: target.item, isTouched: target.refusedText !== undefined, refused: target.refusedText });
  const isDone = useRef(false);
  useUnsavedMark(target.docId, text.trimEnd() !== written.trimEnd());

  useEffect(() => {
    if (target.refusedText !== undefined) forgetRefusedEditor(target.docId);
  }, [target.docId, target.refusedText]);

  function change(typed: string): void {
    latest.current.text = typed;
    latest.current.isTouched = true;
    setText(typed);
  }

  /** Nothing for what the document has. Blanks make no annotation, but can take the place of a text. */
  function nextCall(): Promise<TextCall> | undefined {
    const { holder } = latest.current;
    const typed = latest.current.text.trimEnd();
    if (typed === (holder?.contents.trimEnd() ?? '')) return undefined;
    return holder ? changedTextCall(holder, typed, target.label) : target.create?.(typed);
  }

  async function write(turn: Turn): Promise<boolean> {
    const typed = latest.current.text;
    const call = nextCall();
    if (!call) return true;
    const holder = await sendText(call, turn);
    if (!holder) {
      latest.current.refused = typed;
      return false;
    }
    latest.current.holder = holder;
    setWritten(typed);
    return true;
  }

  const send = (work = write) => untilTaken(target.docId, prepared(target.docId, work));

  /** Closes the editor at once. */
  async function commit(): Promise<boolean> {
    if (isDone.current) return true;
    const finish = close();
    return finish(await send());
  }

  /** Until its text is in the document, the editor stays: a person can then mend what is refused, or give it up. */
  async function settle(): Promise<boolean> {
    if (isUntouched() || isDone.current) return true;
    let finish = (isWritten: boolean) => isWritten;
    const isWritten = await send(async turn => {
      if (!(await write(turn))) return false;
      if (!isDone.current) finish = close();
      return write(turn); // what was typed meanwhile
    });
    return finish(isWritten);
  }

  function close(): (isWritten: boolean) => boolean {
    isDone.current = true;
    target.close();
    const selectMade = selectOnceMade();
    return isWritten => {
      if (!isWritten) target.reopen(latest.current.text);
      else if (!target.item && latest.current.holder) selectMade(latest.current.holder);
      return isWritten;
    };
  }

  function giveUp(): void {
    isDone.current = true;
    target.close();
  }

  // An editor in which nothing was typed stays in the store, for the layer of the next tool.
  const isUntouched = () => !latest.current.isTouched;
  useHeldEdit(target.docId, () => isUntouched() || commit(), {
    settle,
    save: async () => isDone.current || send(),
    discard: giveUp,
    async unsent(): Promise<EngineCall[]> {
      const call = isDone.current ? undefined : await nextCall();
      return call ? [{ method: call.method, args: call.args } as EngineCall] : [];
    },
  });

  return {
    text,
    setText: change,
    commit,
    /** The focus has left. Refused text waits, or it would take the focus back for ever. */
    leave: () => void (latest.current.text === latest.current.refused || commit()),
    /** Keeps what was typed, but gives up what was refused. */
    dismiss(): void {
      if (text === target.refusedText) giveUp();
      else void commit();
    },
  };
}
