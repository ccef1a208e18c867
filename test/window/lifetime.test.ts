// The real program beside a second start, a crash and a kill.
import { spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, readFileSync, readlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { programFolder } from '../../src/main/programFolder';
import type { Bridge } from '../../src/shared/requests';
import { numberedPages } from '../support/fixtures/pdfFile';
import { temporaryFolder } from '../support/temporaryFolder';
import { browserProcesses, spawnProgram } from '../support/window/startApplication';
import { button, drawnPage, putFile, recoverable, startForTest, tabNames, turnPage } from '../support/window/windowDriver';

declare const pellix: Bridge;

async function exitCodeOf(args: string[], env: NodeJS.ProcessEnv): Promise<number> {
  const [code] = await once(spawnProgram(args, env), 'exit');
  return code as number;
}

test('a second start hands over its file and leaves; a smoke test runs by itself', async () => {
  const folder = temporaryFolder();
  const { page, userData } = await startForTest({});
  putFile(folder, '-typed.pdf', numberedPages(1));
  const env = { PELLIX_DATA: userData, INIT_CWD: folder };

  expect(await exitCodeOf(['-typed.pdf'], env)).toBe(0);
  await expect.poll(() => tabNames(page)).toEqual(['-typed.pdf']);

  expect(await exitCodeOf(['--smoke-test', 'missing.pdf', 'result.json'], env)).toBe(1);
  const result = JSON.parse(readFileSync(join(folder, 'result.json'), 'utf8'));
  expect(result).toEqual({ checks: {}, error: expect.stringContaining('missing.pdf') });
});

test('after a crash of the page a new window offers the snapshots, and closing that ends the program', async () => {
  const home = temporaryFolder();
  const stick = temporaryFolder();
  const env = { HOME: home, XDG_CONFIG_HOME: join(home, '.config'), INIT_CWD: stick };
  const application = await startForTest({ args: [putFile(stick, 'work.pdf', numberedPages(1))], env });
  await drawnPage(application.page, 1).waitFor();
  // Else a drive could not be taken off.
  const processes = [application.processId, ...browserProcesses(application.userData)];
  expect(processes.filter(id => readlinkSync(`/proc/${id}/cwd`) === stick)).toEqual([]);
  await application.page.evaluate(
    numbers => pellix.recovery.write('doc', 'unsaved.pdf', undefined, Uint8Array.from(numbers).buffer, 1, false, false, false),
    [...numberedPages(1)],
  );

  const page = await application.crashPage();
  // Work that nobody wants must not be offered for ever.
  await button(page, 'Delete the changes to unsaved.pdf').click();
  await button(page, 'Continue').click();
  await page.getByRole('dialog').first().waitFor({ state: 'detached' });
  expect(await recoverable(page)).toEqual([]);
  await application.closeWindow();
  expect(await application.ended).toBe(0);
  await expect.poll(() => browserProcesses(application.userData)).toEqual([]);
  // A dump of the page's memory would hold the documents.
  const written = [home, application.userData].flatMap(folder => readdirSync(folder, { recursive: true, encoding: 'utf8' }));
  expect(written.filter(name => name.endsWith('.dmp'))).toEqual([]);
});

test('a browser that is ended from outside counts as a crash, and the last change is offered again', async () => {
  const application = await startForTest({ args: [putFile(temporaryFolder(), 'work.pdf', numberedPages(1))] });
  await turnPage(application.page, 1);
  await expect.poll(() => recoverable(application.page)).toEqual(['work.pdf']);
  const page = await application.endBrowser();
  await button(page.getByRole('dialog', { name: 'Restore recovered documents?' }), 'Restore').waitFor();
  expect(await page.getByText('are lost').count()).toBe(0);
});

test("the user's own start names a missing file, and opens no debugging port whatever the environment says", () => {
  const userData = temporaryFolder();
  const env = {
    ...process.env,
    PELLIX_DATA: userData,
    PELLIX_TEST: 'hidden',
    DISPLAY: '',
    WAYLAND_DISPLAY: '',
    INIT_CWD: userData,
  };
  const start = [join(programFolder, 'scripts/start.mjs'), '--driven=hidden', 'typo.pdf'];
  const { stderr } = spawnSync(process.execPath, start, { env, encoding: 'utf8', timeout: 60_000 });
  expect(stderr).toContain(`${join(userData, 'typo.pdf')} was not found.`);
  expect(stderr).toContain('No screen was found.');
  expect(existsSync(join(userData, 'browser/DevToolsActivePort'))).toBe(false);
});

test('a file opens also when the browser can keep nothing, as on a full disk', async () => {
  const userData = temporaryFolder();
  mkdirSync(join(userData, 'browser/Default'), { recursive: true });
  putFile(userData, 'browser/Default/Service Worker', numberedPages(1)); // where it has a folder for that
  const { page } = await startForTest({ args: [putFile(temporaryFolder(), 'work.pdf', numberedPages(1))], userData });
  await drawnPage(page, 1).waitFor();
});

test('the first start from a home folder on a network drive brings the window', async () => {
  const userData = `/proc/${process.pid}/root${temporaryFolder()}`; // no local drive, as far as the program sees
  const { page } = await startForTest({ args: [putFile(temporaryFolder(), 'work.pdf', numberedPages(1))], userData });
  await drawnPage(page, 1).waitFor();
});

test('when the program is killed, the browser goes too, even while its page hangs', async () => {
  const { page, userData, stop } = await startForTest({});
  const hangs = page.waitForEvent('console', message => message.text() === 'hanging');
  await page.evaluate(() => {
    setTimeout(() => {
      console.log('hanging');
      for (;;);
    });
  });
  await hangs;
  expect(browserProcesses(userData)).not.toEqual([]);
  await stop('SIGKILL');
  expect(browserProcesses(userData)).toEqual([]);
});

test('a start without a browser or a data folder ends with 1 and a sentence', () => {
  const folder = temporaryFolder();
  const complaintsOf = (env: NodeJS.ProcessEnv) => {
    const start = [join(programFolder, 'scripts/start.mjs')];
    // Without a screen no dialog waits for an answer.
    const all = { ...process.env, DISPLAY: '', WAYLAND_DISPLAY: '', PELLIX_DATA: folder, ...env };
    const { status, stderr } = spawnSync(process.execPath, start, { env: all, encoding: 'utf8', timeout: 60_000 });
    return [status, stderr.trim()];
  };
  expect(complaintsOf({ PELLIX_CHROMIUM: '/bin/false' })).toEqual([1, 'Chromium ended before its window came.']);
  expect(complaintsOf({ PELLIX_CHROMIUM: '/missing' })).toEqual([
    1,
    expect.stringMatching(/^Chromium could not be started: .*$/),
  ]);
  const file = putFile(folder, 'file', numberedPages(1));
  expect(complaintsOf({ PELLIX_DATA: join(file, 'data') })).toEqual([
    1,
    expect.stringMatching(/^The data folder .*\/file\/data cannot be made or written: ENOTDIR/),
  ]);
});
