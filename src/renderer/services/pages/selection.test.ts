import { expect, test } from 'vitest';
import { pagesWithIds } from '../../../../test/support/fakeEngineClient';
import { clickSelection, keySelection, shownSelection } from './selection';

const pages = pagesWithIds([10, 20, 30, 40, 50]);

test.each([
  { why: 'in page order', ids: [40, 99, 10], current: 2, shown: [10, 40] },
  { why: 'the current page when all selected ones are gone', ids: [99], current: 2, shown: [30] },
  { why: 'nothing without a current page', ids: [], current: 7, shown: [] },
])('the selection is shown $why', ({ ids, current, shown }) => {
  expect(shownSelection({ ids }, pages, current)).toEqual(shown);
});

test.each([
  { why: 'plain', shown: [10, 20], id: 40, keys: {}, next: { ids: [40], anchor: 40, focus: 40 } },
  { why: 'Ctrl adds', shown: [10], id: 40, keys: { ctrl: true }, next: { ids: [10, 40], anchor: 40, focus: 40 } },
  { why: 'Ctrl takes away', shown: [10], id: 10, keys: { ctrl: true }, next: { ids: [], anchor: 10, focus: 10 } },
  {
    why: 'Shift, from the anchor',
    anchor: 40,
    shown: [50],
    id: 20,
    keys: { shift: true },
    next: { ids: [20, 30, 40], anchor: 40, focus: 20 },
  },
  {
    why: 'Shift, the anchor gone',
    anchor: 99,
    shown: [20],
    id: 30,
    keys: { shift: true },
    next: { ids: [20, 30], anchor: 20, focus: 30 },
  },
  { why: 'Shift, nothing shown', shown: [], id: 30, keys: { shift: true }, next: { ids: [30], anchor: 30, focus: 30 } },
  {
    why: 'both',
    anchor: 30,
    shown: [10, 30],
    id: 50,
    keys: { shift: true, ctrl: true },
    next: { ids: [10, 30, 40, 50], anchor: 30, focus: 50 },
  },
  { why: 'on no page', anchor: 10, shown: [10], id: 99, keys: {}, next: { ids: [10], anchor: 10 } },
])('a click: $why', ({ anchor, shown, id, keys, next }) => {
  expect(clickSelection(pages, { ids: shown, anchor }, shown, id, keys)).toEqual(next);
});

test.each([
  { why: 'plain', target: 3, keys: {}, next: { ids: [40], anchor: 40, focus: 40 } },
  {
    why: 'Shift, from the anchor',
    anchor: 10,
    target: 2,
    keys: { shift: true },
    next: { ids: [10, 20, 30], anchor: 10, focus: 30 },
  },
  { why: 'Shift, without one', target: 2, keys: { shift: true }, next: { ids: [20, 30], anchor: 20, focus: 30 } },
  { why: 'Ctrl moves the focus alone', anchor: 10, target: 4, keys: { ctrl: true }, next: { ids: [20], anchor: 10, focus: 50 } },
  { why: 'to no page', target: 5, keys: {}, next: { ids: [20] } },
])('a key: $why', ({ anchor, target, keys, next }) => {
  expect(keySelection(pages, { ids: [20], anchor }, 1, target, keys)).toEqual(next);
});
