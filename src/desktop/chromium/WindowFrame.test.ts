import { afterEach, expect, test, vi } from 'vitest';
import { WindowFrame } from './WindowFrame';

afterEach(() => void vi.useRealTimers());

test('a window manager that keeps the window small is asked for the least size twice, and then obeyed', async () => {
  vi.useFakeTimers();
  const screen = { width: 1366, height: 741 };
  let requests = 0;
  const send = async (method: string) => {
    if (method === 'Browser.setWindowBounds') {
      requests++;
      frame.resized(screen); // it grows for a moment
    }
    return { bounds: { width: 683, height: 700, windowState: 'normal' } };
  };
  const frame = new WindowFrame({ session: { send } } as never, { minWidth: 820, minHeight: 600 } as never, () => {});
  frame.resized(screen);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(requests).toBe(2);
});
