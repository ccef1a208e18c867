// The modal dialog. Its content is a `<div className="body">` and a `<footer>`, which may stand together in a `<form>`.
import { X } from 'lucide-react';
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState, type MouseEvent, type ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { IconButton } from '../Button';
import { classNames } from '../classNames';
import { hasStopBeyond, returnFocusTo, tabStops, useFocusReturn } from '../focus';
import { isSecondClick } from '../presses';
import { typeHeldKeys } from './keysForDialog';

interface DialogProps {
  title: string;
  onClose(): void;
  children?: ReactNode;
  wide?: boolean;
  /** Hangs from the top of the window, so that it stays still while its content grows and shrinks. */
  top?: boolean;
  /** Whether a click beside it closes it. If not told, it does while nothing was changed in it and no work is under way. */
  clickBesideCloses?: boolean;
  className?: string;
}

type KeyPress = Pick<
  KeyboardEvent,
  'key' | 'shiftKey' | 'repeat' | 'defaultPrevented' | 'target' | 'preventDefault' | 'stopPropagation'
>;

/** In a group of buttons or tabs, the one that is chosen. To press it again does nothing. */
const CHOSEN = '[role="tab"][aria-selected="true"], .segmented [aria-pressed="true"]';
const NO_TEXT_FIELD = ['checkbox', 'radio', 'range', 'color', 'file'].map(type => `[type="${type}"]`).join();

/** For so long after a dialog has come, a second click is meant for what lay there before. */
export const DOUBLE_CLICK_MS = 500;

export function openDialogs(): Element[] {
  return [...document.querySelectorAll('[role="dialog"]')];
}

/** While this holds, the window's own keys stand back. */
export function anyDialogOpen(): boolean {
  return openDialogs().length > 0;
}

/** The focus goes to the control with `autoFocus`, else to the first field to fill in, else to the chosen one of the first group. */
export function Dialog({ title, onClose, children, wide, top, clickBesideCloses, className }: DialogProps) {
  const ref = useRef<HTMLDivElement>(null);
  const wasChanged = useRef(false);
  const [shownAt] = useState(() => performance.now());
  useLayoutEffect(() => holdFocus(ref.current!), []); // ends before the focus is given back
  useFocusReturn(ref);
  useLayoutEffect(() => {
    takeFocus(ref.current!);
    queueMicrotask(typeHeldKeys); // the field can take letters once it is drawn
  }, []);
  useEffect(() => onFirstChange(ref.current!, () => (wasChanged.current = true)), []);

  function onKeyDown(event: KeyPress): void {
    if (event.key === 'Tab') keepFocusInside(ref.current!, event);
    if (event.key === 'Enter' && !event.repeat && !event.defaultPrevented) finishOnEnter(ref.current!, event);
    if (event.key !== 'Escape') return;
    event.stopPropagation();
    // In the open list of a select, Escape closes only that list.
    if (!(event.target instanceof HTMLOptionElement)) onClose();
  }

  // The focus falls to the body when its control is disabled or removed, and the keys with it.
  const onStrayKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.target instanceof Element && isStray(event.target) && isTopmost(ref.current!)) onKeyDown(event);
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onStrayKey(event);
    document.addEventListener('keydown', listener, true);
    return () => document.removeEventListener('keydown', listener, true);
  }, []);

  /**
   * That of a double-click: it was meant for what lay here before, such as the same question about another document. Who goes on clicking
   * has seen this one by then.
   */
  function ignoreSecondClick(event: MouseEvent): void {
    const isRepeated = event.detail > 1 || isSecondClick(event);
    if (!isRepeated || performance.now() - shownAt >= DOUBLE_CLICK_MS) return;
    event.preventDefault();
    event.stopPropagation();
  }

  function onBackdropPress(event: MouseEvent): void {
    if (event.target !== event.currentTarget) return;
    event.preventDefault(); // or the press would take the focus from where it is given back to
    if (clickBesideCloses ?? !(wasChanged.current || isWorking(ref.current!))) onClose();
  }

  // At the end of the body, a later dialog lies above an earlier one, whichever component has opened it.
  return createPortal(
    <div
      className={classNames('backdrop', top && 'top')}
      onMouseDownCapture={ignoreSecondClick}
      onClickCapture={ignoreSecondClick}
      onMouseDown={onBackdropPress}
    >
      <div
        ref={ref}
        role="dialog"
        aria-modal="true"
        aria-label={title}
        tabIndex={-1}
        className={classNames('dialog', wide && 'wide', className)}
        onKeyDown={event => event.nativeEvent.isComposing || onKeyDown(event)}
      >
        <header>
          <Heading title={title} />
          <IconButton label="Close dialog" onClick={() => onClose()}>
            <X />
          </IconButton>
        </header>
        {children}
      </div>
    </div>,
    document.body,
  );
}

