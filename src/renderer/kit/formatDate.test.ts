import { expect, test, vi } from 'vitest';
import { formatDay } from './formatDate';

test('a date that runs from right to left stays whole among English words', () => {
  const inOwnLanguage = vi.spyOn(Date.prototype, 'toLocaleDateString');
  inOwnLanguage.mockReturnValueOnce('01\u200f/02\u200f/2027').mockReturnValueOnce('1 Feb 2027');
  expect([formatDay(0), formatDay(0)]).toEqual(['\u206701\u200f/02\u200f/2027\u2069', '1 Feb 2027']);
});
