import { createHash, randomUUID } from 'node:crypto';
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, describe, expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporaryFolder';
import { FakeKeyring } from '../../../desktop/fake/FakeKeyring';
import { FileStore } from '../FileStore';
import { RecoveryStore, type OfferedSnapshot } from './RecoveryStore';

let folder: string;
let files: FileStore;
let keyring: FakeKeyring;
let store: RecoveryStore;
beforeEach(() => {
  folder = temporaryFolder();
  files = new FileStore();
  keyring = new FakeKeyring();
  store = new RecoveryStore(folder, files, keyring, 'linux');
});

const textOf = (revision?: number) => `%PDF-1.7 revision ${revision}`;
const write = (revision?: number, more: Partial<OfferedSnapshot> = {}) =>
  store.writeRecovery({ id: 'doc', name: 'a.pdf', bytes: Buffer.from(textOf(revision)), revision, ...more });
const read = async (id = 'doc') => (await store.readRecovery(id)).toString();
const snapshotNames = () => readdirSync(folder).filter(name => name.endsWith('.pdf'));
const revisionsOnDisk = () => snapshotNames().map(name => Number(name.split('-')[1]));
const pathOf = (revision: number) =>
  join(
    folder,
    snapshotNames().find(name => name.startsWith(`doc-${revision}-`))!,
  );

test.each([
  { why: 'a late snapshot is dropped', written: [3, 5, 4], kept: [3, 5] },
  { why: 'the newest two stay', written: [1, 2, 3, 4], kept: [3, 4] },
  { why: 'a revision is stored once', written: [1, 2, 2, 2], kept: [1, 2] },
])('$why', async ({ written, kept }) => {
  await Promise.all(written.map(revision => write(revision)));
  expect([revisionsOnDisk(), await read()]).toEqual([kept, textOf(kept[1])]);
});

test('a snapshot without a revision is never taken for the one before', async () => {
  await write();
  await write(undefined, { bytes: Buffer.from('%PDF-1.7 later') });
  expect(await read()).toBe('%PDF-1.7 later');
});

test('a damaged snapshot is passed over, written again, and never kept in place of an intact one', async () => {
  await write(1);
  await write(2);
  writeFileSync(pathOf(2), 'damaged');
  expect([await read(), (await store.recoveryEntries())[0]!.revision]).toEqual([textOf(1), 1]);
  await write(2);
  expect([revisionsOnDisk(), await read()]).toEqual([[1, 2], textOf(2)]);
  rmSync(pathOf(1));
  writeFileSync(pathOf(2), 'damaged');
  await expect(read()).rejects.toThrow('Recovery snapshot failed its checksum check.');
  expect(await store.recoveryEntries()).toEqual([]);
});

test('lists the newest document first, with a handle for a file that may be gone', async () => {
  const originalHandle = files.remember('/gone/a.pdf');
  await write(1, { originalHandle });
  const [{ createdAt } = { createdAt: 0 }] = await store.recoveryEntries();
  await expect.poll(() => Date.now()).toBeGreaterThan(createdAt);
  await write(7, { id: 'other', name: 'b.pdf', encrypted: true });
  expect(await store.recoveryEntries()).toEqual([
    { id: 'other', name: 'b.pdf', revision: 7, encrypted: true, createdAt: expect.any(Number) },
    { id: 'doc', name: 'a.pdf', revision: 1, encrypted: false, createdAt, originalHandle },
  ]);
});

test('a save retires the snapshots that it covers', async () => {
  await write(5);
  await write(7);
  await store.deleteRecoveryUpTo('doc', 6);
  expect([revisionsOnDisk(), await read()]).toEqual([[7], textOf(7)]);
  await store.deleteRecoveryUpTo('doc', 7);
  expect(readdirSync(folder)).toEqual([]);
  await expect(read()).rejects.toThrow('Recovery snapshot is unavailable.');
});

test('deleting a document takes its unlisted files too, and none of an id that begins alike', async () => {
  for (const id of ['doc-kept', 'doc-1']) await write(1, { id });
  const others = readdirSync(folder);
  await write(1);
  writeFileSync(join(folder, `doc-2-${randomUUID()}.pdf`), textOf(2));
  await store.deleteRecovery('doc');
  expect(readdirSync(folder)).toEqual(others);
});

test('at the start, files that no manifest lists go, unless their manifest cannot be understood', async () => {
  await write(1, { encrypted: true });
  await write(1, { id: 'future' });
  writeFileSync(join(folder, 'future.json'), '{"version":3,"id":"future"}');
  const wanted = readdirSync(folder);
  for (const name of [`doc-2-${randomUUID()}.pdf`, `gone-1-${randomUUID()}.pdf`, `doc.json.pellix-tmp-${randomUUID()}`]) {
    writeFileSync(join(folder, name), '');
  }
  await store.tidy();
  expect(readdirSync(folder)).toEqual(wanted);
});

