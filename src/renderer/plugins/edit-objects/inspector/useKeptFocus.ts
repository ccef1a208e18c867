// Every edit disables the inspector's controls and then shows them anew. This gives the focus back to the one that had it.
import { useEffect, useRef, type FocusEvent } from 'react';

const CONTROLS = 'input, select, button';

/** Outlives the inspector that noted it. With another `count` of controls, the place means another one. */
let kept: { place: number; count: number } | undefined;

/** Answers the properties of the element around the controls. */
export function useKeptFocus(busy: boolean) {
  const ref = useRef<HTMLDivElement>(null);
  const controls = () => [...(ref.current?.querySelectorAll<HTMLElement>(CONTROLS) ?? [])];

  function keep(control: EventTarget | null): void {
    const all = controls();
    const place = all.indexOf(control as HTMLElement);
    kept = place < 0 ? undefined : { place, count: all.length };
  }

  useEffect(() => {
    if (busy || !kept) return;
    const [all, { place, count }] = [controls(), kept];
    if (document.activeElement === document.body && all.length === count) all[place]!.focus();
    else keep(document.activeElement);
  }, [busy]);

  return {
    ref,
    onFocus: (event: FocusEvent) => keep(event.target),
    // Tab out of a field starts its edit, which disables the next field before the focus has reached it.
    onBlur: (event: FocusEvent) => void (event.target.matches(':disabled') || keep(event.relatedTarget)),
  };
}
