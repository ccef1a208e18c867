import { expect, test } from 'vitest';
import { RenderCache } from './RenderCache';

const picture = (bytes: number) => ({ pixels: new Uint8ClampedArray(bytes), width: bytes / 4, height: 1, elapsedMs: 5 });

test('the least recently used pictures make room, but not for one that could never fit', () => {
  const cache = new RenderCache(100);
  cache.remember('a', picture(40));
  cache.remember('b', picture(40));
  cache.find('a');
  cache.remember('c', picture(40));
  cache.remember('huge', picture(104));
  expect(['a', 'b', 'c', 'huge'].filter(key => cache.find(key))).toEqual(['a', 'c']);
});
