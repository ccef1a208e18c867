// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { fakeFile, holdNextCall, main, openTab, resetWindow, shownToast } from '../../../test/support/fakeWindow';
import { DEFAULT_SETTINGS } from '../../shared/settings';
import { useFrame } from '../app/frameStore';
import { encryptionChoice, RESTORED } from '../app/questions';
import { host } from '../state/host';
import { activeTab, setView, updateInfo, updateTab, useApp } from '../state/store';
import { request } from '../state/ui';
import { App } from './App';

vi.mock('../engine-client/createEngineClient', () => import('../../../test/support/fakeEngineClient'));
// They draw pages, and are tried in the real window.
vi.mock('../viewer/Viewer', () => ({ Viewer: () => null }));
vi.mock('../strip/PageStrip', () => ({ PageStrip: () => null }));

beforeEach(resetWindow);
afterEach(cleanup);

const field = (label: string) => screen.getByLabelText<HTMLInputElement>(label, { selector: 'input, select' });
const type = (label: string, value: string) => fireEvent.change(field(label), { target: { value } });
const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });
const settled = () => act(() => new Promise(resolve => setTimeout(resolve)));

function openSettings(): void {
  main.settings.set.mockImplementation(async patch => ({ ...DEFAULT_SETTINGS, ...patch }));
  render(<App />);
  fireEvent.click(button('Settings'));
}

test('without a document there is the start screen with the five newest files', () => {
  const recent = [300, 1_500_000, 1, 1, 1, 1].map((size, index) => ({ ...fakeFile(`${index}.pdf`), size, lastOpened: 0 }));
  useFrame.setState({ starting: false, recent });
  render(<App />);
  expect(screen.getAllByText(/KB$/).map(line => line.textContent.split(' · ')[1])).toEqual([
    '1 KB',
    '1465 KB',
    '1 KB',
    '1 KB',
    '1 KB',
  ]);
  expect([button('Save').disabled, screen.queryByLabelText('View controls')]).toEqual([true, null]);
});

test('a panel of a plugin gets a button or fills its fixed place, and costs only itself when it fails', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const broken = () => {
    throw new Error('Broken.');
  };
  onTestFinished(host.ctx.panels.register('left', { id: 'Comments', title: 'All comments', component: broken }));
  onTestFinished(host.ctx.panels.register('left', { id: 'Layers', title: 'Layers', component: () => 'Two layers' }));
  openTab('a.pdf');
  render(<App />);
  const rail = within(screen.getByRole('navigation')).getAllByRole('button');
  expect(rail.map(({ title }) => title).join()).toBe(
    'Thumbnails,Bookmarks,Attachments,Layers,Search results,History,All comments',
  );
  fireEvent.click(button('All comments'));
  screen.getByText('Comments could not be shown.');
  fireEvent.click(button('Layers'));
  screen.getByText('Two layers');
  fireEvent.click(button('Layers'));
  expect(screen.queryByRole('complementary')).toBeNull();
});

test('in Organize the inspector shows no comment, whose "Delete" would be taken for that of the pages', () => {
  const docId = openTab('a.pdf');
  onTestFinished(host.ctx.inspector.register('annotation', () => 'A highlight'));
  host.ctx.selection.set([{ id: '7', providerId: 'annotations', kind: 'annotation', docId, pageId: 1, bounds: [0, 0, 9, 9] }]);
  useApp.setState({ inspector: true, mode: 'Comment' });
  render(<App />);
  screen.getByText('A highlight');
  act(() => useApp.setState({ mode: 'Organize' }));
  expect(screen.queryByText('A highlight')).toBeNull();
  act(() => host.ctx.selection.set([]));
});

test('the page field takes only pages that exist, and lets a number be typed on', () => {
  openTab('a.pdf');
  render(<App />);
  const seen = ['', '0', '2', '24'].map(text => {
    type('Page number', text);
    return [field('Page number').value, activeTab()!.page];
  });
  expect(seen).toEqual([
    ['', 0],
    ['0', 0],
    ['2', 1],
    ['24', 1],
  ]);
  fireEvent.blur(field('Page number'));
  expect(field('Page number').value).toBe('2');
});

