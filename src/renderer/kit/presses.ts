// What an unsteady hand means: a press that moves a little is a click, and no drag.

/** In pixels and milliseconds. A drag over so short a way takes longer. */
const REACH = 7;
const QUICK_MS = 500;

let press: PointerEvent | undefined;
let latest: PointerEvent | undefined;

function isQuickAndNear(event: MouseEvent | undefined): boolean {
  if (!press || !event || event.timeStamp - press.timeStamp >= QUICK_MS) return false;
  return Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) <= REACH;
}

/** Whether the pointer that is held, or just released, has so far only clicked. */
export const isClick = () => isQuickAndNear(latest);

/** Comes before all that hears of the pointer. */
export function followPresses(): void {
  const options = { capture: true };
  window.addEventListener('pointermove', event => (latest = event), options);
  window.addEventListener('pointerup', event => (latest = event), options);
  window.addEventListener('pointerdown', event => (press = latest = event), options);
  // The browser takes it for a drag of the page, tab or bookmark there, and makes no click of it.
  window.addEventListener('drop', event => isQuickAndNear(event) && keep(event), options);
  window.addEventListener('dragend', event => isQuickAndNear(event) && clickAgain(press!), options);
}

function clickAgain(at: PointerEvent): void {
  document.elementFromPoint(at.clientX, at.clientY)?.dispatchEvent(new MouseEvent('click', at));
}

function keep(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}
