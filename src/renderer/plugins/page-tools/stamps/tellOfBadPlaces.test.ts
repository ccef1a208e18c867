// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { engineAnswers, pagesWithIds } from '../../../../../test/support/fakeEngineClient';
import { edit, openTab, operations, resetWindow, shownToast } from '../../../../../test/support/fakeWindow';
import { toast } from '../../../state/ui';
import { tellOfBadPlaces } from './tellOfBadPlaces';

vi.mock('../../../engine-client/createEngineClient', () => import('../../../../../test/support/fakeEngineClient'));

const PAGE_IDS = Array.from({ length: 30 }, (_, index) => index + 1);
let docId: string;
/** The pages of each call. */
let asked: number[][];

beforeEach(() => {
  resetWindow();
  docId = openTab('a.pdf', { pages: pagesWithIds(PAGE_IDS), pageCount: PAGE_IDS.length });
  asked = [];
  engineAnswers.mockImplementation((method, args) => {
    if (method === 'example.rotate') return operations[method](args);
    const pageIds = args.pageIds as number[];
    asked.push(pageIds);
    return pageIds.filter(id => id % 10 === 0);
  });
});

test('pages on which a header lies badly are told, after a look at a few at a time', async () => {
  toast('Added.');
  await tellOfBadPlaces('Added.', { kind: 'header-footer', docId, pageIds: PAGE_IDS, stampId: 's' });
  expect(shownToast()).toBe('Added. On pages 10, 20, 30 it lies on what was there already, or close to it.');
  expect(asked.flat()).toEqual(PAGE_IDS);
  expect(Math.max(...asked.map(pages => pages.length))).toBeLessThan(10);
});

test('the next change of the document ends the look', async () => {
  toast('Added.');
  const looking = tellOfBadPlaces('Added.', { kind: 'background', docId, pageIds: PAGE_IDS, stampId: 's' });
  await edit(docId);
  await looking;
  expect(shownToast()).toBe('Added.');
  expect(asked.length).toBeLessThan(3);
});
