// Whatever fails during a save, the last good version of the document is on the disk.
import { execFile } from 'node:child_process';
import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { build } from 'esbuild';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { programFolder } from '../../src/main/programFolder';
import { beforeDiskSteps, diskError } from '../support/diskSteps';
import { startFileRequests } from '../support/fileRequests';
import { temporaryFolder } from '../support/temporaryFolder';
import type { Fate, Outcome } from './savingProcess';
import { LAST_REVISION, placesIn, revisionBytes, saveLastRevision, takeSnapshot } from './scenario';

const script = join(programFolder, 'dist/tools/savingProcess.js');
/** Permissions don't bind root, unless it gives up these rights. */
const BOUND = process.getuid?.() === 0 ? ['setpriv', '--inh-caps=-all', '--bounding-set=-dac_override,-dac_read_search'] : [];

beforeAll(async () => {
  const entryPoints = [join(programFolder, 'test/saving/savingProcess.ts')];
  await build({ entryPoints, outfile: script, bundle: true, format: 'esm', platform: 'node', packages: 'external' });
});

async function prepareDisk(): Promise<string> {
  const folder = temporaryFolder();
  const { userData, documents, document } = placesIn(folder);
  mkdirSync(documents);
  writeFileSync(document, revisionBytes(0));
  const program = startFileRequests(userData);
  for (let revision = 1; revision < LAST_REVISION; revision++) await takeSnapshot(program, revision);
  return folder;
}

async function runSavingProcess(fate: Fate, limits = ':'): Promise<Outcome> {
  const command = ['-c', `${limits}; exec "$@"`, 'sh', ...BOUND, process.execPath, script, JSON.stringify(fate)];
  return JSON.parse((await promisify(execFile)('sh', command)).stdout) as Outcome;
}

function revisionOf(bytes: Uint8Array): number | 'damaged' {
  return [0, 1, 2, 3].find(revision => revisionBytes(revision).equals(bytes)) ?? 'damaged';
}

/** What the user finds at the next start. */
async function lookAtDisk(folder: string) {
  const { userData, document } = placesIn(folder);
  const { ask, open } = startFileRequests(userData);
  const [offered] = await ask('recovery-list');
  const snapshot = offered && revisionOf(new Uint8Array(await ask('recovery-read', offered.id)));
  await open(document);
  const backupFolder = join(userData, 'backups');
  const backupNames = () => (existsSync(backupFolder) ? readdirSync(backupFolder) : []);
  await vi.waitUntil(() => backupNames().every(name => name.endsWith('.pdf')), { timeout: 20_000 });
  const backups = backupNames().map(name => revisionOf(readFileSync(join(backupFolder, name))));
  expect(readdirSync(join(userData, 'recovery')).filter(name => name.endsWith('.pdf')).length).toBeLessThanOrEqual(2);
  return { file: revisionOf(readFileSync(document)), snapshot, backups };
}

/** The states that a snapshot and a save pass through. In each, the newest finished work and the file's old version exist. */
const SOUND_STATES = [
  { file: 0, snapshot: 2, backups: [] },
  { file: 0, snapshot: 3, backups: [] },
  { file: 0, snapshot: 3, backups: [0] },
  { file: 3, snapshot: 3, backups: [0] },
  { file: 3, snapshot: undefined, backups: [0] },
];

test(
  'a process that is killed at any step leaves a whole file, a backup and the unsaved work',
  { timeout: 240_000 },
  async () => {
    const { steps, saved } = await runSavingProcess({ folder: await prepareDisk() });
    expect(saved).toBe(true);

    const states: unknown[] = [];
    const waiting = Array.from({ length: steps }, (_, index) => index + 1);
    async function killOneAfterAnother(): Promise<void> {
      for (let step = waiting.shift(); step; step = waiting.shift()) {
        const folder = await prepareDisk();
        await expect(runSavingProcess({ folder, killedAtStep: step })).rejects.toMatchObject({ signal: 'SIGKILL' });
        const state = await lookAtDisk(folder);
        expect(SOUND_STATES, `killed at step ${step}`).toContainEqual(state);
        states.push(state);
      }
    }
    await Promise.all([killOneAfterAnother(), killOneAfterAnother(), killOneAfterAnother()]);
    expect(states).toEqual(expect.arrayContaining(SOUND_STATES));
  },
);

test('a disk that fills at any step fails the save or completes it, and the answer tells which', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => logged.mockRestore());
  const answers = new Set<boolean>();
  for (let fullFrom = 1, steps = Infinity; fullFrom <= steps; fullFrom++) {
    const folder = await prepareDisk();
    const { userData, documents, document } = placesIn(folder);
    const program = startFileRequests(userData);
    const handle = await program.open(document);

    steps = 0;
    const stop = beforeDiskSteps(({ name }) => {
      if (['create', 'write', 'sync'].includes(name) && ++steps >= fullFrom) throw diskError('ENOSPC');
    });
    await takeSnapshot(program, LAST_REVISION).catch(() => {});
    const saved = await saveLastRevision(program, handle).then(Boolean, () => false);
    await program.ask('recent-list');
    stop();
    if (steps >= fullFrom) steps = Infinity;

    expect(readdirSync(documents)).toEqual(['contract.pdf']);
    const state = await lookAtDisk(folder);
    expect(SOUND_STATES, `full from step ${fullFrom}`).toContainEqual(state);
    expect(state.file).toBe(saved ? LAST_REVISION : 0);
    answers.add(saved);
  }
  expect([...answers]).toEqual([false, true]);
});

test('a write that the system stops halfway leaves everything as it was', async () => {
  const folder = await prepareDisk();
  expect(await runSavingProcess({ folder }, 'ulimit -f 8')).toMatchObject({
    saved: false,
    failure: 'The file could not be saved. The original is unchanged.',
  });
  expect(await lookAtDisk(folder)).toEqual(SOUND_STATES[0]);
});

test.each([
  {
    why: 'a read-only folder',
    place: 'documents',
    mode: 0o555,
    warning: 'The destination folder is missing or cannot be written.',
  },
  { why: 'a read-only file', place: 'document', mode: 0o444, warning: 'The file is read-only. Use Save As.' },
  {
    why: 'a file that only others may write',
    place: 'document',
    mode: 0o446,
    warning: 'The file is locked or cannot be written. Use Save As.',
  },
] as const)('$why offers Save As and keeps the unsaved work', async ({ place, mode, warning }) => {
  const folder = await prepareDisk();
  const path = placesIn(folder)[place];
  chmodSync(path, mode);
  const outcome = await runSavingProcess({ folder }).finally(() => chmodSync(path, 0o755));
  expect(outcome).toMatchObject({ saved: false, warnings: [warning] });
  expect(await lookAtDisk(folder)).toEqual(SOUND_STATES[1]);
});
