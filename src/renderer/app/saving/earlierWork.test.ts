// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { main, openTab, resetWindow } from '../../../../test/support/fakeWindow';
import { earlierWork } from './earlierWork';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));

test('what is open now is never offered as the work of an earlier session', async () => {
  resetWindow();
  const entry = { name: 'a.pdf', createdAt: 0, revision: 1, encrypted: false };
  openTab('restored.pdf', {}, { recoverySourceId: 'source' });
  const ids = [openTab('a.pdf', { dirty: true }), 'source', 'left'];
  main.recovery.list.mockResolvedValue(ids.map(id => ({ ...entry, id })));
  expect(await earlierWork()).toEqual([{ ...entry, id: 'left' }]);
});
