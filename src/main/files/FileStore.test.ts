/*
 * Checks what FileStore remembers of one file while the test changes that file on the disk. Each
 * test starts with 'a.pdf' holding 'first', a fixed date and one handle. Nothing counts as read
 * until refreshFingerprint or noteSaved has run, so most tests call one of them before they ask
 * for changes or read again.
 */
import { mkdirSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { FileStore } from './FileStore';
import { fingerprintAtPath } from './fingerprint';

let folder: string;
let path: string;
let store: FileStore;
let handle: string;
beforeEach(() => {
  folder = temporaryFolder();
  path = join(folder, 'a.pdf');
  writeFileSync(path, 'first');
  // The fixed date can be set again after a write, which leaves only the bytes to tell two states
  // apart.
  utimesSync(path, 1000, 1000);
  store = new FileStore();
  handle = store.remember(path);
});

const hasChanged = async () => store.differsFromKnown(handle, await fingerprintAtPath(path));
const reread = (docId: string) =>
  store.reread(handle, docId).then(({ bytes, revision }) => [Buffer.from(bytes).toString(), revision]);

test('a path has one handle, until another window is served', () => {
  // A new store already serves owner 0, so this call clears nothing and the handle lives on. Owner
  // 1 is another window, and the switch empties both maps.
  store.setOwner(0);
  expect(store.remember(relative('.', path))).toBe(handle);
  store.setOwner(1);
  expect(() => store.path(handle)).toThrow('This file is no longer available. Open it again.');
  expect(store.remember(path)).not.toBe(handle);
});

test('describes PDF files and pictures, and nothing else', async () => {
  for (const name of ['b.PDF', 'c.TIFF', 'd.txt']) writeFileSync(join(folder, name), '');
  // The name would pass for a PDF, but the check for a regular file comes before the one for the
  // kind.
  mkdirSync(join(folder, 'folder.pdf'));
  const describe = (name: string) => store.descriptor(join(folder, name));
  expect(await describe('a.pdf')).toEqual({ handle, name: 'a.pdf', kind: 'pdf', size: 5, lastModified: statSync(path).mtimeMs });
  expect([(await describe('b.PDF')).kind, (await describe('c.TIFF')).kind]).toEqual(['pdf', 'image']);
  await expect(describe('d.txt')).rejects.toThrow('Choose a PDF or supported image file.');
  await expect(describe('folder.pdf')).rejects.toThrow('Choose a file.');
});

test.each([
  { why: 'nothing', change: () => {}, changed: false, rereads: true },
  { why: 'a new date', change: () => utimesSync(path, 2000, 2000), changed: false, rereads: true },
  { why: 'deletion', change: () => rmSync(path), changed: true, rereads: false },
  {
    why: 'other bytes of the same size and date',
    // 'other' has five bytes like 'first', so with the date put back only the digest differs.
    change() {
      writeFileSync(path, 'other');
      utimesSync(path, 1000, 1000);
    },
    changed: true,
    rereads: false,
  },
])('after $why from outside', async ({ change, changed, rereads }) => {
  // This stores the digest with revision null, which any document may read again. That is why
  // 'any' will do as its name.
  await store.refreshFingerprint(handle);
  change();
  expect(await reread('any').catch((error: Error) => error.message)).toEqual(rereads ? ['first', null] : 'FILE_CHANGED');
  expect(await hasChanged()).toBe(changed);
});

// Without a fingerprint there is nothing to differ from, and without known contents nothing that a
// second reading could be held against.
test('a file that was never read is unchanged, and cannot be read again', async () => {
  expect(await hasChanged()).toBe(false);
  await expect(reread('any')).rejects.toThrow('FILE_CHANGED');
});

test('what a silent drive has written after all is no change from outside', async () => {
  await store.refreshFingerprint(handle);
  writeFileSync(path, 'late');
  // Only the digest of 'late' is kept as given up; the known fingerprint is still that of 'first'.
  // 'late' therefore passes by its digest, and 'theirs' matches neither.
  store.noteGivenUp(path, (await fingerprintAtPath(path))!);
  expect(await hasChanged()).toBe(false);
  writeFileSync(path, 'theirs');
  expect(await hasChanged()).toBe(true);
});

test('what a save wrote is read again only by the document that wrote it', async () => {
  const written = (await fingerprintAtPath(path))!;
  store.noteSaved(handle, written, 'A', 0);
  // The digest is still the one that the save recorded, so revision 0 and document 'A' stay. Were
  // they reset to null, 'B' could read the file too.
  await store.refreshFingerprint(handle);
  expect(await reread('A')).toEqual(['first', 0]);
  await expect(reread('B')).rejects.toThrow('FILE_CHANGED');
  // Without a revision the save leaves no known contents, so even the document that wrote the file
  // is refused.
  store.noteSaved(handle, written, 'A', undefined);
  await expect(reread('A')).rejects.toThrow('FILE_CHANGED');
});
