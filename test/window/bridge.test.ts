// The line between the real page and the real main process: what the page sees, and bytes in both directions.
import { createHash, randomBytes } from 'node:crypto';
import { existsSync, mkdtempSync, readdirSync, readFileSync, readlinkSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bridge } from '../../src/shared/requests';
import { numberedPages } from '../support/fixtures/pdfFile';
import { startApplication, type RunningApplication } from '../support/window/startApplication';
import { button, tabNames } from '../support/window/windowDriver';

declare const pellix: Bridge;

const folder = mkdtempSync(join(tmpdir(), 'pellix-bridge-'));
let application: RunningApplication;

beforeAll(async () => {
  // In a locale that isn't installed, names beyond ASCII must work all the same.
  application = await startApplication({ env: { PELLIX_ALLOW_BASIC_TEXT_KEYRING: '1', LC_ALL: 'fo_FO.UTF-8' } });
});
afterAll(async () => {
  await application.stop();
  rmSync(folder, { recursive: true });
});

function fileWith(name: string, bytes: Uint8Array): string {
  writeFileSync(join(folder, name), bytes);
  return join(folder, name);
}

test('the page sees a frozen bridge of 70 members, and nothing else of the main process', async () => {
  const seen = await application.page.evaluate(async () => {
    await pellix.appInfo();
    const count = (group: object): number =>
      Object.values(group).reduce((sum: number, member) => sum + (typeof member === 'function' ? 1 : count(member)), 0);
    return {
      members: count(pellix),
      frozen: [pellix, pellix.recent, pellix.spelling.menu].every(Object.isFrozen),
      globals: Object.getOwnPropertyNames(globalThis).filter(name => /^(pellix|bridge|process|require)/.test(name)),
    };
  });
  expect(seen).toEqual({ members: 70, frozen: true, globals: ['pellix'] });
});

test.each([0, 100, 9_000_001])('%i bytes travel from the disk to the page, to the main process, and back', async size => {
  const bytes = Buffer.concat([Buffer.from('%PDF-1.7\n'), randomBytes(size)]);
  application.system.dialogs.answers.open.push([fileWith(`ä ${size}|\n.pdf`, bytes), fileWith('other.pdf', bytes)]);
  const digests = await application.page.evaluate(async () => {
    const [file] = await pellix.openDialog();
    const read = await pellix.readFile(file!.handle);
    await pellix.recovery.write('trip', 'trip.pdf', undefined, read, read.byteLength, false, false, false);
    const copies = [read, await pellix.recovery.read('trip'), (await pellix.rereadFile(file!.handle, 'doc')).bytes];
    return Promise.all(copies.map(async copy => [...new Uint8Array(await crypto.subtle.digest('SHA-256', copy))]));
  });
  expect(digests).toEqual(Array(3).fill([...createHash('sha256').update(bytes).digest()]));
});

test('a large buffer travels by way of a private file in memory, of which nothing stays when the program is killed', async () => {
  const { page, userData, stop } = await startApplication();
  const way = readlinkSync(join(userData, 'browser/Default/File System'));
  await page.evaluate(() =>
    pellix.recovery.write('trip', 'trip.pdf', undefined, new ArrayBuffer(9_000_000), 1, false, false, false).catch(() => {}),
  );
  const files = readdirSync(way, { recursive: true, encoding: 'utf8' }).filter(name => /\/\d{8}$/.test(name));
  expect(files.map(name => statSync(join(way, name)).size)).toEqual([0]);
  expect([way.startsWith('/dev/shm/'), statSync(way).mode & 0o777]).toEqual([true, 0o700]);
  await stop('SIGKILL');
  await expect.poll(() => existsSync(way), { timeout: 10_000 }).toBe(false);
});

test('a small request does not overtake a large one', async () => {
  const left = await application.page.evaluate(async () => {
    const bytes = new Uint8Array(8_000_000);
    bytes.set(new TextEncoder().encode('%PDF-1.7'));
    await Promise.all([
      pellix.recovery.write('gone', 'a.pdf', undefined, bytes.buffer, 1, false, false, false),
      pellix.recovery.delete('gone'),
    ]);
    return (await pellix.recovery.list()).map(entry => entry.id);
  });
  expect(left).not.toContain('gone');
});

test('a document is saved where the dialog says, and shown in its folder', async () => {
  const target = join(folder, 'saved.pdf');
  application.system.dialogs.answers.save.push(target);
  await application.page.evaluate(
    async numbers => {
      const saved = await pellix.saveFile({ bytes: Uint8Array.from(numbers).buffer, expectedPageCount: 2, saveAs: true });
      await pellix.reveal(saved!.handle);
    },
    [...numberedPages(2)],
  );
  expect(readFileSync(target).equals(numberedPages(2))).toBe(true);
  expect(application.system.shownInFolder).toEqual([target]);
});

test('an answer of many megabytes of text arrives whole', async () => {
  const isSame = await application.page.evaluate(async () => {
    const png = `iVBORw0KGgo${'A'.repeat(3_000_001)}`;
    const items = ['a', 'b', 'c'].map(id => ({ id, kind: 'stamp' as const, name: '“✍️”', png, width: 1, height: 1, created: 0 }));
    await pellix.signStore.save(items);
    return JSON.stringify((await pellix.signStore.load()).items) === JSON.stringify(items);
  });
  expect(isSame).toBe(true);
});

test('a file from the disk is opened from a drop, and one made in the page is not', async () => {
  const { page } = application;
  const session = await page.context().newCDPSession(page);
  const data = { items: [], files: [fileWith('dropped.pdf', numberedPages(1))], dragOperationsMask: 1 };
  await button(page, 'Open files').first().waitFor();
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await session.send('Input.dispatchDragEvent', { type, x: 400, y: 300, data });

  await expect.poll(() => tabNames(page)).toEqual(['dropped.pdf']);
  await expect(page.evaluate(() => pellix.registerDroppedFile(new File(['x'], '/etc/made.pdf')))).rejects.toThrow(
    'This file cannot be opened from a drop.',
  );
});

test('a link opens only after the question', async () => {
  const { page, system } = application;
  system.dialogs.answers.message.push('Cancel', 'Open link');
  expect(await page.evaluate(() => pellix.openExternal('https://example.org/?a&b'))).toBe(false);
  expect(await page.evaluate(() => pellix.openExternal('https://example.org/?c&d'))).toBe(true);
  expect(system.openedLinks).toEqual(['https://example.org/?c&d']);
});

test('pages drawn in the window reach the printer', async () => {
  await application.page.evaluate(async () => {
    const canvas = new OffscreenCanvas(40, 30);
    canvas.getContext('2d')!.fillRect(0, 0, 20, 30);
    const id = await pellix.printStream.begin({ copies: 999, sizing: 'fit' });
    await pellix.printStream.addPage(id, { png: await (await canvas.convertToBlob()).arrayBuffer(), width: 400, height: 300 });
    await pellix.printStream.finish(id);
  });
  const [job] = application.system.printer.jobs;
  expect(job).toMatchObject({ printer: 'Office', copies: 999, options: expect.arrayContaining(['print-scaling=fit']) });
  expect(job!.pdf.toString('latin1')).toMatch(/^%PDF-[^]*\/Width 40\/Height 30[^]*%%EOF\n$/);
});
