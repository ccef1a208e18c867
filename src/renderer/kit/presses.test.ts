// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { followPresses, isSecondClick } from './presses';

test('the second half of a double-click is on what the first was on, and not on the tick box beside it', () => {
  followPresses();
  document.body.innerHTML = '<input type="checkbox"><input type="checkbox">';
  const [first, next] = document.querySelectorAll('input');
  const isSecond = [first!, next!, next!].map((box, index) => {
    box.dispatchEvent(new PointerEvent('pointerdown', { clientX: 5 * index, bubbles: true }));
    return isSecondClick({ detail: 1 });
  });
  expect(isSecond).toEqual([false, false, true]);
});
