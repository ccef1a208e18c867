import { expect, test } from 'vitest';
import { BitmapCache } from './BitmapCache';

test('frees what was used longest ago, what is replaced and what is cleared, but never the newest image', () => {
  const freed: string[] = [];
  const cache = new BitmapCache(1000);
  const put = (key: string, bytes: number) => cache.set(key, { width: bytes / 4, height: 1, close: () => void freed.push(key) });
  put('a', 400);
  put('b', 400);
  cache.get('a');
  put('c', 400);
  expect(freed).toEqual(['b']);
  put('a', 600);
  expect([freed, cache.size]).toEqual([['b', 'a'], 2]);
  put('huge', 4000);
  expect([cache.size, cache.get('huge')?.width]).toEqual([1, 1000]);
  cache.clear();
  expect([freed, cache.size]).toEqual([['b', 'a', 'c', 'a', 'huge'], 0]);
});
