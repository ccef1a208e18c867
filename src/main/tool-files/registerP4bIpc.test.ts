/*
 * Sends the file requests of the p4b tools to the main process's side and checks the answers, the
 * dialogs shown and the files on disk. Before each test a folder is picked through the queued
 * dialog answer, and its token is what later writes must present. Answers are used up in the order
 * in which they were pushed, so they have to be queued before the request that needs them.
 */
import { randomUUID } from 'node:crypto';
import { readdirSync, readFileSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { bufferOf, startFileRequests } from '../../../test/support/fileRequests';
import { numberedPages } from '../../../test/support/fixtures/pdfFile';
import { temporaryFolder } from '../../../test/support/temporaryFolder';

const PNG = bufferOf(Uint8Array.of(137, 80, 78, 71, 1));
const PDF = bufferOf(numberedPages(2));

let folder: string;
let token: string;
let program: ReturnType<typeof startFileRequests>;
beforeEach(async () => {
  folder = temporaryFolder();
  // The program gets a folder of its own, so that `folder` holds nothing but what a test puts or
  // writes there.
  program = startFileRequests(temporaryFolder());
  program.dialogs.answers.folder.push(folder);
  token = (await program.ask('p4b-pick-folder'))!.token;
});

const at = (name: string) => join(folder, name);

test('files of one name, even written at once, stay in the folder and replace nothing', async () => {
  writeFileSync(at('page.png'), 'theirs');
  // The link leads nowhere, so a check that follows links would call this name free. It counts as
  // taken, and the numbers start at 3.
  symlinkSync('nothing', at('page (2).png'));
  const write = () => program.ask('p4b-write-file', { token, name: '../page.png', bytes: PNG, kind: 'png' });
  const names = (await Promise.all([write(), write(), write()])).map(({ name }) => name);
  // Of writes that want the same name at once, one gets it and the others move on to the next
  // number.
  expect(names.sort()).toEqual(['page (3).png', 'page (4).png', 'page (5).png']);
  expect([readFileSync(at('page.png'), 'utf8'), readdirSync(folder).length]).toEqual(['theirs', 5]);
});

// PDF has two pages, so both a missing count and a count of 1 are refused. The empty folder shows
// that no temporary file stays behind either.
test.each([
  { request: { kind: 'jpeg', bytes: PNG }, cause: 'The image could not be written.' },
  { request: { kind: 'png', bytes: PDF }, cause: 'The image could not be written.' },
  { request: { kind: 'pdf', bytes: PDF }, cause: 'The page count is needed to check the saved PDF.' },
  { request: { kind: 'pdf', bytes: PDF, expectedPageCount: 1 }, cause: 'Saved PDF has a different page count.' },
] as const)('a $request.kind file is not kept: $cause', async ({ request, cause }) => {
  await expect(program.ask('p4b-write-file', { token, name: 'a', ...request })).rejects.toMatchObject({
    cause: { message: cause },
  });
  expect(readdirSync(folder)).toEqual([]);
});

test('only a chosen folder is written to', async () => {
  const request = { token: randomUUID(), name: 'a.png', bytes: PNG, kind: 'png' } as const;
  await expect(program.ask('p4b-write-file', request)).rejects.toThrow('Choose the folder again.');
});

test('Save As replaces any file but that of a tab', async () => {
  const { ask, dialogs, open } = program;
  for (const name of ['open.pdf', 'closed.pdf']) writeFileSync(at(name), 'old');
  await ask('open-files', [await open(at('open.pdf'))]);
  // The first request meets the open tab and is cancelled. In the second, "open" becomes open.pdf,
  // a name that the save dialog hasn't asked about: hence "Replace", then the tab's question, then
  // another choice. closed.pdf needs no further question.
  dialogs.answers.save.push(at('open.pdf'), at('open'), at('closed.pdf'));
  dialogs.answers.message.push('Cancel', 'Replace', 'Choose another name');
  const request = { suggestedName: '/etc/a:b.pdf', bytes: PDF, kind: 'pdf', expectedPageCount: 2 } as const;
  expect(await ask('p4b-save-as', request)).toBeNull();
  expect(await ask('p4b-save-as', request)).toEqual({ name: 'closed.pdf' });
  expect([dialogs.shown.save[0]!.defaultPath, dialogs.shown.message[0]!.message]).toEqual([
    at('a b.pdf'),
    'open.pdf is open in Pellix PDF.',
  ]);
  expect([readFileSync(at('open.pdf'), 'utf8'), bufferOf(readFileSync(at('closed.pdf')))]).toEqual(['old', PDF]);
});

test('picked files are read in their order, up to 512 MiB in all', async () => {
  for (const name of ['a', 'b', 'huge']) writeFileSync(at(name), name);
  // Exactly the limit, so the one byte of "a" beside it is what makes the second choice too large.
  truncateSync(at('huge'), 512 * 2 ** 20);
  program.dialogs.answers.open.push([at('b'), folder, at('a')], [at('a'), at('huge')]);
  expect(await program.ask('p4b-pick-files', { purpose: 'any' })).toEqual([
    { name: 'b', bytes: bufferOf('b') },
    { name: 'a', bytes: bufferOf('a') },
  ]);
  await expect(program.ask('p4b-pick-files', { purpose: 'images' })).rejects.toThrow(
    'The chosen files are larger than 512 MB in total.',
  );
  // The first dialog starts in the home folder, although a folder for writing was picked before;
  // the next one starts where files were last picked.
  expect(program.dialogs.shown.open.map(({ defaultPath }) => defaultPath)).toEqual([homedir(), folder]);
});
