import { expect, test, vi } from 'vitest';
import { engineAnswers, fakeClients, fakeTab } from '../../../../test/support/fakeEngineClient';
import { host } from '../../state/host';
import { useNotShown } from '../../state/notShown';
import { addTab } from '../../state/store';
import { useUI } from '../../state/ui';
import { withIsolatedCopy } from './withIsolatedCopy';

vi.mock('../../engine-client/createEngineClient', () => import('../../../../test/support/fakeEngineClient'));

addTab(fakeTab('a', [30, 10, 20]));
engineAnswers.mockImplementation((method, { bytes }) => {
  if (method === 'core.snapshot') return { bytes: new ArrayBuffer(12), state: { layers: [true, false] } };
  structuredClone(bytes, { transfer: [bytes as ArrayBuffer] });
  return fakeTab('copy').info;
});

test('the copy knows the pages given up by their places and the chosen layers, and tells of those that it skips', async () => {
  useNotShown.getState().setBlocked('a', [20, 30]);
  const answer = await withIsolatedCopy(host.ctx, 'a', (_client, { docId }, size) => {
    fakeClients.at(-1)!.send({ type: 'skipped', docId, method: 'core.text', pages: [1] });
    return { docId, size };
  });
  expect(answer).toEqual({ docId: 'copy', size: 12 });
  expect(engineAnswers.mock.lastCall![1].restore).toEqual({ blocked: [1, 3], layers: [true, false] });
  expect(useUI.getState().toast).toBe('1 page was left out: too complex to show.');
});

test("a job that fails still ends the copy's engine, and only that", async () => {
  await expect(withIsolatedCopy(host.ctx, 'a', () => Promise.reject(new Error('Broken')))).rejects.toThrow('Broken');
  expect(fakeClients.at(-1)!.terminate).toHaveBeenCalledOnce();
  expect(fakeClients[0]!.terminate).not.toHaveBeenCalled();
});
