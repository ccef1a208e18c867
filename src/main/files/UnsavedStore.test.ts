import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { FakeKeyring } from '../../desktop/fake/FakeKeyring';
import { sha256 } from './bytes';
import { FileStore } from './FileStore';
import { RecoveryStore } from './recovery/RecoveryStore';
import { UnsavedStore } from './UnsavedStore';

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
  const recovery = new RecoveryStore(join(folder, 'recovery'), new FileStore(), new FakeKeyring(), 'linux');
  const startStore = () => new UnsavedStore(folder, recovery, async () => {});
  for (const [id, revision] of Object.entries<number | undefined>(copies)) {
    await recovery.writeRecovery({ id, name: 'a.pdf', bytes: Buffer.from('%PDF-1.7'), revision, unsent });
  }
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
