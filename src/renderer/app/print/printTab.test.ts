// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { pagesWithIds } from '../../../../test/support/fakeEngineClient';
import { answerQuestion, holdNextCall, main, openTab, resetWindow, shownToast } from '../../../../test/support/fakeWindow';
import { useNotShown } from '../../state/notShown';
import { holdEdit } from '../../state/openEditors';
import { activeTab } from '../../state/store';
import { useFrame } from '../frameStore';
import { drawPrintPage } from './drawPrintPage';
import { printTab } from './printTab';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));
// It needs a canvas, so it is tried in the real window.
vi.mock('./drawPrintPage', () => ({ drawPrintPage: vi.fn(async () => new ArrayBuffer(8)) }));

const draw = vi.mocked(drawPrintPage);
const { begin, addPage, finish, cancel } = main.printStream;
let docId: string;

beforeEach(() => {
  resetWindow();
  const pages = pagesWithIds(Array.from({ length: 600 }, (_, index) => index + 1));
  docId = openTab('a.pdf', { pages, pageCount: pages.length });
});

async function print(range: string): Promise<void> {
  const printing = printTab(activeTab()!);
  await answerQuestion('Print document', JSON.stringify({ range, copies: 2, sizing: 'actual', grayscale: true }));
  await printing;
}

function job() {
  const [pages, finished, ended] = [addPage, finish, cancel].map(step => step.mock.calls.length);
  return { pages, finished, ended, progress: useFrame.getState().printing };
}

test('more than 500 pages are refused before one is drawn', async () => {
  await expect(print('1-501')).rejects.toThrow('Print job is limited to 500 pages.');
  expect([begin.mock.calls, draw.mock.calls]).toEqual([[], []]);
  await print('1-500');
  expect(begin).toHaveBeenCalledWith({ name: 'a.pdf', copies: 2, sizing: 'actual', grayscale: true });
  expect(job()).toEqual({ pages: 500, finished: 1, ended: 1, progress: null });
});

test.each([
  { range: '1-5', pages: 3, finished: 1, told: '2 pages could not be drawn and were left out of the print.' },
  { range: '2-3', pages: 1, finished: 1, told: '1 page could not be drawn and was left out of the print.' },
  { range: '1-2', pages: 0, finished: 0, told: 'Nothing was printed: the chosen pages could not be drawn.' },
])('pages that cannot be drawn are left out of $range', async ({ range, pages, finished, told }) => {
  useNotShown.getState().setBlocked(docId, [1]);
  draw.mockRejectedValueOnce(new Error('PAGE_TOO_COMPLEX:2'));
  await print(range);
  expect([job(), shownToast()]).toEqual([{ pages, finished, ended: 1, progress: null }, told]);
});

test('cancelling during the last page prints nothing', async () => {
  addPage.mockResolvedValueOnce();
  const lastPage = holdNextCall(addPage);
  const printing = print('4-5');
  await lastPage.reached;
  expect(useFrame.getState().printing).toMatchObject({ page: 2, total: 2 });
  useFrame.getState().printing!.cancel();
  lastPage.release();
  await printing;
  expect(job()).toEqual({ pages: 2, finished: 0, ended: 1, progress: null });
});

test('the next page is drawn while one is sent, and a refused page ends the job', async () => {
  addPage.mockRejectedValueOnce(new Error('Print page is too large.'));
  await expect(print('1-5')).rejects.toThrow('Print page is too large.');
  expect([draw.mock.calls.length, job()]).toEqual([2, { pages: 1, finished: 0, ended: 1, progress: null }]);
});

test('any other failure ends the job', async () => {
  draw.mockRejectedValueOnce(new Error('PDF engine failed.'));
  await expect(print('1-3')).rejects.toThrow('PDF engine failed.');
  expect(job()).toEqual({ pages: 0, finished: 0, ended: 1, progress: null });
});

test('nothing is printed without the text of an open editor', async () => {
  onTestFinished(holdEdit(docId, () => false));
  await printTab(activeTab()!);
  expect(begin).not.toHaveBeenCalled();
});
