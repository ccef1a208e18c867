import { truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { bufferOf, startFileRequests } from '../../test/support/fileRequests';
import { temporaryFolder } from '../../test/support/temporaryFolder';
import { DroppedFile } from '../desktop/types';
import { fingerprintAtPath } from './files/fingerprint';

let folder: string;
let program: ReturnType<typeof startFileRequests>;
beforeEach(() => {
  folder = temporaryFolder();
  for (const name of ['a.pdf', 'b.png', 'c.txt']) writeFileSync(at(name), name);
  program = startFileRequests(at('data'));
});

const at = (name: string) => join(folder, name);
const recentNames = async () => (await program.ask('recent-list')).map(file => file.name);

test('the open dialog hands over all chosen files or none, and only a document that is opened becomes recent', async () => {
  program.dialogs.answers.open.push([], [at('a.pdf'), at('c.txt')], [at('b.png'), at('a.pdf')]);
  const doubleClick = [program.ask('open-dialog'), program.ask('open-dialog')];
  expect(await Promise.all(doubleClick)).toEqual([[], []]);
  await expect(program.ask('open-dialog')).rejects.toThrow('Choose a PDF or supported image file.');
  expect(await recentNames()).toEqual([]);
  const chosen = await program.ask('open-dialog');
  expect(chosen).toMatchObject([{ name: 'b.png' }, { name: 'a.pdf' }]);
  await program.ask('read-source', chosen[0]!.handle);
  await program.ask('read-file', chosen[1]!.handle);
  expect(await recentNames()).toEqual(['a.pdf']);
});

test('a drop opens only a path that the runtime has found', async () => {
  for (const forged of [at('a.pdf'), { path: at('a.pdf') }, new DroppedFile('')]) {
    await expect(program.ask('register-drop', forged)).rejects.toThrow('This file cannot be opened from a drop.');
  }
  expect(await program.ask('register-drop', new DroppedFile(at('a.pdf')))).toMatchObject({ name: 'a.pdf' });
});

test('reading an open file as a source of pages hides no change made outside', async () => {
  const handle = await program.open(at('a.pdf'));
  writeFileSync(at('a.pdf'), 'changed outside');
  await program.ask('read-source', handle);
  expect(program.files.differsFromKnown(handle, await fingerprintAtPath(at('a.pdf')))).toBe(true);
});

test('a file of 2 GiB is refused before anybody reads it', async () => {
  const handle = await program.open(at('a.pdf'));
  truncateSync(at('a.pdf'), 2 ** 31);
  for (const channel of ['read-file', 'read-source'] as const) {
    await expect(program.ask(channel, handle)).rejects.toThrow('The file is too large to open.');
  }
});

test('a handle serves the window that received it, and no later one', async () => {
  const handle = await program.open(at('a.pdf'));
  expect(await program.ask('reread-file', { handle, docId: 'doc' })).toEqual({ bytes: bufferOf('a.pdf'), revision: null });
  program.files.setOwner(2);
  for (const channel of ['read-file', 'read-source', 'reveal', 'recent-remove'] as const) {
    await expect(program.ask(channel, handle)).rejects.toThrow('This file is no longer available. Open it again.');
  }
});
