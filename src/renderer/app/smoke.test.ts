// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { engineAnswers, fakeTab } from '../../../test/support/fakeEngineClient';
import { main, resetWindow } from '../../../test/support/fakeWindow';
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
