// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { resetWindow } from '../../../test/support/fakeWindow';
import { useApp } from '../state/store';
import { followPanels, openInspector, showPanel, shownPanel, togglePanel } from './panels';

vi.mock('../engine-client/createEngineClient', () => import('../../../test/support/fakeEngineClient'));

beforeEach(() => {
  resetWindow();
  // followPanels looks for focus inside .sidebar and for clicks inside .viewer, so both elements
  // have to exist.
  document.body.innerHTML = '<aside class="sidebar"><button></button></aside><div class="viewer"></div>';
});

function inWindowOf(width: number): void {
  // The width has to be set first, since followPanels works out `covering` as soon as it is
  // called. Its disposer then removes the listeners when the test ends.
  (window as unknown as { happyDOM: { setViewport(size: { width: number }): void } }).happyDOM.setViewport({ width });
  onTestFinished(followPanels());
}
const inSight = () => [shownPanel(), useApp.getState().inspector];

test('a wide window shows both panels', () => {
  inWindowOf(1400);
  openInspector();
  expect(inSight()).toEqual(['Thumbnails', true]);
});

test('elsewhere the inspector covers the side panel until it closes, or until one is opened', () => {
  inWindowOf(1280);
  openInspector();
  expect(inSight()).toEqual(['', true]);
  // Covering leaves `sidebar` as it is, so the panel is back once the inspector closes.
  useApp.setState({ inspector: false });
  expect(inSight()).toEqual(['Thumbnails', false]);
  openInspector();
  // A covered panel counts as not shown, so this toggle brings it out instead of clearing it.
  togglePanel('Thumbnails');
  expect(inSight()).toEqual(['Thumbnails', false]);
  openInspector();
  showPanel('Layers');
  expect(inSight()).toEqual(['Layers', false]);
});

test('one that is opened from within the side panel leaves it open, until someone works on a page again', async () => {
  inWindowOf(1280);
  // Focus comes first, because the store's subscriber reads document.activeElement at the moment
  // the inspector opens.
  document.querySelector('button')!.focus();
  openInspector();
  expect(inSight()).toEqual(['Thumbnails', true]);
  document.querySelector('.viewer')!.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  // The click takes effect only after the 400 ms double-click delay, hence the polling.
  await vi.waitFor(() => expect(inSight()).toEqual(['', true]));
});

test.each([
  { why: 'that came by itself goes with its mode', before: false, reopened: false, stays: false },
  { why: 'that was open before stays', before: true, reopened: false, stays: true },
  { why: 'that came by itself, and was closed and opened again, stays', before: false, reopened: true, stays: true },
])('an inspector $why', ({ before, reopened, stays }) => {
  inWindowOf(1400);
  useApp.setState({ mode: 'Comment', inspector: before });
  openInspector();
  // Closing clears `openedIn`, and a plain setState doesn't set it again, so the mode change finds
  // nothing to close.
  if (reopened) for (const inspector of [false, true]) useApp.setState({ inspector });
  useApp.setState({ mode: 'Organize' });
  expect(useApp.getState().inspector).toBe(stays);
});