/** Of a question that goes on to explain itself, only the question is set as a title. */
function Heading({ title }: { title: string }) {
  const [, question = title, explanation] = /^(.+\?)( .+\.)$/.exec(title) ?? [];
  return (
    <h2>
      {question}
      {explanation && <span>{explanation}</span>}
    </h2>
  );
}

function takeFocus(dialog: HTMLElement): void {
  if (dialog.contains(document.activeElement)) return;
  const [closeButton, ...content] = tabStops(dialog);
  const [first = closeButton] = content;
  // Where a placeholder says what an empty field means, there is nothing to fill in.
  const toFillIn = content.find(stop => isTextField(stop) && !stop.value && !stop.placeholder);
  const chosen = first?.closest('[role="group"], [role="tablist"]')?.querySelector<HTMLElement>(CHOSEN);
  (toFillIn ?? chosen ?? first)?.focus();
}

function isTextField(control: Element): control is HTMLInputElement | HTMLTextAreaElement {
  return control.matches(`textarea, input:not(${NO_TEXT_FIELD})`);
}

/** A press on a button or a drawing area of the content counts too: it may have added a file or a stroke. */
function onFirstChange(dialog: HTMLElement, tell: () => void): () => void {
  const listening = new AbortController();
  for (const type of ['input', 'change', 'drop', 'click', 'pointerdown']) {
    const listener = ({ target }: Event) => {
      const isPress = type === 'click' || type === 'pointerdown';
      if (!isPress || (target as Element).closest('.body :is(button, canvas)')) tell();
    };
    dialog.addEventListener(type, listener, { capture: true, signal: listening.signal });
  }
  return () => listening.abort();
}

function isWorking(dialog: HTMLElement): boolean {
  return dialog.querySelector('[role="progressbar"], .working') !== null;
}

/**
 * The dialog itself takes the focus of a control that goes or is disabled, and gives it back when that is enabled again.
 * What asks for the focus behind the dialog, such as an editor that is drawn anew, gets it once the dialog has closed.
 */
function holdFocus(dialog: HTMLElement): () => void {
  let last = document.activeElement;
  const takeBack = () => (tabStops(dialog).find(stop => stop === last) ?? dialog).focus({ preventScroll: true });
  function onFocus({ target }: FocusEvent): void {
    if (!(target instanceof HTMLElement) || target === dialog) return;
    if (dialog.contains(target)) last = target;
    else if (isStray(target) && isTopmost(dialog)) {
      returnFocusTo(target, dialog);
      takeBack();
    }
  }
  document.addEventListener('focusin', onFocus);
  const observer = new MutationObserver(() => {
    if (document.activeElement?.matches('body, :disabled, .dialog') && isTopmost(dialog)) takeBack();
  });
  observer.observe(dialog, { subtree: true, childList: true, attributeFilter: ['disabled'] });
  return () => {
    document.removeEventListener('focusin', onFocus);
    observer.disconnect();
  };
}

/**
 * Enter presses the finishing button, as the browser does for the fields of a form. A form inside the content has its own.
 * On any other button, Enter does what that says.
 */
function finishOnEnter(dialog: HTMLElement, event: KeyPress): void {
  const from = event.target as Element;
  const isLooseField = from.matches('input:not(form *, [type="color"])');
  if (from !== dialog && !(dialog.contains(from) && (isLooseField || from.matches(`select, ${CHOSEN}`)))) return;
  event.preventDefault();
  from.closest('form, .dialog')!.querySelector<HTMLElement>('[type="submit"], footer .primary')?.click();
}

function keepFocusInside(dialog: HTMLElement, event: KeyPress): void {
  const from = event.target as Element;
  const stops = tabStops(dialog);
  // React also hands up the keys of a dialog that this one's content has opened: those are neither inside nor stray.
  const leaves = dialog.contains(from) ? !hasStopBeyond(from, stops, event.shiftKey) : isStray(from);
  if (!leaves) return;
  event.preventDefault();
  stops.at(event.shiftKey ? -1 : 0)?.focus();
}

function isStray(focused: Element): boolean {
  return !focused.closest('[role="dialog"], [role="menu"]');
}

function isTopmost(dialog: HTMLElement): boolean {
  return [...document.querySelectorAll('.backdrop > .dialog')].at(-1) === dialog;
}
