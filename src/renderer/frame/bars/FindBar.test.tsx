// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { pagesWithIds } from '../../../../test/support/fakeEngineClient';
import { fakeFile, holdNextCall, main, openTab, operations, resetWindow } from '../../../../test/support/fakeWindow';
import { run } from '../../app/execute';
import { useFrame } from '../../app/frameStore';
import { onWindowKey } from '../../app/keyboard';
import { openFiles } from '../../app/openDocuments';
import { windowActions } from '../../app/windowActions';
import { host } from '../../state/host';
import { useApp } from '../../state/store';
import { FindBar } from './FindBar';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));
vi.mock('../../engine-client/windowWorkers', () => ({ prepareWorker() {} }));

beforeEach(resetWindow);
afterEach(cleanup);

const settled = () => act(() => new Promise(resolve => setTimeout(resolve)));

test('pages with words that are no text are looked for and told once a search has ended; letterheads only where it found nothing', async () => {
  openTab('a.pdf', { pages: pagesWithIds([7, 8, 9]), pageCount: 3 });
  const kinds: Record<number, string> = { 7: 'few', 9: 'many' };
  operations['core.hiddenWords'].mockImplementation(({ pageId }) => kinds[pageId as number]);
  useApp.setState({ findOpen: true, query: 'bold' });
  useFrame.setState({ searching: true });
  render(<FindBar />);
  await settled();
  expect(operations['core.hiddenWords']).not.toHaveBeenCalled();

  act(() => useFrame.setState({ searching: false }));
  await settled();
  screen.getByText('Words on pages 1, 3 are pictures or shapes, which no search finds');
  act(() => useApp.setState({ hits: [{ pageId: 8, pageIndex: 1, quads: [] }] }));
  screen.getByText('Words on page 3 are pictures or shapes, which no search finds');
});

test('what is typed for Find while a large file opens is all there once that is shown, however often Find was asked for', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false); // it would draw the field too late
  window.addEventListener('keydown', onWindowKey);
  host.ctx.commands.register({ id: 'find', title: 'Find', run: windowActions.find });
  const insert = vi.fn((_command: string, _shows: boolean, text: string) => useApp.setState({ query: text }));
  Object.assign(document, { execCommand: insert });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
    window.removeEventListener('keydown', onWindowKey);
  });
  useFrame.setState({ starting: false });
  const reading = holdNextCall(main.readFile);
  const FindBarOfApp = () => useApp(state => state.findOpen) && <FindBar />;
  render(<FindBarOfApp />);

  const isOpen = openFiles([fakeFile('large.pdf')]);
  run('find');
  run('find');
  const type = (key: string) =>
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  for (const letter of 'tenant') {
    type(letter);
    await vi.advanceTimersByTimeAsync(1000);
  }
  reading.release();
  await isOpen;
  await vi.advanceTimersByTimeAsync(100);
  expect(insert.mock.calls).toEqual([['insertText', false, 'tenant']]);
  expect(useFrame.getState().findRequests).toBe(1);
});
