// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeFile, main, openNames, openTab, resetWindow } from '../../../test/support/fakeWindow';
import type { RecoveryEntry } from '../../shared/files';
import { activeTab } from '../state/store';
import { restoreRecovery } from './restoreRecovery';

vi.mock('../engine-client/createEngineClient', () => import('../../../test/support/fakeEngineClient'));
vi.mock('../engine-client/windowWorkers', () => ({ prepareWorker() {} }));

beforeEach(resetWindow);

const { handle } = fakeFile('a.pdf');

test.each([
  { why: 'has the handle of its file', others: [], names: ['a.pdf'], handle },
  { why: 'takes the place of its file, and can be saved there', others: [{ dirty: false }], names: ['a.pdf'], handle },
  { why: 'spares newer work in its file', others: [{ dirty: true }], names: ['a.pdf', 'a.pdf'], handle: '' },
])('a restored document $why', async ({ others, names, handle: expected }) => {
  for (const info of others) openTab('a.pdf', info);
  main.recent.viewOf.mockResolvedValue({ page: 2, zoom: 2, rotation: 0, layout: 'single' });
  const entry: RecoveryEntry = { id: 'old', name: 'a.pdf', originalHandle: handle, createdAt: 5, revision: 1, encrypted: true };
  await restoreRecovery(entry);
  expect(openNames()).toEqual(names);
  expect(activeTab()).toMatchObject({
    recoverySourceId: 'old',
    file: { handle: expected, size: 20 },
    info: { dirty: true, encrypted: true },
    page: expected ? 2 : 0,
  });
});
