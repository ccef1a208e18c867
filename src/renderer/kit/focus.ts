// The keyboard's focus in things that open over the window.
import { useLayoutEffect, useState, type RefObject } from 'react';

const CONTROLS = 'button, input, select, textarea, summary, a[href], [contenteditable="true"], [tabindex]';

/** For each open dialog or menu, where the focus was before it, the latest first. */
const openersOf = new Map<Element, Element[]>();

/** What the Tab key reaches inside `container`, in its order. */
export function tabStops(container: Element): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(CONTROLS)].filter(
    control =>
      !control.matches(':disabled, [tabindex="-1"]') && control.checkVisibility?.() !== false && !isPassedOverRadio(control),
  );
}

/** Whether Tab, or Shift+Tab when `backwards`, would move from `element` to one of `stops`. */
export function hasStopBeyond(element: Element, stops: HTMLElement[], backwards: boolean): boolean {
  const side = backwards ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  return stops.some(stop => element.compareDocumentPosition(stop) & side && !inSameRadioGroup(element, stop));
}

/** Of a group of radio buttons, Tab stops only at the chosen one. */
function isPassedOverRadio(control: Element): boolean {
  if (!control.matches('[type="radio"]:not(:checked)')) return false;
  return [...document.querySelectorAll('input:checked')].some(chosen => inSameRadioGroup(control, chosen));
}

function inSameRadioGroup(a: Element, b: Element): boolean {
  return a.matches('[type="radio"][name]') && a.getAttribute('name') === b.getAttribute('name');
}

/** When the component goes, gives the focus back to where it was before, unless something else has taken it since. */
export function useFocusReturn(ref: RefObject<HTMLElement | null>): void {
  // Read while drawing: by the time of the effects, a child with `autoFocus` has the focus already.
  const [openers] = useState(currentOpeners);
  useLayoutEffect(() => {
    const container = ref.current!;
    openersOf.set(container, openers);
    return () => {
      openersOf.delete(container);
      // What closes because another field is clicked goes before that has the focus, and must leave it to that.
      const isPassingOn = window.event instanceof FocusEvent && window.event.relatedTarget !== null;
      const stillOurs = !isPassingOn && (document.activeElement === document.body || container.contains(document.activeElement));
      const opener = openers.find(element => element.isConnected);
      if (stillOurs && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    };
  }, [ref, openers]);
}

/** From now on, `element` is where the focus goes when `container` closes. */
export function returnFocusTo(element: Element, container: Element): void {
  openersOf.get(container)?.unshift(element);
}

/** A menu or dialog that opens another may be gone before that closes. Its own opener then takes its place. */
function currentOpeners(): Element[] {
  const focused = document.activeElement;
  const [, earlier = []] = [...openersOf].find(([container]) => container.contains(focused)) ?? [];
  return focused ? [focused, ...earlier] : [];
}
