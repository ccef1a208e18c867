/*
 * Runs `effectOfKey` over a table of key presses and compares the whole effect, so an empty one,
 * which swallows the key, differs from none. Each press starts from the page with id 3 at index 2,
 * which is current, focused and the anchor.
 */
import { expect, test } from 'vitest';
import { pagesWithIds } from '../../../test/support/fakeEngineClient';
import { effectOfKey } from './stripKeys';

const pages = pagesWithIds([1, 2, 3, 4, 5, 6]);
/**
 * Ids count from 1 and targets from 0. PageDown goes from index 2 by 4 to 6, which is clamped to
 * 5, the page with id 6.
 */
const only = (id: number) => ({ selection: { ids: [id], anchor: id, focus: id }, target: id - 1 });

test.each([
  { keys: 'ArrowDown', effect: only(4) },
  { keys: 'Ctrl+ArrowLeft', effect: only(2) },
  { keys: 'PageDown', effect: only(6) },
  { keys: 'Home', effect: only(1) },
  { keys: 'Shift+End', effect: { selection: { ids: [3, 4, 5, 6], anchor: 3, focus: 6 }, target: 5 } },
  { keys: 'Ctrl+a', effect: { selection: { ids: [1, 2, 3, 4, 5, 6], anchor: 1, focus: 3 } } },
  { keys: 'Escape', ids: [2, 3], effect: { selection: { ids: [], anchor: 3, focus: 3 } } },
  { keys: 'Escape', effect: undefined },
  { keys: 'Ctrl+End', effect: undefined },
  { keys: 'Alt+Home', effect: {} },
  { keys: 'Alt+ArrowLeft', effect: { nudge: -1 } },
])('$keys with $ids selected', ({ keys, ids = [3], effect }) => {
  // Reversed, the key comes first and the modifiers follow: "Ctrl+ArrowLeft" gives "ArrowLeft" and
  // ["Ctrl"].
  const [key = '', ...held] = keys.split('+').reverse();
  const press = {
    key,
    code: '',
    ctrlKey: held.includes('Ctrl'),
    shiftKey: held.includes('Shift'),
    altKey: held.includes('Alt'),
    metaKey: false,
  };
  expect(effectOfKey(press, { pages, selection: { ids, anchor: 3, focus: 3 }, current: 2, focused: 2, screenful: 4 })).toEqual(
    effect,
  );
});
