import { randomUUID } from 'node:crypto';
import { linkSync, mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, join } from 'node:path';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { beforeDiskSteps, diskError } from '../../../test/support/diskSteps';
import { bufferOf, startFileRequests } from '../../../test/support/fileRequests';
import { numberedPages } from '../../../test/support/fixtures/pdfFile';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { SilentDriveError } from '../files/writing/SaveError';
import { writeFiles } from './writeFiles';

let folder: string;
let token: string;
let program: ReturnType<typeof startFileRequests>;
async function startOn(platform: string): Promise<void> {
  program = startFileRequests(temporaryFolder(), { platform });
  program.dialogs.answers.folder.push(folder);
  token = (await program.ask('save-folder', { names: ['a'] }))!.folder;
}
beforeEach(async () => {
  folder = temporaryFolder();
  writeFileSync(at('a.pdf'), 'old');
  await startOn('linux');
});

const at = (name: string) => join(folder, name);
const plan = async (...names: string[]) => (await program.ask('save-folder', { names, folder: token }))!.files;
const fileNamed = (name: string) => ({ name, bytes: bufferOf(numberedPages(1)), expectedPageCount: name === 'bad' ? 2 : 1 });
async function write(names: string[], replace?: string[]) {
  const { files, replaced, failed } = await program.ask('save-files', { folder: token, files: names.map(fileNamed), replace });
  return { names: files.map(file => file.name), replaced, failed };
}

test('the dialog starts beside the document, and the same folder keeps its token', async () => {
  const { dialogs, ask, open } = program;
  dialogs.answers.folder.push(undefined, folder);
  expect(await ask('save-folder', { names: ['b'], nearHandle: randomUUID() })).toBeNull();
  expect(await ask('save-folder', { names: ['b'], nearHandle: await open(at('a.pdf')), title: 'Split' })).toMatchObject({
    folder: token,
    folderName: basename(folder),
  });
  expect(dialogs.shown.folder.slice(1)).toEqual([
    { title: 'Choose a folder for the new files', buttonLabel: 'Save here', defaultPath: homedir() },
    { title: 'Split', buttonLabel: 'Save here', defaultPath: folder },
  ]);
});

test('the 51st folder makes the first be forgotten', async () => {
  for (let other = 1; other <= 50; other++) {
    await plan('a');
    program.dialogs.answers.folder.push(at(`${other}`));
    await program.ask('save-folder', { names: ['a'] });
  }
  await expect(write(['a'])).rejects.toThrow('Choose the folder again.');
});

test('the plan tells what is in the way of each name', async () => {
  mkdirSync(at('folder.pdf'));
  symlinkSync('nothing', at('link.pdf'));
  writeFileSync(at('locked.pdf'), '', { mode: 0o444 });
  writeFileSync(at('open.pdf'), '', { mode: 0o444 });
  await program.open(at('open.pdf'));
  expect(await plan('a', 'a (2)', 'free?', 'folder', 'link', 'locked', 'open')).toEqual([
    { name: 'a.pdf', exists: true, numbered: 'a (2).pdf' },
    { name: 'a (2).pdf', exists: false, numbered: 'a (2) (2).pdf' },
    { name: 'free.pdf', exists: false, numbered: 'free.pdf' },
    { name: 'folder.pdf', exists: true, numbered: 'folder (2).pdf', locked: 'not-a-file' },
    { name: 'link.pdf', exists: true, numbered: 'link (2).pdf', locked: 'not-a-file' },
    { name: 'locked.pdf', exists: true, numbered: 'locked (2).pdf', locked: 'read-only' },
    { name: 'open.pdf', exists: true, numbered: 'open (2).pdf', locked: 'open' },
  ]);
});

