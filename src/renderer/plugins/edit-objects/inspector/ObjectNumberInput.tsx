// A number of the selected objects. Saving and closing take what is typed in it, as Enter does, and wait for that edit.
import { useEffect, useLayoutEffect, useRef } from 'react';
import type { PageGeometry } from '../../../host/types';
import { SettledNumberInput, type SettledNumberProps } from '../../../kit/settledInputs';
import { completeTyping, holdEdit } from '../../../state/openEditors';
import { KeysAhead } from '../../../viewer/edit-overlay/KeysAhead';
import type { ObjectsController } from '../ObjectsController';

interface ObjectNumberProps extends Omit<SettledNumberProps, 'onSettle'> {
  controller: ObjectsController;
  /** Runs as an action of the controller, when another document may be in front. */
  edit(value: number, page: PageGeometry): unknown;
}

export function ObjectNumberInput({ controller, edit, ...props }: ObjectNumberProps) {
  const input = useRef<HTMLInputElement>(null);
  const page = controller.page();
  const docId = page?.docId;
  useEffect(() => (docId ? holdEdit(docId, () => input.current?.blur()) : undefined), [docId]);
  /** The whole number, as by Tab or a double-click, and not a caret that the person has placed in it. */
  const isMarked = useRef(false);
  useEffect(() => {
    const element = input.current!;
    // In many languages it is shown with another decimal sign than `value` has, and in Arabic with an unseen one before a minus.
    const note = () => (isMarked.current = getSelection()!.toString().length >= element.value.length);
    element.addEventListener('selectionchange', note);
    return () => element.removeEventListener('selectionchange', note);
  }, []);
  // The edit before may change a number that is marked. What is typed then is to take its place all the same.
  useLayoutEffect(() => {
    const element = input.current!;
    if (isMarked.current && document.activeElement === element && element.valueAsNumber === props.value) element.select();
  }, [props.value]);
  const settle = (value: number) => page && controller.runBehind(page.docId, () => edit(value, page));
  // Until a press on the page has selected what it means, the number is that of another object. Nothing gets what is typed then.
  function onFocus(): void {
    isMarked.current = true;
    if (!KeysAhead.current) return;
    completeTyping();
    KeysAhead.leavePage();
  }
  return <SettledNumberInput {...props} ref={input} onSettle={settle} onFocus={onFocus} />;
}