test.each([
  { info: { hasSignatures: true }, notice: 'Changes will invalidate the signature. Saving creates a copy.' },
  { info: { repaired: true }, notice: 'This file was repaired while opening. Save a copy before editing further.' },
])('until a copy of it is in front, a document says: $notice', ({ info, notice }) => {
  const docId = openTab('a.pdf');
  updateInfo(docId, info);
  render(<App />);
  screen.getByText(notice);
  act(() => updateTab(docId, { wasSaved: true }));
  expect(screen.queryByText(notice)).toBeNull();
});

test.each([
  { view: { zoom: 0.33 }, shown: '33%', entries: 16 },
  { view: { zoom: 0.5 }, shown: '50%', entries: 15 },
  { view: { zoom: 0.658, fit: 'page' as const }, shown: 'Fit page (66%)', entries: 15 },
])('the zoom list shows $shown', ({ view, shown, entries }) => {
  setView(openTab('a.pdf'), view);
  render(<App />);
  const list = screen.getByLabelText<HTMLSelectElement>('Zoom');
  expect([list.options[list.selectedIndex]!.textContent, list.options.length]).toEqual([shown, entries]);
});

test('of 100,000 results only the rows around the current one are drawn', () => {
  openTab('a.pdf');
  const hits = Array.from({ length: 100_000 }, (_, pageIndex) => ({ pageId: 1, pageIndex, quads: [] }));
  useApp.setState({ sidebar: 'Search results', query: 'e', hits, hitIndex: 70_000 });
  const { container } = render(<App />);
  fireEvent.scroll(container.querySelector('.panel-rows')!);
  expect(screen.getAllByText(/^Page \d+: e$/).length).toBeLessThan(50);
  expect(screen.getByRole('button', { current: true }).textContent).toBe('Page 70001: e');
});

test("letters typed into the author's name outlast the answer to an earlier one", async () => {
  openSettings();
  const [first, second] = [holdNextCall(main.settings.set), holdNextCall(main.settings.set)];
  type('Author name', 'A');
  type('Author name', 'An');
  first.release();
  await settled();
  expect([useApp.getState().settings.authorName, field('Author name').value]).toEqual(['A', 'An']);
  second.release();
  await settled();
  expect([useApp.getState().settings.authorName, field('Author name').value]).toEqual(['An', 'An']);
});

test.each([
  { label: 'Theme', value: 'dark', stored: 'light' },
  { label: 'Author name', value: 'Ann', stored: '' },
])('a refused $label does not look accepted', async ({ label, value, stored }) => {
  openSettings();
  main.settings.set.mockRejectedValueOnce(new Error('The disk is full.'));
  type(label, value);
  await settled();
  expect([field(label).value, shownToast()]).toEqual([stored, 'The setting was not changed: The disk is full.']);
});

test('each prompt starts with its own text, hidden when it asks for a password', () => {
  render(<App />);
  act(() => void request('prompt', 'Name', 'first'));
  type('Name', 'typed');
  act(() => void request('prompt', 'Name', 'second'));
  expect([field('Name').type, field('Name').value]).toEqual(['text', 'second']);
  act(() => void request('prompt', 'Owner Password'));
  expect(field('Owner Password').type).toBe('password');
});

test('a question that comes with its document asks for no frame after frame while it stands', async () => {
  openTab('a.pdf');
  void request('confirm', 'Keep it?');
  render(<App />);
  const frames = vi.spyOn(window, 'requestAnimationFrame');
  onTestFinished(() => frames.mockRestore());
  await act(() => new Promise(resolve => setTimeout(resolve, 250)));
  expect(frames.mock.calls.length).toBe(0);
});

test('a restored document cannot keep its protection', () => {
  render(<App />);
  act(() => void encryptionChoice(RESTORED));
  expect(button('Keep protection').disabled).toBe(true);
});

test('the window is not called ready while it opens its first file', () => {
  useFrame.setState({ starting: true });
  render(<App />);
  expect(screen.getByText(/Opening…|Ready/).textContent).toBe('Opening…');
  act(() => useFrame.setState({ starting: false }));
  expect(screen.getByText(/Opening…|Ready/).textContent).toBe('Ready');
});
