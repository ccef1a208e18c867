// A control's value on its way into the document.
import { useRef, useState } from 'react';
import { useUnsavedMark } from '../../../state/unsavedWork';
import { untilTaken, useHeldEdit } from '../../annotations/editors/heldEdits';
import { setFieldValue, valueCall, type FieldPatch } from '../changes';
import type { Widget } from '../formsStore';

/** Saving, printing and closing wait for it. */
export function sendValue(widget: Widget, patch: FieldPatch): Promise<boolean> {
  return untilTaken(widget.docId, setFieldValue(widget, patch));
}

/** Shows what was entered until the engine has answered. Then the stored value is back, which after a refusal is the old one. */
export function useFieldValue<Value>(widget: Widget, stored: Value, patchOf: (value: Value) => FieldPatch) {
  const [shown, show] = useState<Value>();
  const unsent = useRef<Value>(undefined);
  const underWay = useRef<{ value: Value }>(undefined);

  function change(value: Value): void {
    unsent.current = value;
    show(value);
  }

  function giveUp(): void {
    unsent.current = undefined;
    show(underWay.current?.value);
  }

  async function commit(): Promise<boolean> {
    const value = unsent.current;
    if (value === undefined) return true;
    if (value === (underWay.current?.value ?? stored)) {
      giveUp();
      return true;
    }
    const write = { value };
    [unsent.current, underWay.current] = [undefined, write];
    const isWritten = await sendValue(widget, patchOf(value));
    if (underWay.current === write) underWay.current = undefined;
    show(unsent.current ?? underWay.current?.value);
    return isWritten;
  }
  useHeldEdit(widget.docId, commit, {
    unsent: () => (unsent.current === undefined ? [] : [valueCall(widget, patchOf(unsent.current))]),
  });
  useUnsavedMark(widget.docId, shown !== undefined && shown !== stored);

  function choose(value: Value): void {
    change(value);
    void commit();
  }

  /** `isAhead`: the page's picture doesn't show this value yet. */
  return { value: shown ?? stored, isAhead: shown !== undefined, change, commit, giveUp, choose };
}
