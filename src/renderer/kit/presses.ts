// What an unsteady hand means: a press that moves a little is a click, and one that follows at once is its second half.

/** In pixels. */
const REACH = 7;
/** Within it no drag is meant, however long it takes: a hand is never quite still. */
const STAYS_WITHIN = 4;
/** Two taps of a finger lie further apart. */
const REACH_OF_TAPS = 25;
/** In milliseconds, from press to release. A drag over so short a way, as over a single digit, takes longer. */
const CLICK_MS = 300;
/** In milliseconds, from press to press. A click for its own sake takes longer. */
const QUICK_MS = 500;
/** What lies over something else, and may go with a click. */
const COVERS = '[role="dialog"], [role="menu"], .annot-layer';
const MOUSE_EVENTS = ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click', 'dblclick'] as const;

let press: PointerEvent | undefined;
let latest: PointerEvent | undefined;
/** What the press was on, if it lies over something else. */
let pressedCover: Element | null = null;
let isStray = false;
let isSecondBeside = false;

function isQuickAndNear(event: MouseEvent | undefined, longest = QUICK_MS, reach = REACH): boolean {
  if (!press || !event || event.timeStamp - press.timeStamp >= longest) return false;
  return Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) <= reach;
}

/** Whether the pointer that is held, or just released, has so far only clicked. */
export const isClick = () => isQuickAndNear(latest, CLICK_MS);

/** Whether the press, however slow, has ended where it began: so a link is followed, and no text selected or page moved. */
export const hasStayed = () => isClick() || isQuickAndNear(latest, Infinity, STAYS_WITHIN);

/**
 * For what a double-click would switch on and off again. The browser counts only clicks at the same place. Who goes on clicking means
 * each further one.
 */
export const isSecondClick = ({ detail }: { detail: number }) => detail === 2 || (detail === 1 && isSecondBeside);

/** Comes before all that hears of the pointer. */
export function followPresses(): void {
  const options = { capture: true };
  window.addEventListener('pointermove', event => (latest = event), options);
  window.addEventListener('pointerup', event => (latest = event), options);
  window.addEventListener('pointerdown', onPress, options);
  for (const type of MOUSE_EVENTS) window.addEventListener(type, keepStray, options);
  // The browser takes it for a drag of the page, tab or bookmark there, and makes no click of it.
  window.addEventListener('drop', event => isQuickAndNear(event) && keep(event), options);
  window.addEventListener('dragend', event => isQuickAndNear(event) && clickAgain(press!), options);
}

const controlOf = ({ target }: PointerEvent) => (target as Element).closest('button, input');

/** Also where the first press has taken its own control away, as in a list whose next row has moved up. */
function isOnSameControl(first: PointerEvent, second: PointerEvent): boolean {
  const pressed = controlOf(first);
  return pressed === controlOf(second) || pressed?.isConnected === false;
}

function onPress(event: PointerEvent): void {
  const isSecond = isQuickAndNear(event);
  const reach = event.pointerType === 'touch' ? REACH_OF_TAPS : REACH;
  isStray = pressedCover?.isConnected === false && isQuickAndNear(event, QUICK_MS, reach);
  const isBeside = event.clientX !== press?.clientX || event.clientY !== press.clientY;
  // On a page that is shown small, the next tick box of a form may be as near.
  isSecondBeside = isSecond && isBeside && !isSecondBeside && isOnSameControl(press!, event);
  pressedCover = (event.target as Element).closest(COVERS);
  press = latest = event;
}

function clickAgain(at: PointerEvent): void {
  document.elementFromPoint(at.clientX, at.clientY)?.dispatchEvent(new MouseEvent('click', at));
}

/** The second half of a double-click isn't meant for what has come to light by the first. */
function keepStray(event: MouseEvent): void {
  const isByKey = event.type === 'click' && event.detail === 0;
  if (isStray && !isByKey) keep(event);
}

function keep(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}
