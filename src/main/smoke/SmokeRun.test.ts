import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { numberedPages } from '../../../test/support/fixtures/pdfFile';
import { startShell } from '../../../test/support/startShell';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { putFile } from '../../../test/support/window/windowDriver';
import type { FakeDesktop } from '../../desktop/fake/FakeDesktop';

beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}));
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

async function startSmokeTest({ output = 'out.json', prepare = (_: FakeDesktop): unknown => undefined } = {}) {
  const folder = temporaryFolder();
  const argv = [putFile(folder, 'in.pdf', numberedPages(1)), '--smoke-test', join(folder, 'in.pdf'), join(folder, output)];
  const shell = await startShell({ argv, prepare });
  const outcome = async () => ({
    code: await shell.desktop.app.ended,
    ...JSON.parse(readFileSync(join(folder, output), 'utf8')),
  });
  return { ...shell, folder, outcome };
}

test.each([
  { result: { checks: { open: true }, timings: { renderMs: 4 } }, code: 0 },
  { result: { checks: {}, error: '' }, code: 0 },
  { result: { checks: { open: true, save: false } }, code: 1 },
  { result: { checks: { open: true }, error: 'Broken.' }, code: 1 },
])('$result ends with $code', async ({ result, code }) => {
  const { desktop, ask, outcome } = await startSmokeTest();
  expect(await ask('startup')).toMatchObject({ smoke: true, files: [{ name: 'in.pdf' }] });
  await ask('smoke-complete', result);
  const storage = { settings: true, recovery: true, encryptedRecovery: true };
  expect(await outcome()).toEqual({ code, ...result, environment: expect.objectContaining({ version: '1.2.3', storage }) });
  expect(desktop.window.options.show).toBe(false);
  expect(readdirSync(join(desktop.app.userData, 'recovery')).join()).not.toContain('storage-check');
});

test('a keyring that does not answer is reported, and fails nothing', async () => {
  const { ask, outcome } = await startSmokeTest({ prepare: desktop => (desktop.keyring.state.available = false) });
  await ask('smoke-complete', { checks: {} });
  expect(await outcome()).toMatchObject({ code: 0, environment: { storage: { encryptedRecovery: expect.any(String) } } });
});

test('a saved copy is kept only when it passes its read-back', async () => {
  const { ask, folder } = await startSmokeTest();
  await expect(ask('smoke-save', { bytes: numberedPages(2).buffer, expectedPageCount: 3 })).rejects.toThrow('could not be saved');
  const { name } = await ask('smoke-save', { bytes: numberedPages(2).buffer, expectedPageCount: 2 });
  expect(readdirSync(folder)).toEqual(['in.pdf', name]);
});

test.each<{ why: string; happen(desktop: FakeDesktop): unknown; error: RegExp }>([
  { why: 'crashes', happen: desktop => desktop.window.crash(), error: /crashed/ },
  { why: 'loses its window', happen: desktop => desktop.window.close(), error: /closed/ },
  { why: 'never finishes', happen: () => vi.advanceTimersByTime(5 * 60_000), error: /did not finish/ },
])('a run that $why writes that, and ends with 1', async ({ happen, error }) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { desktop, outcome } = await startSmokeTest();
  happen(desktop);
  expect(await outcome()).toEqual({ code: 1, checks: {}, error: expect.stringMatching(error) });
});

test('so does one that cannot start', async () => {
  const { outcome } = await startSmokeTest({
    prepare: desktop => (desktop.app.ready = () => Promise.reject(new Error('No browser.'))),
  });
  expect(await outcome()).toEqual({ code: 1, checks: {}, error: 'Error: No browser.' });
});

test('a result that cannot be written ends the run with 1', async () => {
  const { desktop, ask } = await startSmokeTest({ output: 'in.pdf/out.json' });
  await expect(ask('smoke-complete', { checks: {} })).rejects.toThrow();
  expect(await desktop.app.ended).toBe(1);
});
