// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { followPresses, isClick, isSecondClick } from './presses';

followPresses();

test('the second half of a double-click is on what the first was on, not on the tick box beside it, and no third click', () => {
  document.body.innerHTML = '<input type="checkbox"><input type="checkbox">';
  const [first, next] = document.querySelectorAll('input');
  const isSecond = [first!, next!, next!, next!].map((box, index) => {
    box.dispatchEvent(new PointerEvent('pointerdown', { clientX: 5 * index, bubbles: true }));
    return isSecondClick({ detail: 1 });
  });
  expect(isSecond).toEqual([false, false, true, false]);
  expect(isSecondClick({ detail: 3 })).toBe(false);
});

test.each([
  { by: 'an unsteady click', milliseconds: 200, click: true },
  { by: 'a drag over a single digit', milliseconds: 400, click: false },
])('a pointer that is held for $milliseconds ms and moves a little is $by', ({ milliseconds, click }) => {
  for (const [type, timeStamp, clientX] of [
    ['pointerdown', 0, 0],
    ['pointerup', milliseconds, 6],
  ] as const) {
    const event = new PointerEvent(type, { clientX, bubbles: true });
    document.body.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }));
  }
  expect(isClick()).toBe(click);
});

test('the second tap of a finger reaches nothing that the first has uncovered, a little beside it either', () => {
  const onPage = vi.fn();
  document.body.addEventListener('pointerdown', onPage);
  for (const [pointerType, reached] of [
    ['touch', 0],
    ['mouse', 1],
  ] as const) {
    document.body.innerHTML = '<div role="dialog"></div>';
    const press = (clientX: number) => new PointerEvent('pointerdown', { pointerType, clientX, bubbles: true, cancelable: true });
    document.body.firstElementChild!.dispatchEvent(press(100));
    document.body.innerHTML = '';
    onPage.mockClear();
    document.body.dispatchEvent(press(115));
    expect(onPage).toHaveBeenCalledTimes(reached);
  }
});
