import { expect, test } from 'vitest';
import { distance, type Point } from '../base/geometry';
import { nearestUnused } from './nearestUnused';

const character = (x: number, y: number, unicode = 'a') => ({ origin: [x, y] as Point, unicode, used: false });

test('finds what a look at every character finds, down to the last one', () => {
  let seed = 7;
  const below = (limit: number) => (seed = (seed * 48271) % 2147483647) % limit;
  // Multiples of four, so that many lie equally far and on the edges of cells.
  const coordinate = () => 4 * below(150) - 100;
  const characters = Array.from({ length: 1500 }, () => character(coordinate(), coordinate(), 'abc'[below(3)]));
  const find = nearestUnused(characters);
  for (let query = 0; query < 3000; query++) {
    const at: Point = [coordinate(), coordinate()];
    const text = ['', 'a', 'b', 'z'][below(4)];
    const within = [undefined, 0, 12, 48][below(4)];
    const expected = characters
      .filter(({ used, unicode, origin }) => !used && (!text || unicode === text) && distance(origin, at) <= (within ?? Infinity))
      .toSorted((a, b) => distance(a.origin, at) - distance(b.origin, at))[0];
    expect(find(at, text, within)).toBe(expected);
    if (expected) expected.used = true;
  }
});

test('reaches a character at a huge coordinate, and passes over those that lie nowhere', () => {
  const characters = [character(NaN, 0), character(0, 0), character(1e30, -1e30)];
  const find = nearestUnused(characters);
  characters[1]!.used = true;
  expect(find([0, 0])).toBe(characters[2]);
  expect(find([Infinity, 0])).toBeUndefined();
});
