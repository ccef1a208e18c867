// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { changeResult, engineAnswers, fakeTab } from '../../../test/support/fakeEngineClient';
import { fakeFile, main, resetWindow } from '../../../test/support/fakeWindow';
import { smoke } from './smoke';

vi.mock('../engine-client/createEngineClient', () => import('../../../test/support/fakeEngineClient'));

test('a white page is no drawing, and a failure is reported with what was found before it', async () => {
  resetWindow();
  engineAnswers.mockResolvedValueOnce({ pixels: new Uint8ClampedArray([240, 255, 255, 0]) });
  engineAnswers.mockRejectedValueOnce(new Error('PDF engine failed.'));
  await smoke(fakeTab('input').info);
  expect(main.smoke.complete).toHaveBeenCalledExactlyOnceWith({
    checks: { open: true, render: false },
    timings: { renderMs: expect.any(Number) },
    error: 'Error: PDF engine failed.',
  });
});

test.each([
  { attempts: [], offline: true },
  { attempts: ['https://example.org/'], offline: false },
])('with the network attempts $attempts the program counts as offline: $offline', async ({ attempts, offline }) => {
  resetWindow();
  const { info } = fakeTab('input');
  const anyAnswer = { ...changeResult(1), ...info, dirty: true, pixels: new Uint8ClampedArray(4), bytes: new ArrayBuffer(1) };
  engineAnswers.mockImplementation(async method => (method === 'core.pageInfo' ? info.pages : anyAnswer));
  main.smoke.save.mockResolvedValue(fakeFile('saved.pdf'));
  main.diagnostics.networkAttempts.mockResolvedValue(attempts);
  await smoke(info);
  expect(main.smoke.complete.mock.lastCall![0]).toMatchObject({ checks: { offline } });
});
