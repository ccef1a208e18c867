// A person changes a document, and never loses the work.
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { numberedPages, pageObject, pdfOfPages } from '../support/fixtures/pdfFile';
import { temporaryFolder } from '../support/temporaryFolder';
import { startTestEngine } from '../support/testEngine';
import { spawnProgram } from '../support/window/startApplication';
import {
  answerPrompt,
  button,
  copyOften,
  expectCurrentPage,
  lastSeenPage,
  putFile,
  recoverable,
  startForTest,
  tabNames,
  turnPage,
  withPassword,
} from '../support/window/windowDriver';

async function rotationsIn(path: string, password?: string): Promise<number[]> {
  const { pages } = await (await startTestEngine()).open(readFileSync(path), { password });
  return pages.map(page => page.rotation);
}

test('a change is saved over the file, then under a new name, and closing the window asks about the rest', async () => {
  const folder = temporaryFolder();
  const [original, copy] = [putFile(folder, 'lease.pdf', numberedPages(3)), join(folder, 'lease 2.pdf')];
  const { page, system, closeWindow, ended } = await startForTest({ args: [original] });

  await turnPage(page, 1);
  await page.getByRole('tab').getByLabel('Unsaved changes').waitFor();
  await page.keyboard.press('Control+s');
  await page.getByText('Saved lease.pdf').waitFor();
  await page.getByText('All changes saved').waitFor();
  expect(await rotationsIn(original)).toEqual([90, 0, 0]);

  await turnPage(page, 2);
  system.dialogs.answers.save.push(copy);
  await page.keyboard.press('Control+Shift+s');
  await page.getByText('Saved lease 2.pdf').waitFor();
  expect(await tabNames(page)).toEqual(['lease 2.pdf']);
  expect(await rotationsIn(copy)).toEqual([90, 90, 0]);

  await button(page, 'History').click();
  await button(page, 'Opened document').click();
  await page.getByText('595 × 842 pt').waitFor();
  const question = page.getByRole('dialog', { name: 'Save changes to lease 2.pdf?' });
  await closeWindow();
  await button(question, 'Cancel').click();
  await closeWindow();
  await button(question, 'Save').click();
  expect(await ended).toBe(0);
  expect([await rotationsIn(original), await rotationsIn(copy)]).toEqual([
    [90, 0, 0],
    [0, 0, 0],
  ]);
});

test('a protected document keeps its protection, but only with the right passwords', async () => {
  const file = putFile(temporaryFolder(), 'secret.pdf', await withPassword(numberedPages(2), 'open', 'owner'));
  const { page } = await startForTest({ args: [file] });
  async function saveKeeping(ownerPassword: string): Promise<void> {
    await page.keyboard.press('Control+s');
    await button(page, 'Keep protection').press('Enter'); // not by a second click within half a second
    await answerPrompt(page, 'Current password for opening the document', 'open');
    await answerPrompt(page, 'Current owner password', ownerPassword);
  }

  await answerPrompt(page, 'Enter document password', 'open');
  await turnPage(page, 2);
  await saveKeeping('a guess');
  await page.getByText('The owner password is incorrect.').waitFor();
  await saveKeeping('owner');
  await page.getByText('Saved secret.pdf').waitFor();
  await expect(rotationsIn(file)).rejects.toThrow('PASSWORD_REQUIRED');
  expect(await rotationsIn(file, 'open')).toEqual([0, 90]);
});

test.each(['SIGKILL', 'SIGHUP'] as const)(
  'after a %s in the middle of work, the next start brings the work back',
  async signal => {
    const [folder, userData] = [temporaryFolder(), temporaryFolder()];
    const [original, rescued] = [putFile(folder, 'thesis.pdf', numberedPages(3)), join(folder, 'rescued.pdf')];
    const first = await startForTest({ args: [original], userData });
    await turnPage(first.page, 3);
    await expect.poll(() => lastSeenPage(first.page)).toBe(3);
    // Any other signal leaves the time for a last copy.
    if (signal === 'SIGKILL') {
      await copyOften(first.page);
      await expect.poll(() => recoverable(first.page)).toEqual(['thesis.pdf']);
    }
    await first.stop(signal);

    const { page, system } = await startForTest({ args: [original], userData });
    await button(page.getByRole('dialog', { name: 'Restore recovered documents?' }), 'Restore').click();
    await page.getByText('Restored thesis.pdf. Save a copy to keep it.').waitFor();
    expect(await tabNames(page)).toEqual(['thesis.pdf']);
    await expectCurrentPage(page, 3); // where the work was
    await page.getByText('842 × 595 pt').waitFor();

    system.dialogs.answers.save.push(rescued);
    await page.keyboard.press('Control+s');
    await page.getByText('Saved rescued.pdf').waitFor();
    expect([await rotationsIn(original), await rotationsIn(rescued)]).toEqual([
      [0, 0, 0],
      [0, 0, 90],
    ]);
    expect(await recoverable(page)).toEqual([]);
  },
);

