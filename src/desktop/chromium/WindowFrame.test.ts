import { afterEach, expect, test, vi } from 'vitest';
import { WindowFrame } from './WindowFrame';

const OPTIONS = { width: 1440, height: 900, minWidth: 820, minHeight: 600, show: true };
const SCREEN = { width: 1366, height: 741 };

afterEach(() => void vi.useRealTimers());

test('a window manager that keeps the window small is asked for the least size twice, and then obeyed', async () => {
  vi.useFakeTimers();
  let requests = 0;
  const send = async (method: string) => {
    if (method === 'Browser.setWindowBounds') {
      requests++;
      frame.resized(SCREEN); // it grows for a moment
    }
    return { bounds: { width: 683, height: 700, windowState: 'normal' } };
  };
  const frame = new WindowFrame({ session: { send } } as never, OPTIONS as never, () => {});
  frame.resized(SCREEN);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(requests).toBe(2);
});

test.each([
  { why: 'the first size is made to fit a small screen', size: [1439, 899], becomes: [1161, 629] },
  { why: 'one that nearly fills it stays, though under Wayland its shadow counts', size: [1372, 742], becomes: [1372, 742] },
  { why: 'a larger one may lie across two screens', size: [2600, 700], becomes: [2600, 700] },
])('$why', async ({ size: [width, height], becomes }) => {
  vi.useFakeTimers();
  let bounds = { width, height, windowState: 'normal' };
  const send = async (method: string, params: { bounds: typeof bounds }) => {
    if (method === 'Browser.setWindowBounds') bounds = { ...bounds, ...params.bounds };
    return { bounds };
  };
  const frame = new WindowFrame({ session: { send } } as never, OPTIONS as never, () => {});
  frame.resized(SCREEN);
  await vi.advanceTimersByTimeAsync(60_000);
  expect([bounds.width, bounds.height]).toEqual(becomes);
});
