import { expect, test } from 'vitest';
import { toLocal, toScreen, type Box } from './boxes';
import { barStillFits, placeBar, type BarScene } from './placeBar';

const box = (left: number, top: number, right: number, bottom: number): Box => ({ left, top, right, bottom });
const everything = box(0, 0, 800, 600);
const plain: BarScene = {
  frame: box(200, 200, 500, 240),
  row: { width: 172, height: 36 },
  column: { width: 36, height: 100 },
  visible: everything,
  blocked: [],
  ownText: [],
  rtl: false,
  dock: true,
};
const aboveAndBelow = [box(200, 0, 500, 198), box(200, 242, 500, 600)];

test.each<[string, Partial<BarScene>, object]>([
  ['under the frame', {}, { x: 200, y: 246, slot: 'outside' }],
  ['from the right for such text', { rtl: true }, { x: 328, y: 246 }],
  ['above at the foot of the view', { visible: box(0, 0, 800, 250) }, { x: 200, y: 158 }],
  ['beside, between other text', { blocked: aboveAndBelow }, { x: 522, y: 200, column: false }],
  ['upright in a narrow margin', { blocked: aboveAndBelow, visible: box(190, 0, 570, 600) }, { x: 522, column: true }],
  ['inside, where no letters are', { frame: everything, ownText: [box(0, 0, 800, 500)] }, { x: 625, y: 561, slot: 'inside' }],
  ['docked', { frame: everything, ownText: [everything] }, { slot: 'docked' }],
  ['where it hides least', { frame: everything, ownText: [everything], dock: false }, { slot: 'forced', column: true }],
])('the bar goes %s, and may stay there', (_, changes, expected) => {
  const scene = { ...plain, ...changes };
  expect(placeBar(scene)).toMatchObject(expected);
  expect(barStillFits(scene, placeBar(scene))).toBe(true);
});

test('it leaves when the text reaches it', () => {
  expect(barStillFits({ ...plain, frame: box(200, 200, 500, 255) }, placeBar(plain))).toBe(false);
});

test.each([90, 180, 270] as const)('a box turned by %i turns back', turn => {
  const layer = { width: 600, height: 800 };
  expect(toLocal(toScreen(plain.frame, turn, layer), turn, layer)).toEqual(plain.frame);
});