test('what was being typed when the program was killed is offered again', async () => {
  const widget = pageObject(1);
  const form = pdfOfPages([{ entries: `/Annots[${widget} 0 R]` }], {
    catalog: `/AcroForm<</DA(/Helv 10 Tf 0 g)/Fields[${widget} 0 R]>>`,
    objects: ['<</Type/Annot/Subtype/Widget/F 4/Rect[50 700 250 740]/FT/Tx/T(name)>>'],
  });
  const userData = temporaryFolder();
  const [args, field] = [[putFile(temporaryFolder(), 'form.pdf', form)], '[data-field-name="name"]'];
  const first = await startForTest({ args, userData });
  await button(first.page, 'Fill & Sign').click();
  await first.page.locator(field).click();
  await first.page.keyboard.type('Ada');
  await expect.poll(() => recoverable(first.page)).toEqual(['form.pdf']);
  // Then the program knows that the copy lacks nothing.
  await expect.poll(() => readFileSync(join(userData, 'unsaved.json'), 'utf8')).toMatch(/"revision": 0\b/);
  await first.stop('SIGKILL');

  const { page } = await startForTest({ userData });
  await button(page.getByRole('dialog', { name: 'Restore recovered documents?' }), 'Restore').waitFor();
  expect(await page.getByText('are lost').count()).toBe(0);
  await button(page, 'Restore').click();
  await button(page, 'Fill & Sign').click();
  await expect.poll(() => page.locator(field).inputValue()).toBe('Ada');
});

test('a save to a drive that has fallen silent holds up nothing else, and ends under another name', async () => {
  const folder = temporaryFolder();
  const [silent, other] = ['silent.pdf', 'other.pdf'].map(name => putFile(folder, name, numberedPages(2)));
  const rescued = join(folder, 'rescued.pdf');
  const { page, system } = await startForTest({ args: [other!, silent!] });
  await page.getByRole('region', { name: 'silent.pdf' }).waitFor();
  await turnPage(page, 1);
  rmSync(silent!);
  execFileSync('mkfifo', [silent!]); // whoever opens it waits for ever
  system.dialogs.answers.message.push(async () => {
    // Also while the save hangs, and while it is asked about.
    await expect.poll(() => recoverable(page), { timeout: 60_000 }).toEqual(['silent.pdf']);
    return 'Save As';
  });
  system.dialogs.answers.save.push(rescued);
  await page.keyboard.press('Control+s');

  await page.getByRole('tab', { name: 'other.pdf' }).click();
  await turnPage(page, 2);
  await page.keyboard.press('Control+s');
  await page.getByText('Saved other.pdf').waitFor();
  await page.getByText('Saved rescued.pdf').waitFor({ timeout: 90_000 });
  expect(system.dialogs.shown.message).toMatchObject([{ detail: expect.stringMatching(/^The drive .* does not answer\.$/) }]);
  expect([await rotationsIn(other!), await rotationsIn(rescued)]).toEqual([
    [0, 90],
    [90, 0],
  ]);
}, 180_000);

// Waits for longer than the five minutes after which the program itself ends a smoke test, and says so.
test('the smoke test passes', async () => {
  const folder = temporaryFolder();
  const result = join(folder, 'result.json');
  const program = spawnProgram(['--smoke-test', putFile(folder, 'input.pdf', numberedPages(2)), result], {
    PELLIX_DATA: join(folder, 'data'),
  });
  const [code] = await once(program, 'exit');
  const { checks, timings, error } = JSON.parse(readFileSync(result, 'utf8'));
  expect({ code, error, passed: Object.keys(checks).filter(name => checks[name]), timed: Object.keys(timings) }).toEqual({
    code: 0,
    passed: [
      'open',
      'render',
      'rotate',
      'undo',
      'redo',
      'save',
      'reopen',
      'undoAfterSave',
      'fiftySaveUndoCycles',
      'workerMemory',
      'offline',
    ],
    timed: ['renderMs', 'peakWorkerWasmBytes', 'render100p50Ms', 'render100p95Ms', 'render200p50Ms', 'render200p95Ms'],
  });
}, 360_000);
