// The keys and the pointer of the text menu. The field never loses the focus to it, so the window listens in its place.
import { isModifier } from '../host/shortcuts';
import { textEntryOf } from './textEntries';
import { choosable, nextEntry, textMenuEntries, type Step, type TextMenuEntry } from './textMenuEntries';
import { choose, closeMenu, currentMenu, highlight, openMenu } from './textMenuState';

const STEPS: Record<string, Step> = { ArrowDown: 1, ArrowUp: -1, Home: 'first', End: 'last' };

let pressedOnMenu = false;

/** These must be the window's first listeners: what the menu takes, nothing else may see. */
export function listenForTextMenu(signal: AbortSignal): void {
  const listen = <Type extends keyof WindowEventMap>(type: Type, listener: (event: WindowEventMap[Type]) => unknown) =>
    window.addEventListener(type, listener, { capture: true, passive: type === 'wheel', signal });

  listen('contextmenu', rightClick);
  listen('keydown', onTextMenuKey);
  listen('pointerdown', onPress);
  listen('mousedown', onPress);
  for (const type of ['pointerup', 'mouseup', 'auxclick', 'dblclick'] as const) {
    listen(type, event => pressedOnMenu && swallow(event));
  }
  listen('click', onTextMenuClick);
  listen('pointermove', event => overMenu(event) && highlight(entryAt(event)?.id ?? null));
  listen('wheel', event => overMenu(event) || closeMenu());
  listen('focusout', event => event.target === currentMenu()?.place && closeMenu());
  listen('blur', event => event.target === window && closeMenu());
  listen('resize', closeMenu);
}

function swallow(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

function rightClick(event: MouseEvent): void {
  if (overMenu(event)) return swallow(event);
  const place = textEntryOf(event.target);
  if (!place) return closeMenu();
  swallow(event);
  openMenu(place, event.clientX, event.clientY);
}

function onTextMenuKey(event: KeyboardEvent): void {
  const menu = currentMenu();
  if (!menu || isModifier(event)) return;
  const key = event.ctrlKey || event.altKey || event.metaKey ? '' : event.key;
  const entries = textMenuEntries(menu.data);
  const step = STEPS[key];
  if (step) {
    swallow(event);
    highlight(nextEntry(entries, menu.active, step));
  } else if (menu.active && (key === 'Enter' || key === ' ')) {
    swallow(event);
    choose(entries.find(({ id }) => id === menu.active));
  } else {
    if (key === 'Escape') swallow(event);
    closeMenu();
  }
}

function onPress(event: MouseEvent): void {
  pressedOnMenu = overMenu(event);
  if (pressedOnMenu) swallow(event);
  else closeMenu();
}

function onTextMenuClick(event: MouseEvent): void {
  if (!pressedOnMenu) return;
  pressedOnMenu = false;
  swallow(event);
  if (overMenu(event)) choose(entryAt(event), event.timeStamp);
}

function menuElement(): HTMLElement | null {
  return currentMenu() && document.querySelector('[data-testid="text-menu"]');
}

/** By position, since the menu lets the pointer through while it waits for its data. */
function overMenu({ clientX: x, clientY: y }: MouseEvent): boolean {
  const box = menuElement()?.getBoundingClientRect();
  return box !== undefined && box.left <= x && x <= box.right && box.top <= y && y <= box.bottom;
}

function entryAt({ clientY: y }: MouseEvent): TextMenuEntry | undefined {
  const row = [...menuElement()!.querySelectorAll('button')].find(button => {
    const { top, bottom } = button.getBoundingClientRect();
    return top <= y && y < bottom;
  });
  return choosable(textMenuEntries(currentMenu()!.data)).find(({ id }) => id === row?.dataset.entry);
}
