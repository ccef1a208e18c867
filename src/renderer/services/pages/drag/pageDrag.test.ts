// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest';
import { edgeSpeed } from './edgeScroller';
import { beginPageDrag, draggedPages, droppedPages, PAGE_MIME } from './pageDrag';

test.each([
  { text: '{"docId":"a","ids":[1,2]}', drag: { docId: 'a', ids: [1, 2] } },
  { text: '{"docId":"a","ids":[1.5]}', drag: null },
  { text: 'null', drag: null },
  { text: '{', drag: null },
])('a drop that the window knows nothing of is read from $text', ({ text, drag }) => {
  expect(droppedPages({ types: [PAGE_MIME], getData: () => text } as unknown as DataTransfer)).toEqual(drag);
});

test('a drag whose end nobody has told of ends with the first move without a button', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const lastsAfterMove = (buttons: number) => window.dispatchEvent(new MouseEvent('mousemove', { buttons })) && !!draggedPages();
  beginPageDrag(new Event('dragstart') as DragEvent, { docId: 'a', ids: [1] });
  const atOnce = lastsAfterMove(0);
  vi.advanceTimersByTime(250);
  expect([atOnce, lastsAfterMove(1), lastsAfterMove(0)]).toEqual([true, true, false]);
});

test('the nearer to an edge, the faster a list scrolls', () => {
  expect([-50, 10, 48, 452, 453, 500].map(y => edgeSpeed(y, { top: 0, bottom: 500 }, 48))).toEqual([-24, -20, 0, 0, 4, 24]);
});
