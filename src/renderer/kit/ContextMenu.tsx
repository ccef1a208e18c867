// A menu at a place in the window. Its children are buttons with the role "menuitem", and `<hr>` between groups.
import {
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  type KeyboardEvent as ReactKeyboardEvent,
  type ReactNode,
} from 'react';
import { createPortal } from 'react-dom';
import { clamp } from '../../shared/clamp';
import { classNames } from './classNames';
import { useFocusReturn } from './focus';
import { isClick } from './presses';

/** The room, in pixels, that a menu leaves itself at the right and at the bottom. A larger one takes what it needs. */
const ROOM = { width: 220, height: 240 };
const EDGE_GAP = 4;
const NO_LINE = { focusVisible: false };

interface ContextMenuProps {
  x: number;
  y: number;
  onClose(): void;
  children: ReactNode;
  /** Its name for screen readers. */
  label?: string;
  className?: string;
}

export function ContextMenu({ x, y, onClose, children, label = 'Menu', className }: ContextMenuProps) {
  const ref = useRef<HTMLDivElement>(null);
  useFocusReturn(ref);
  useLayoutEffect(() => place(ref.current!, x, y));
  // After typing, the browser would draw the line of the keys for a right-click, too.
  useLayoutEffect(() => (entriesOf(ref.current!)[0] ?? ref.current!).focus(isClick() ? NO_LINE : undefined), []);

  const close = useEffectEvent(onClose);
  useEffect(() => {
    const listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    const onPress = (event: Event) => ref.current?.contains(event.target as Node) || close();
    const onKey = (event: KeyboardEvent) => {
      // A shortcut goes on to the window, and must not leave the menu standing behind what it opens.
      if ((event.ctrlKey || event.metaKey) && event.key.length === 1) return close();
      if (event.key !== 'Escape' && event.key !== 'Tab') return;
      event.preventDefault();
      event.stopPropagation();
      close();
    };
    // A surface that keeps a pointer press for itself thereby suppresses the mouse press.
    window.addEventListener('pointerdown', onPress, options);
    window.addEventListener('mousedown', onPress, options);
    window.addEventListener('keydown', onKey, options);
    return () => listening.abort();
  }, []);

  return createPortal(
    <div
      ref={ref}
      role="menu"
      aria-label={label}
      tabIndex={-1}
      className={classNames('context-menu', className)}
      onKeyDown={moveFocus}
      onPointerMove={event => (event.target as Element).closest('button')?.focus(NO_LINE)}
      onContextMenu={event => {
        event.preventDefault();
        event.stopPropagation();
      }}
    >
      {children}
    </div>,
    document.body,
  );
}

function place(menu: HTMLElement, x: number, y: number): void {
  const width = Math.max(ROOM.width, menu.offsetWidth + EDGE_GAP);
  const height = Math.max(ROOM.height, menu.offsetHeight + EDGE_GAP);
  menu.style.left = `${clamp(x, 0, window.innerWidth - width)}px`;
  menu.style.top = `${clamp(y, 0, window.innerHeight - height)}px`;
}

function entriesOf(menu: HTMLElement): HTMLElement[] {
  return [...menu.querySelectorAll<HTMLElement>('button:not(:disabled)')];
}

function moveFocus(event: ReactKeyboardEvent<HTMLElement>): void {
  // The keys of a menu are its own: Space and the arrows must not also move the page behind it.
  if (!event.ctrlKey && !event.metaKey) event.stopPropagation();
  const entries = entriesOf(event.currentTarget);
  const current = entries.indexOf(event.target as HTMLElement);
  const next = { ArrowDown: (current + 1) % entries.length, ArrowUp: Math.max(current, 0) - 1, Home: 0, End: -1 }[event.key];
  if (next === undefined) return;
  event.preventDefault();
  entries.at(next)?.focus();
}
