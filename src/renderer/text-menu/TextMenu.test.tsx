// @vitest-environment happy-dom
import { act, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TextMenuData } from '../../shared/requests';
import { NOTHING_KNOWN } from '../../shared/textMenu';
import { installTextMenu } from './installTextMenu';

/**
 * Here Cut cannot be chosen, which the tests use for a disabled row.
 */
const WRONG: TextMenuData = { word: 'teh', suggestions: ['the', 'ten'], can: { ...NOTHING_KNOWN.can, cut: false } };
const EDITING = ['Cut', 'Copy', 'Paste', 'Select all'];
const ROW_HEIGHT = 20;

/**
 * These mocks serve all the tests, so their calls are cleared after each one.
 */
const main = { ask: vi.fn(async (_menu: number) => {}), run: vi.fn(async () => {}), onData: vi.fn(() => () => {}) };
let uninstall: () => void;
let field: HTMLElement;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('pellix', { spelling: { menu: main } });
  // The menu is 200 by 200 at the top left, with its buttons one below the other.
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
    // The third button, at index 2, reaches from 40 to 60. Whatever is not a button gets the
    // menu's whole rectangle.
    const row = [...document.querySelectorAll('button')].findIndex(button => button === this);
    return row < 0 ? new DOMRect(0, 0, 200, 200) : new DOMRect(0, row * ROW_HEIGHT, 200, ROW_HEIGHT);
  });
  document.body.innerHTML = '<textarea></textarea>';
  field = document.querySelector('textarea')!;
  act(() => void (uninstall = installTextMenu()));
});
afterEach(() => {
  act(uninstall);
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.clearAllMocks();
});

const menu = () => screen.queryByTestId('text-menu');
const rows = () => screen.getAllByRole('menuitem').map(row => row.textContent);
/**
 * Moves the clock inside `act`, so that what the timers change is rendered before the next check.
 */
const wait = (ms: number) => act(() => void vi.advanceTimersByTime(ms));
const press = (key: string, more = {}) => fireEvent.keyDown(field, { key, ...more });
const highlighted = () => document.querySelector('[aria-current]')?.textContent;

/** Answers the function through which the main process answers this menu. */
function open(target = field, at = { clientX: 300, clientY: 300 }) {
  fireEvent.contextMenu(target, at);
  wait(50);
  // The number is read now and kept, so the function returned for an earlier menu still answers
  // under that menu's number after another has opened.
  const [id] = main.ask.mock.lastCall ?? [];
  // Has no fallback, unlike the line above: it counts on a listener being there even when the
  // target gets no menu.
  const [listener] = main.onData.mock.lastCall as unknown as [(data: TextMenuData, menu?: number) => void];
  return (data: TextMenuData) => act(() => listener(data, id));
}

/**
 * The events go to the field and only their coordinates point at a row: row 4 is pressed at a
 * height of 81, inside its 80 to 100. The click gets its time from `performance.now()`, to go with
 * the clock that the test moves.
 */
function clickRow(row: number): void {
  const at = { clientX: 10, clientY: row * ROW_HEIGHT + 1 };
  fireEvent.mouseDown(field, at);
  const click = new MouseEvent('click', { ...at, bubbles: true });
  fireEvent(field, Object.defineProperty(click, 'timeStamp', { value: performance.now() }));
}

test('opens with the edit commands; a click just after the suggestions have pushed in is ignored', () => {
  const answer = open();
  expect(rows()).toEqual(EDITING);
  wait(1000);
  answer(WRONG);
  expect(rows()).toEqual(['the', 'ten', 'Add to dictionary', 'Ignore', ...EDITING]);
  // At 249 ms after the answer a click does nothing; one more millisecond and it counts. Row 4 is
  // the disabled Cut, which neither runs nor closes the menu, so the click on row 1 still finds it
  // open.
  wait(249);
  clickRow(0);
  expect(main.run).not.toHaveBeenCalled();
  wait(1);
  clickRow(4); // disabled
  clickRow(1);
  expect(main.run.mock.calls).toEqual([[{ kind: 'replace', word: 'ten' }]]);
  expect(menu()).toBeNull();
});

test('the keys pass over what cannot be chosen, and go round', () => {
  const answer = open();
  press('ArrowDown');
  expect(highlighted()).toBe('Cut');
  answer({ ...WRONG, suggestions: [] });
  expect(rows()[0]).toBe('No suggestions');
  // Once the answer has come nothing is highlighted, and Shift leaves it so. ArrowUp then starts
  // from the end, and ArrowDown goes round to the top, past "No suggestions". The step from Ignore
  // to Copy passes over Cut.
  const visited = ['Shift', 'ArrowUp', 'ArrowDown', 'ArrowDown', 'ArrowDown', 'End', 'Home'].map(
    key => (press(key), highlighted()),
  );
  expect(visited).toEqual([undefined, 'Select all', 'Add to dictionary', 'Ignore', 'Copy', 'Select all', 'Add to dictionary']);
  press('Enter');
  expect(main.run.mock.calls).toEqual([[{ kind: 'add', word: 'teh' }]]);
});

// Enter runs a row only when one is highlighted. Here none is, so the menu closes and the field
// gets the key.
test.each([
  { key: 'Escape', reachesField: false },
  { key: 'Enter', reachesField: true },
  { key: 'ArrowDown', ctrlKey: true, reachesField: true },
  { key: 'a', reachesField: true },
])('$key closes the menu; it reaches the field: $reachesField', ({ reachesField, key, ctrlKey }) => {
  const heard = vi.fn();
  // Listens on the field itself, so Escape passes only if it is stopped before it gets there.
  field.addEventListener('keydown', heard);
  open();
  press(key, { ctrlKey });
  expect([menu(), heard.mock.calls.length > 0]).toEqual([null, reachesField]);
});

test.each<[string, () => unknown]>([
  ['a press elsewhere', () => fireEvent.mouseDown(field, { clientX: 500, clientY: 10 })],
  ['the loss of the focus', () => fireEvent.focusOut(field)],
  ['another size of the window', () => fireEvent.resize(window)],
])('%s closes the menu', (_, happen) => {
  open();
  happen();
  expect(menu()).toBeNull();
});

test("an earlier menu's answer is dropped, and without its own a menu makes do with the edit commands", () => {
  const answerFirst = open();
  open();
  // Carries the first menu's number while the second is open, so the second goes on waiting. It
  // becomes ready by itself once the 3500 ms have passed.
  answerFirst(WRONG);
  expect(menu()!.dataset.ready).toBe('false');
  wait(3500);
  expect([menu()!.dataset.ready, rows()]).toEqual(['true', EDITING]);
});

test('stays inside the window', () => {
  open(field, { clientX: innerWidth - 1, clientY: innerHeight - 1 });
  // The menu's 200 and a margin of 8 make 208, counted from the right and lower edges.
  expect(menu()!.style).toMatchObject({ left: `${innerWidth - 208}px`, top: `${innerHeight - 208}px` });
});

test.each([
  ['<input type="search">', true],
  ['<input type="date">', false],
  ['<input readonly>', false],
  ['<textarea disabled></textarea>', false],
])('%s has the menu: %s', (html, hasMenu) => {
  field.insertAdjacentHTML('afterend', html);
  open(field.nextElementSibling as HTMLElement);
  expect(menu() !== null).toBe(hasMenu);
});
