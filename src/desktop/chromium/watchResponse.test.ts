import { expect, onTestFinished, test, vi } from 'vitest';
import { watchResponse } from './watchResponse';

test('a page that is busy for a while is left alone; one that hangs is reported until it answers', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const told: string[] = [];
  const delays = [0, 10_000, 40_000];
  watchResponse(
    () => new Promise(resolve => setTimeout(resolve, delays.shift() ?? 0)),
    state => told.push(state),
  );
  await vi.advanceTimersByTimeAsync(20_000);
  expect(told).toEqual([]);
  await vi.advanceTimersByTimeAsync(100_000);
  expect(told).toEqual(['unresponsive', 'unresponsive', 'responsive']);
});
