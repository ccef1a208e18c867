import { expect, test } from 'vitest';
import { formatBytes } from './formatBytes';

test.each([
  [1023, '1023 B'],
  [1536, '1.5 KB'],
  [10_240, '10 KB'],
  [2.25 * 2 ** 20, '2.25 MB'],
  [512 * 2 ** 20, '512.0 MB'],
])('%d bytes are %s', (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
});
