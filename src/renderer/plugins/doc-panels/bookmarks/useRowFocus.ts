// While the keyboard's focus belongs to the tree, keeps it there: rows and their title fields come and go.
import { useLayoutEffect, useRef, type FocusEvent, type RefObject } from 'react';

const TAB_STOP = '[data-row][tabindex="0"]';

/** Answers the handlers for the element around the rows, and the function that gives the focus to the selected row. */
export function useRowFocus(around: RefObject<HTMLElement | null>) {
  /** The number of the row that has the focus. */
  const focusedRow = useRef<number>(undefined);
  const find = (selector: string) => around.current!.querySelector<HTMLElement>(selector);
  const note = (focused: Element) => void (focusedRow.current = Number(focused.closest('li')?.dataset.row));

  useLayoutEffect(() => {
    // Rows change their numbers, and React tells of no focus that a closing dialog gives back.
    if (around.current!.contains(document.activeElement)) return note(document.activeElement!);
    const row = focusedRow.current;
    if (row === undefined || document.activeElement !== document.body) return;
    // After a deletion nothing is selected, and the keys go on from where the bookmark was.
    const candidates = ['[aria-selected="true"]', `[data-row="${row}"]`, `[data-row="${row - 1}"]`, TAB_STOP];
    candidates.map(find).find(Boolean)?.focus({ preventScroll: true });
  });

  return {
    focusSelected: () => find(TAB_STOP)?.focus({ preventScroll: true }),
    focusHandlers: {
      onFocus: ({ target }: FocusEvent) => note(target),
      // React tells of no blur when the focused element is taken out of the window.
      onBlur: () => void (focusedRow.current = undefined),
    },
  };
}
