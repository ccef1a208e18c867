// The one text menu of the page. It opens at once with the edit commands; what the main process knows is filled in later.
import { create } from 'zustand';
import type { TextMenuData } from '../../shared/requests';
import { NOTHING_KNOWN } from '../../shared/textMenu';
import { bridge } from '../bridge';
import { choosable, textMenuEntries, type TextMenuEntry } from './textMenuEntries';

export interface OpenMenu {
  id: number;
  x: number;
  y: number;
  /** The field. It keeps the focus while the menu is open. */
  place: HTMLElement;
  data: TextMenuData | null;
  /** When the rows last moved, on the clock of events. */
  changedAt: number;
  /** The id of the highlighted entry. */
  active: string | null;
}

/** A click that comes sooner after the rows have moved was aimed at a row that is no longer there. */
export const SETTLE_MS = 250;
const ANSWER_WAIT_MS = 3500;

export const useTextMenu = create<{ menu: OpenMenu | null }>(() => ({ menu: null }));
let menus = 0;
/** Runs while an ask has no answer. */
let asking: ReturnType<typeof setTimeout> | undefined;

export const currentMenu = () => useTextMenu.getState().menu;
const show = (menu: OpenMenu | null) => useTextMenu.setState({ menu });

export function openMenu(place: HTMLElement, x: number, y: number): void {
  show({ id: ++menus, x, y, place, data: null, changedAt: performance.now(), active: null });
}

export function closeMenu(): void {
  if (currentMenu()) show(null);
}

export function highlight(active: string | null): void {
  const menu = currentMenu();
  if (menu && menu.active !== active) show({ ...menu, active });
}

export function askRuntime(id: number): void {
  const menu = currentMenu();
  if (menu?.id !== id || menu.data) return;
  clearTimeout(asking);
  asking = setTimeout(() => fill(NOTHING_KNOWN, id), ANSWER_WAIT_MS);
  bridge.spelling.menu.ask(id, true).catch(() => {});
}

/** The answer to the ask of menu `id`. It is dropped when that menu is no longer the open one. */
export function fill(data: TextMenuData, id: number | null): void {
  const menu = currentMenu();
  if (menu?.id !== id) return;
  clearTimeout(asking);
  const [before, after] = [textMenuEntries(menu.data), textMenuEntries(data)];
  const hasMoved = before.length !== after.length || before.some((entry, index) => entry.id !== after[index]!.id);
  const staysActive = choosable(after).some(entry => entry.id === menu.active);
  show({ ...menu, data, changedAt: hasMoved ? performance.now() : menu.changedAt, active: staysActive ? menu.active : null });
}

/** `clickedAt` is given for clicks, and not for keys. */
export function choose(entry: TextMenuEntry | undefined, clickedAt?: number): void {
  const menu = currentMenu();
  if (!menu || !entry?.action || entry.disabled) return;
  if (clickedAt !== undefined && clickedAt < menu.changedAt + SETTLE_MS) return;
  bridge.spelling.menu.run(entry.action).catch(() => {});
  closeMenu();
}