test.each([
  { why: 'a taken name gets a number', asked: ['a', 'b'], replace: [], names: ['a (2).pdf', 'b.pdf'], replaced: 0 },
  { why: 'an allowed name is replaced once', asked: ['a', 'a'], replace: ['A'], names: ['a.pdf', 'a (2).pdf'], replaced: 1 },
  { why: 'a folder is never replaced', asked: ['folder'], replace: ['folder'], names: ['folder (2).pdf'], replaced: 0 },
  {
    why: 'nor a file of the same batch',
    asked: ['a', 'a (2)'],
    replace: ['a (2)'],
    names: ['a (2).pdf', 'a (2) (2).pdf'],
    replaced: 0,
  },
  { why: 'not even through a link', asked: ['a', 'link'], replace: ['a', 'link'], names: ['a.pdf', 'link (2).pdf'], replaced: 1 },
])('$why', async ({ asked, replace, names, replaced }) => {
  mkdirSync(at('folder.pdf'));
  symlinkSync('a.pdf', at('link.pdf'));
  expect(await write(asked, replace)).toEqual({ names, replaced });
  for (const name of names) expect(readFileSync(at(name))).toEqual(Buffer.from(numberedPages(1)));
  expect(readFileSync(at('a.pdf'), 'utf8') === 'old').toBe(!replaced);
});

test('a file that appears while ours is written is kept', async () => {
  onTestFinished(beforeDiskSteps(({ name }) => name === 'write' && writeFileSync(at('b.pdf'), 'theirs')));
  expect(await write(['b'])).toEqual({ names: ['b (2).pdf'], replaced: 0 });
  expect(readFileSync(at('b.pdf'), 'utf8')).toBe('theirs');
});

test.each([
  { why: 'a link', platform: 'linux', name: 'other.pdf', make: symlinkSync },
  { why: 'a hard link', platform: 'linux', name: 'other.pdf', make: linkSync },
  { why: 'other letter case', platform: 'darwin', name: 'A.pdf', make: (_: string, path: string) => writeFileSync(path, '') },
])('a file that is open under $why fails the request until it is closed', async ({ platform, name, make }) => {
  await startOn(platform);
  make(at('a.pdf'), at(name));
  await program.ask('open-documents', { handles: [randomUUID(), await program.open(at(name))] });
  await expect(write(['first', 'a'], ['a'])).rejects.toThrow(
    'a.pdf is open in Pellix PDF, so it cannot be replaced. Close it first, or keep both files.',
  );
  expect(readdirSync(folder)).toHaveLength(2);
  await program.ask('open-documents', { handles: [] });
  expect(await write(['a'], ['a'])).toMatchObject({ replaced: 1 });
});

test.each([
  { name: 'b', code: 'ENOSPC', reason: 'full' },
  { name: 'b', code: 'Unknown system error -122', reason: 'full' },
  { name: 'b', code: 'EROFS', reason: 'folder' },
  { name: 'b', code: 'ENAMETOOLONG', reason: 'name' },
  { name: 'b', code: 'EIO', reason: 'other' },
  { name: 'a', code: 'EIO', reason: 'locked' },
  { name: 'locked', reason: 'read-only' },
  { name: 'bad', reason: 'check' },
])('the batch stops with the reason $reason', async ({ name, code, reason }) => {
  writeFileSync(at('locked.pdf'), '', { mode: 0o444 });
  const failing = name === 'a' ? 'rename' : 'write';
  onTestFinished(
    beforeDiskSteps(step => code && step.name === failing && step.path.startsWith(at(name)) && Promise.reject(diskError(code))),
  );
  expect(await write(['first', name, 'last'], [name])).toEqual({
    names: ['first.pdf'],
    replaced: 0,
    failed: { name: `${name}.pdf`, reason },
  });
  expect(readdirSync(folder)).toEqual(['a.pdf', 'first.pdf', 'locked.pdf']);
});

test('a folder that is gone stops the batch', async () => {
  rmSync(folder, { recursive: true });
  expect((await write(['b'])).failed).toEqual({ name: 'b.pdf', reason: 'folder' });
});

test('of a drive that falls silent nobody hears that a file failed its check', async () => {
  const save = () => Promise.reject(new SilentDriveError('/mnt/share'));
  const files = [{ name: 'b', bytes: new ArrayBuffer(1), expectedPageCount: 1 }];
  expect((await writeFiles(folder, files, [], { save })).failed).toEqual({ name: 'b.pdf', reason: 'folder' });
});

test('a name that is too long for the file system is tried again, shorter', async () => {
  onTestFinished(beforeDiskSteps(({ path }) => basename(path).length > 143 && Promise.reject(diskError('ENAMETOOLONG'))));
  expect(await write(['n'.repeat(150)])).toEqual({ names: [`${'n'.repeat(52)}…${'n'.repeat(25)}.pdf`], replaced: 0 });
});
