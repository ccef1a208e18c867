// What the safeguards of a save cost: 100 MB saved, and kept as a recovery snapshot, beside copying the file and syncing it.
import { randomBytes } from 'node:crypto';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { bufferOf, startFileRequests } from '../support/fileRequests';
import { pdfOfPages } from '../support/fixtures/pdfFile';
import { median, timed, type Figures } from './measure';

const PAGES = 100;
const RUNS = 5;

export default async function measure(): Promise<Figures> {
  const folder = await mkdtemp(join(tmpdir(), 'pellix-bench-'));
  try {
    // The `await` matters: a bare `return` of the promise would let `finally` delete the folder
    // while the files in it are still in use.
    return await measureIn(folder);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function measureIn(folder: string): Promise<Figures> {
  // 500,000 random bytes make 1,000,000 hex digits a page, so 100 pages come to about 100 MB. The
  // leading % turns them into a PDF comment, which draws nothing, and hex digits can't contain a
  // line break that would end it.
  const pdf = pdfOfPages(Array.from({ length: PAGES }, () => ({ content: `%${randomBytes(500_000).toString('hex')}` })));
  const bytes = bufferOf(pdf);
  const path = join(folder, 'large.pdf');
  // Flushed to disk here, so that no write of the source file is still pending when the timings
  // begin.
  await writeFile(path, pdf, { flush: true });
  const { ask, open } = startFileRequests(join(folder, 'data'));
  const handle = await open(path);

  const copy = async () => writeFile(join(folder, 'copy.pdf'), await readFile(path), { flush: true });
  const save = () => ask('save-file', { handle, bytes, expectedPageCount: PAGES });
  // The id decides the encryption too, so 'plain' and 'encrypted' are two separate snapshots.
  // Their revision rises by one with each round.
  const snapshot = (id: string, revision: number) =>
    ask('recovery-write', { id, name: id, bytes, revision, encrypted: id === 'encrypted' });

  // Kept out of the rounds below and reported as a figure of its own, so that the one-time cost of
  // loading doesn't count among the repeated saves.
  const firstSaveMs = await timed(save); // loads both parsers
  // Taking turns, so that all of them meet the same load of the machine.
  const runs: Record<'copy' | 'save' | 'plain' | 'encrypted', number>[] = [];
  for (let revision = 1; revision <= RUNS; revision++) {
    runs.push({
      copy: await timed(copy),
      save: await timed(save),
      plain: await timed(() => snapshot('plain', revision)),
      encrypted: await timed(() => snapshot('encrypted', revision)),
    });
  }
  // Ratios are formed within a round before the median is taken. A round with a copy of 100 ms and
  // a save of 150 ms gives 1.5, and so does one at half the speed with 200 and 300.
  return {
    copyAndSyncMs: median(runs.map(run => run.copy)),
    firstSaveMs,
    saveMs: median(runs.map(run => run.save)),
    saveRatio: median(runs.map(run => run.save / run.copy)),
    snapshotMs: median(runs.map(run => run.plain)),
    snapshotRatio: median(runs.map(run => run.plain / run.copy)),
    encryptedSnapshotRatio: median(runs.map(run => run.encrypted / run.copy)),
  };
}
