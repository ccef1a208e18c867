// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { engineAnswers, pagesWithIds } from '../../../../test/support/fakeEngineClient';
import { host } from '../../state/host';
import { notShownActions, useNotShown } from '../../state/notShown';
import { useUI } from '../../state/ui';
import { pageBitmaps } from '../images/pageBitmaps';
import { PageView } from './PageView';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));

const page = pagesWithIds([7])[0]!;
const picture = () => ({ bitmap: { width: 6, height: 8, close() {} } });
const never = () => new Promise(() => {});
const pass = (milliseconds = 200) => act(() => vi.advanceTimersByTimeAsync(milliseconds));
const rendersAre = (answer: () => unknown) =>
  engineAnswers.mockImplementation(method => (method === 'core.render' ? answer() : never()));
const renders = () => engineAnswers.mock.calls.filter(([method]) => method === 'core.render').map(([, args]) => args);

function view(props: Partial<ComponentProps<typeof PageView>> = {}) {
  const viewport = { x: 0, y: 0, width: 500, height: 500 };
  return (
    <PageView
      {...{ docId: 'doc', revision: 0, page, zoom: 0.75, rotation: 0, pixelRatio: 1, presence: 'visible', viewport, ...props }}
    />
  );
}

beforeEach(() => {
  vi.useFakeTimers();
  rendersAre(picture);
});
afterEach(() => {
  cleanup();
  pageBitmaps.clear();
  engineAnswers.mockReset();
  useNotShown.getState().forget('doc');
  useUI.setState({ toast: '' });
  vi.useRealTimers();
});

test('asks for the quick image, then the sharp one; never for an image that it has had', async () => {
  const { rerender } = render(view());
  for (const props of [{ zoom: 1.5 }, { zoom: 0.75 }, { revision: 1 }, { revision: 2, presence: 'held' as const }]) {
    await pass();
    rerender(view(props));
  }
  await pass();
  expect(renders().map(args => args.scale)).toEqual([0.55, 1, 2, 1]);
});

test('a page near the view lets the one in it go first', async () => {
  render(view({ page: { ...page, id: 6 }, viewport: { x: 0, y: 900, width: 500, height: 500 } }));
  render(view());
  await pass();
  expect(renders().map(args => args.pageId)).toEqual([7, 7, 6, 6]);
});

test.each([
  { error: 'PAGE_TOO_COMPLEX:7', words: /too complex to show/, toast: '' },
  { error: 'PAGE_NOT_SHOWN:7 jpx', words: /newer kind of PDF/, toast: '' },
  { error: 'Out of memory.', words: /could not be shown/, toast: 'Out of memory.' },
])('after "$error" it says why there is no page, and tries again at the next change', async ({ error, words, toast }) => {
  rendersAre(() => Promise.reject(new Error(error)));
  const { rerender } = render(view());
  await pass();
  expect([screen.getByRole('status').textContent, useUI.getState().toast]).toEqual([expect.stringMatching(words), toast]);
  rendersAre(picture);
  rerender(view({ revision: 1 }));
  await pass();
  expect(screen.queryByRole('status')).toBeNull();
});

test('a blocked page asks nothing until it is tried again', async () => {
  const { setBlocked } = useNotShown.getState();
  setBlocked('doc', [7]);
  vi.spyOn(notShownActions, 'retry').mockImplementation(async docId => setBlocked(docId, []));
  render(view());
  await pass();
  expect(engineAnswers).not.toHaveBeenCalled();
  fireEvent.click(screen.getByRole('button', { name: 'Try again' }));
  await pass();
  expect([screen.queryByRole('status'), screen.getByRole('group').getAttribute('aria-busy')]).toEqual([null, 'false']);
});

test('a slow page says so after five seconds', async () => {
  let finish = () => {};
  rendersAre(() => new Promise(resolve => (finish = () => resolve(picture()))));
  const { container } = render(view({ zoom: 0.25 }));
  await pass(4999);
  expect(container.textContent).toBe('Loading page 1');
  await pass(1);
  expect(container.textContent).toBe('Loading page 1This is taking longer than usual.');
  finish();
  await pass();
  expect(container.textContent).toBe('');
});

test('a tool gets its points with the zoom and both rotations undone', () => {
  const onPointerDown = vi.fn();
  onTestFinished(host.ctx.tools.register({ id: 'pen', cursor: 'crosshair', onPointerDown }));
  host.ctx.tools.activate('pen');
  const { container } = render(view({ page: { ...page, rotation: -270 }, rotation: 90, zoom: 1.5 }));
  fireEvent.pointerDown(container.querySelector('.tool-overlay')!, { clientX: 20, clientY: 40 });
  expect(onPointerDown).toHaveBeenCalledWith(
    expect.objectContaining({ docId: 'doc', pageId: 7, width: 800, height: 600 }),
    [790, 580],
  );
});

test('its menu has the entries for the page, then those for the document', () => {
  const run = vi.fn();
  onTestFinished(host.ctx.contextMenu.add('document', { id: 'all', label: 'Count pages', run }));
  onTestFinished(host.ctx.contextMenu.add('page', { id: 'one', label: 'Stamp page', run() {} }));
  render(view());
  fireEvent.contextMenu(screen.getByRole('group'));
  expect(screen.getAllByRole('menuitem').map(item => item.textContent)).toEqual(['Stamp page', 'Count pages']);
  fireEvent.click(screen.getByText('Count pages'));
  expect([run.mock.calls.length, screen.queryByRole('menu')]).toEqual([1, null]);
});
