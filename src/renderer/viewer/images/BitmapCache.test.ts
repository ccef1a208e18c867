import { expect, test, vi } from 'vitest';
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

test('the page in view and its neighbours have room also where a screen shows them with four times the pixels', async () => {
  vi.stubGlobal('devicePixelRatio', 2);
  const { pageBitmaps } = await import('./pageBitmaps');
  for (const page of ['this', 'next', 'previous']) pageBitmaps.set(page, { width: 3148, height: 4074, close() {} });
  expect(pageBitmaps.size).toBe(3);
});