test('a manifest of version 1 restores, and becomes version 2', async () => {
  const checksum = createHash('sha256').update(textOf(1)).digest('hex');
  const snapshot = { fileName: 'doc-old.pdf', createdAt: 1, revision: 1, checksum, encrypted: false };
  writeFileSync(join(folder, 'doc-old.pdf'), textOf(1));
  writeFileSync(join(folder, 'doc.json'), JSON.stringify({ version: 1, id: 'doc', name: 'a.pdf', ...snapshot }));
  await store.tidy();
  expect(await read()).toBe(textOf(1));
  await write(2);
  expect(JSON.parse(readFileSync(join(folder, 'doc.json'), 'utf8'))).toEqual({
    version: 2,
    id: 'doc',
    name: 'a.pdf',
    snapshots: [snapshot, expect.objectContaining({ revision: 2 })],
  });
});

test.each([['a.pdf'], { a: 1 }, undefined])('work whose manifest has %j for a name is still offered', async name => {
  await write(1);
  const path = join(folder, 'doc.json');
  writeFileSync(path, JSON.stringify({ ...JSON.parse(readFileSync(path, 'utf8')), name, originalPath: name }));
  expect(await store.recoveryEntries()).toMatchObject([{ id: 'doc', name: 'Untitled.pdf', revision: 1 }]);
});

test('a manifest cannot name the files of others', async () => {
  await write(1, { id: 'other' });
  const others = readdirSync(folder);
  const [listed] = JSON.parse(readFileSync(join(folder, 'other.json'), 'utf8')).snapshots;
  const snapshots = [listed, { ...listed, fileName: `doc-/../${listed.fileName}` }];
  writeFileSync(join(folder, 'doc.json'), JSON.stringify({ version: 2, id: 'doc', name: 'a.pdf', snapshots }));
  await expect(read()).rejects.toThrow('Recovery snapshot failed its checksum check.');
  await store.deleteRecovery('doc');
  expect(readdirSync(folder)).toEqual(others);
});

test.each([
  { offered: { id: 'a'.repeat(101) }, message: 'Invalid recovery ID.' },
  { offered: { id: '../doc' }, message: 'Invalid recovery ID.' },
  { offered: { bytes: Buffer.from('no PDF file') }, message: 'Invalid recovery PDF.' },
  { offered: { originalHandle: randomUUID() }, message: 'This file is no longer available. Open it again.' },
])('writes nothing and says "$message"', async ({ offered, message }) => {
  await expect(write(1, offered)).rejects.toThrow(message);
  expect(readdirSync(folder)).toEqual([]);
});

describe('encrypted snapshots', () => {
  test('hold nothing readable, and share one key even when they are the first at once', async () => {
    await Promise.all([write(1, { encrypted: true }), write(2, { id: 'other', encrypted: true })]);
    expect([await read(), await read('other')]).toEqual([textOf(1), textOf(2)]);
    const stored = readFileSync(pathOf(1));
    expect([stored.length, stored.includes('revision')]).toEqual([textOf(1).length + 28, false]);
  });

  test('a revision is stored again when its protection has changed', async () => {
    await write(1);
    await write(1, { encrypted: true });
    expect(await store.recoveryEntries()).toMatchObject([{ revision: 1, encrypted: true }]);
  });

  test('cannot be read under another key, which only a new snapshot replaces', async () => {
    await write(1, { encrypted: true });
    const key = readFileSync(join(folder, 'key.bin'));
    const ofOtherAccount = new RecoveryStore(folder, files, new FakeKeyring(), 'linux');
    await expect(ofOtherAccount.readRecovery('doc')).rejects.toThrow('Recovery encryption key could not be read.');
    expect(readFileSync(join(folder, 'key.bin'))).toEqual(key);

    await ofOtherAccount.writeRecovery({ id: 'new', name: 'b.pdf', bytes: Buffer.from(textOf(1)), encrypted: true });
    expect((await ofOtherAccount.readRecovery('new')).toString()).toBe(textOf(1));
    await expect(ofOtherAccount.readRecovery('doc')).rejects.toThrow('unable to authenticate data');
    await store.tidy();
    const setAside = readdirSync(folder).filter(name => name.startsWith('key.bin.'));
    expect(setAside.map(name => readFileSync(join(folder, name)))).toEqual([key]);
  });

  test.each([
    { state: { available: false }, message: 'Secure recovery is unavailable on this device.' },
    { state: { backend: 'basic_text' }, message: 'Secure recovery requires a protected Linux keyring.' },
    { state: { backend: 'locked' }, message: 'Your keyring is locked.' },
    { state: { backend: 'unknown' }, message: 'Secure recovery requires a protected Linux keyring.' },
  ])('are refused with $state, while plain ones are written', async ({ state, message }) => {
    Object.assign(keyring.state, state);
    await write(1);
    await expect(write(2, { encrypted: true })).rejects.toThrow(message);
    expect(revisionsOnDisk()).toEqual([1]);
  });
});
