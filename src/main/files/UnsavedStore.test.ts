import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { FakeKeyring } from '../../desktop/fake/FakeKeyring';
import { sha256 } from './bytes';
import { FileStore } from './FileStore';
import { RecoveryStore } from './recovery/RecoveryStore';
import { UnsavedStore } from './UnsavedStore';

const storesIn = (folder: string) => {
  const recovery = new RecoveryStore(join(folder, 'recovery'), new FileStore(), new FakeKeyring(), 'linux');
  const keepCopy = (id: string, revision?: number, unsent?: boolean) =>
    recovery.writeRecovery({ id, name: 'a.pdf', bytes: Buffer.from('%PDF-1.7'), revision, unsent });
  return {
    recovery,
    keepCopy,
    startStore: (deleteVersions = async () => {}) => new UnsavedStore(folder, recovery, deleteVersions),
  };
};

test.each([
  { why: 'without a copy all is lost', revision: 2, copies: {}, hasCopy: [false], offered: [] },
  { why: 'an older copy lacks the rest', revision: 2, copies: { doc: 1 }, hasCopy: [true], offered: ['doc'] },
  { why: 'a copy of the last change loses nothing', revision: 2, copies: { doc: 2 }, hasCopy: [], offered: ['doc'] },
  { why: 'restored and untouched', revision: 0, copies: { source: 7 }, hasCopy: [], offered: ['source'] },
  { why: 'restored and changed', revision: 1, copies: { source: 7 }, hasCopy: [true], offered: ['source'] },
  { why: 'what the file holds is not lost', revision: 2, copies: { doc: 1 }, saved: 2, hasCopy: [], offered: [] },
  { why: 'what came after the save is', revision: 3, copies: { doc: 1 }, saved: 2, hasCopy: [true], offered: [] },
  {
    why: 'text typed after the save is in its copy',
    revision: 2,
    copies: { doc: 2 },
    unsent: true,
    saved: 2,
    hasCopy: [],
    offered: ['doc'],
  },
  { why: 'a save that did not come to its end', revision: 2, copies: { doc: 1 }, saved: 0, hasCopy: [true], offered: ['doc'] },
  { why: 'a copy takes the place of its source', revision: 1, copies: { source: 7, doc: 1 }, hasCopy: [], offered: ['doc'] },
])('after a crash: $why', async ({ revision, copies, unsent, saved, hasCopy, offered }) => {
  const folder = temporaryFolder();
  const { recovery, keepCopy, startStore } = storesIn(folder);
  for (const [id, revision] of Object.entries<number | undefined>(copies)) await keepCopy(id, revision, unsent);
  const crashed = startStore();
  await Promise.all([crashed.note([]), crashed.note([{ id: 'doc', name: 'a.pdf', revision, sourceId: 'source' }])]);
  if (saved !== undefined) {
    const [path, bytes] = [join(folder, 'a.pdf'), Buffer.from('saved')];
    await crashed.noteSave({ id: 'doc', revision: 2, path, sha256: await sha256(bytes) });
    writeFileSync(path, saved ? bytes : 'as it was'); // killed behind or before the renaming
  }

  expect(await startStore().takeLost()).toEqual(hasCopy.map(hasCopy => ({ name: 'a.pdf', hasCopy })));
  expect((await recovery.recoveryEntries()).map(entry => entry.id)).toEqual(offered);
  expect(await startStore().takeLost()).toEqual([]);
});

test('a restored document that was redacted and saved leaves nothing behind, also when two starts in a row are killed', async () => {
  const folder = temporaryFolder();
  const { recovery, keepCopy, startStore } = storesIn(folder);
  await keepCopy('source', 7);
  const killed = startStore();
  await killed.note([{ id: 'doc', name: 'a.pdf', revision: 2, sourceId: 'source' }]);
  const [path, bytes] = [join(folder, 'a.pdf'), Buffer.from('redacted')];
  await killed.noteSave({ id: 'doc', revision: 2, path, sha256: await sha256(bytes), redactionApplied: true });
  writeFileSync(path, bytes);

  await new Promise<void>(resolve => {
    const neverEnds = () => (resolve(), new Promise<void>(() => {}));
    void startStore(neverEnds).takeLost();
  });
  const deleteVersions = vi.fn(async () => {});
  expect(await startStore(deleteVersions).takeLost()).toEqual([]);
  expect(deleteVersions).toHaveBeenCalledExactlyOnceWith(path);
  expect(await recovery.recoveryEntries()).toEqual([]);
});
