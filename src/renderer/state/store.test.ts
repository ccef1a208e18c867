import { beforeEach, expect, test } from 'vitest';
import { fakeTab } from '../../../test/support/fakeEngineClient';
import { holdTyping } from './openEditors';
import { activateTab, activeTab, addTab, removeTab, setView, showPage, useApp } from './store';

beforeEach(() => {
  useApp.setState(useApp.getInitialState());
  for (const docId of ['a', 'b', 'c']) addTab(fakeTab(docId));
});

test.each([
  { removed: ['a'], active: 'c' },
  { removed: ['b'], active: 'a' },
  { removed: ['a', 'b', 'c'], active: null },
])('with a in front, removing $removed leaves $active in front', ({ removed, active }) => {
  activateTab('a');
  removed.forEach(removeTab);
  expect(useApp.getState().activeId).toBe(active);
});

test.each([
  { asked: 99, shown: 2 },
  { asked: -1, shown: 0 },
  { asked: NaN, shown: 1 },
])('from page 1 of three, asking for $asked shows $shown', ({ asked, shown }) => {
  showPage('c', 1);
  showPage('c', asked);
  expect(activeTab()!.page).toBe(shown);
});

test('a write that changes nothing redraws nothing', () => {
  const before = useApp.getState();
  setView('a', { zoom: 1, page: 0 });
  showPage('closed', 1);
  activateTab('closed');
  expect(useApp.getState()).toBe(before);
});

test('another mode or tab waits for what was typed, a later choice replaces it, and all else changes at once', async () => {
  activateTab('a');
  let take = () => {};
  const taken = new Promise<void>(resolve => (take = resolve));
  const place = () => {
    const { mode, activeId, hand } = useApp.getState();
    return [mode, activeId, hand];
  };
  useApp.setState({ mode: 'Edit' });
  const release = holdTyping(
    'a',
    () => taken,
    () => {},
  );
  useApp.setState({ mode: 'View', hand: true });
  activateTab('b');
  activateTab('c');
  useApp.setState({ mode: 'Edit' });
  expect(place()).toEqual(['Edit', 'a', true]);
  release();
  take();
  await expect.poll(place).toEqual(['Edit', 'c', true]);
});
