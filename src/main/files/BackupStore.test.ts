/*
 * Runs BackupStore on a real folder and judges it by what is left there. Before each test a fresh
 * temporary folder gets an empty subfolder for backups, and the store works on that. Most tests
 * compare the texts of the backups, because their names hold a hash, a time and a random part.
 */
import { mkdirSync, readdirSync, readFileSync, truncateSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { BackupStore } from './BackupStore';

const MiB = 2 ** 20;

let folder: string;
let backups: string;
let store: BackupStore;
beforeEach(() => {
  folder = temporaryFolder();
  backups = join(folder, 'backups');
  mkdirSync(backups);
  store = new BackupStore(backups);
});

async function backUp(name: string, text: string): Promise<void> {
  await store.retainPrevious(join(folder, name), Buffer.from(text));
}
const texts = () => readdirSync(backups).map(name => readFileSync(join(backups, name), 'utf8'));

/** Takes no room on the disk. */
function hollowFile(path: string, size: number, date: number): void {
  // An empty file stretched to its size stands in for hundreds of MiB. The date is in seconds
  // since 1970.
  writeFileSync(path, '');
  truncateSync(path, size);
  utimesSync(path, date, date);
}

test('keeps the three newest versions of each file, until they are purged', async () => {
  await backUp('b.pdf', 'b1');
  for (const text of ['a1', 'a2', 'a3', 'a4']) await backUp('a.pdf', text);
  expect(texts().sort()).toEqual(['a2', 'a3', 'a4', 'b1']);
  await store.purge(join(folder, 'a.pdf'));
  expect(texts()).toEqual(['b1']);
});

// The second and third 'a3' equal the newest backup in size and bytes, so nothing is written and
// 'a1' stays among the three.
test('saves that fail one after the other push out no older version', async () => {
  for (const text of ['a1', 'a2', 'a3', 'a3', 'a3']) await backUp('a.pdf', text);
  expect(texts().sort()).toEqual(['a1', 'a2', 'a3']);
});

test('versions that were dated by a wrong clock, in years to come, make room for new ones', async () => {
  for (const text of ['a1', 'a2', 'a3']) await backUp('a.pdf', text);
  // utimesSync takes seconds, so the milliseconds are divided first. The three old versions now
  // sort before whatever is written next, yet pruning counts the one just written first.
  const nextYear = Date.now() / 1000 + 366 * 86_400;
  for (const name of readdirSync(backups)) utimesSync(join(backups, name), nextYear, nextYear);
  for (const text of ['a4', 'a5', 'a6']) await backUp('a.pdf', text);
  expect(texts().sort()).toEqual(['a4', 'a5', 'a6']);
});

// The new backup adds 1 byte and counts first, then old-3, old-2 and old-1. With 200 MiB - 1 the
// sum reaches exactly 500 MiB at old-2, which still fits, and the 1 byte of old-1 is too much.
test.each([
  { newest: 200 * MiB - 2, stay: ['old-1.pdf', 'old-2.pdf', 'old-3.pdf'] },
  { newest: 200 * MiB - 1, stay: ['old-2.pdf', 'old-3.pdf'] },
  { newest: 200 * MiB, stay: ['old-3.pdf'] },
])('beyond 500 MiB the oldest backups of any file go: $stay stay', async ({ newest, stay }) => {
  [1, 300 * MiB, newest].forEach((size, index) => hollowFile(join(backups, `old-${index + 1}.pdf`), size, index + 1));
  await backUp('a.pdf', 'a');
  expect(readdirSync(backups).filter(name => name.startsWith('old'))).toEqual(stay);
});

test('a file above the cap gets no backup, and costs the others none', async () => {
  await backUp('a.pdf', 'a');
  await store.retainPrevious(join(folder, 'huge.pdf'), Buffer.alloc(500 * MiB + 1));
  expect(texts()).toEqual(['a']);
});
