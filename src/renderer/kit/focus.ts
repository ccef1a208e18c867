// The keyboard's focus in things that open over the window.
import { useLayoutEffect, useState, type RefObject } from 'react';

const CONTROLS = 'button, input, select, textarea, summary, a[href], [contenteditable="true"], [tabindex]';

/** What the Tab key reaches inside `container`, in its order. */
export function tabStops(container: Element): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(CONTROLS)].filter(isTabStop);
}

function isTabStop(element: HTMLElement): boolean {
  if (element.matches(':disabled, [tabindex="-1"]') || element.checkVisibility?.() === false) return false;
  return !isPassedOverRadio(element);
}

/** Of a group of radio buttons, Tab stops only at the chosen one. */
function isPassedOverRadio(element: HTMLElement): boolean {
  if (!(element instanceof HTMLInputElement) || element.type !== 'radio' || element.checked || !element.name) return false;
  return [...document.querySelectorAll<HTMLInputElement>('input:checked')].some(chosen => chosen.name === element.name);
}

/** When the component goes, gives the focus back to where it was before, unless something else has taken it since. */
export function useFocusReturn(container: RefObject<HTMLElement | null>): void {
  // Read while drawing: by the time of the effects, a child with `autoFocus` has the focus already.
  const [opener] = useState(() => document.activeElement);
  useLayoutEffect(() => {
    const element = container.current;
    return () => {
      const stillOurs = document.activeElement === document.body || element?.contains(document.activeElement);
      if (stillOurs && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
    };
  }, [container, opener]);
}
