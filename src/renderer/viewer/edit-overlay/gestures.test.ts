import { expect, test } from 'vitest';
import type { Point, Rect } from '../../../shared/pageSpaces';
import { pageModel, transformRect, type ResizeHandle } from '../../geometry';
import type { SelectionItem } from '../../host/types';
import { bandSelection, beginGesture, followPointer, meantAt, pick, snapMove, type GestureKind } from './gestures';
import { userHandle } from './handles';
import { findAgain } from './selectionItems';

const PAGE: Rect<'page'> = [0, 0, 600, 800];
const item = (id: string, bounds: Rect<'page'> = [100, 100, 200, 150], kind = 'path'): SelectionItem => ({
  id,
  providerId: 'test',
  kind,
  docId: 'a',
  pageId: 1,
  bounds,
});

test.each<[string, Point<'page'>, number[], string[]]>([
  ['far from every line', [30, 20], [30, 20], []],
  ["centre on the page's centre", [147, 20], [150, 20], ['x300']],
  ["both axes, to a target's edges", [203, 348], [200, 350], ['x300', 'y500']],
])('snapping: %s', (_, delta, moved, lines) => {
  const { distance, guides } = snapMove([100, 100, 200, 150], delta, [[400, 500, 440, 540]], PAGE, 5);
  expect([distance, guides.map(({ axis, value }) => axis + value)]).toEqual([moved, lines]);
});

test.each<[string, GestureKind, string, Point<'page'>, Point<'page'>, boolean, number[]]>([
  ['a trembling click moves nothing', 'move', 'path', [150, 120], [151, 121], false, [100, 100, 200, 150]],
  ['what is dragged to the next page stays in reach', 'move', 'path', [150, 120], [150, 990], false, [100, 788, 200, 838]],
  ['a press beside a handle makes no jump', 'e', 'path', [206, 125], [226, 125], false, [100, 100, 220, 150]],
  ['an image keeps its proportions', 'se', 'image', [200, 150], [300, 150], false, [100, 100, 300, 200]],
  ['a resize never mirrors', 'e', 'path', [200, 125], [0, 125], false, [100, 100, 102, 150]],
  ['Shift turns in steps', 'rotate', 'path', [150, 50], [250, 130], true, [125, 75, 175, 175]],
])('%s', (_, kind, itemKind, from, to, shift, box) => {
  const gesture = followPointer(beginGesture(kind, from, [item('a', undefined, itemKind)]), to, shift, {
    page: PAGE,
    targets: [],
    scale: 1,
  });
  expect(transformRect(gesture.matrix, gesture.box).map(Math.round)).toEqual(box);
});

test.each<[ResizeHandle, Point<'page'>, number[]]>([
  ['e', [300, 125], [100, 75, 300, 175]],
  ['n', [150, 75], [75, 75, 225, 150]],
])('what is turned keeps its right angles at handle %s', (handle, to, box) => {
  const from: Point<'page'> = handle === 'e' ? [200, 125] : [150, 100];
  const begun = beginGesture(handle, from, [{ ...item('a'), isTurned: true }]);
  const { matrix } = followPointer(begun, to, false, { page: PAGE, targets: [], scale: 1 });
  expect([matrix[0] === matrix[3], transformRect(matrix, begun.box)]).toEqual([true, box]);
});

test.each([
  { why: 'the later provider wins', selected: '', shift: false, after: 'b' },
  { why: 'what is selected wins, and the selection stays', selected: 'ac', shift: false, after: 'ac' },
  { why: 'Shift adds the upper one', selected: 'a', shift: true, after: 'ab' },
  { why: 'Shift takes it out again', selected: 'ab', shift: true, after: 'a' },
])('where two are hit: $why', ({ selected, shift, after }) => {
  const items = (ids: string) => [...ids].map(id => item(id));
  expect(pick(items('ab'), [150, 120], items(selected), shift)?.selection).toEqual(items(after));
});

test('a rubber band takes what it touches, but not the border that it is drawn within', () => {
  const band = { ...beginGesture('rubber', [50, 50], []), current: [150, 120] as Point<'page'> };
  const [border, touched, other] = [item('border', PAGE), item('touched'), item('other', [300, 300, 400, 400])];
  expect(bandSelection(band, [border, touched, other])).toEqual([touched]);
});

test.each<{ what: string; under: Rect<'page'>; meant: string }>([
  { what: 'a figure that it flows around', under: [150, 110, 190, 140], meant: 'picture' },
  { what: 'a picture that all of it stands on', under: [0, 0, 600, 800], meant: 'text' },
])('a press beside the lines of a text, on $what, means the $meant', ({ under, meant }) => {
  const text = { ...item('text'), isBeside: () => true };
  expect(meantAt([item('picture', under), text], [170, 120])?.id).toBe(meant);
});

test.each<[number, ResizeHandle, ResizeHandle]>([
  [0, 'n', 'n'],
  [90, 'n', 'w'],
  [180, 'ne', 'sw'],
  [270, 'n', 'e'],
])('on a page turned by %i, handle %s of a hairline moves %s', (rotation, shown, moved) => {
  const page = pageModel('a', { id: 1, index: 0, width: 600, height: 800, rotation, label: '' });
  expect(userHandle(page, [100, 100, 200, 100], shown)).toBe(moved);
});

test('items are found again by id or by place, each once, and not as something else', () => {
  const fresh = [item('twin 1'), item('twin 2'), item('kept', [0, 0, 9, 9]), item('picture', [300, 300, 320, 320], 'image')];
  const old = [item('kept', [50, 50, 60, 60]), item('a'), item('b'), item('gone', [300, 300, 320, 320])];
  expect(findAgain(old, fresh).map(({ id }) => id)).toEqual(['kept', 'twin 2', 'twin 1']);
  expect(findAgain(old, fresh, { a: ['twin 1'] }).map(({ id }) => id)).toEqual(['kept', 'twin 1', 'twin 2']);
});
