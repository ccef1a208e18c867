// Takes every file through one check, each in an engine of its own, and prints the report.
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { messageOf } from '../../../src/shared/errorCodes';
import { startEngineThread, type EngineThread } from '../../support/engineThread';
import { forEachFile, type CorpusFile } from './corpusFiles';
import { FileTrial } from './FileTrial';
import { Report } from './Report';

/** Makes its attempts on one file. A failure outside of them counts as harm. */
export type FileCheck = (trial: FileTrial) => Promise<void>;

/** An engine that says nothing for so long counts as hung. */
const SILENCE_MS = 60_000;

/** False when a file came to harm. With `keep` the saved files stay, to be looked at. */
export async function runCheck(check: FileCheck, files: CorpusFile[], keep: boolean): Promise<boolean> {
  const report = new Report();
  await forEachFile(files, async file => {
    const engine = await startEngineThread();
    const folder = await mkdtemp(join(tmpdir(), 'pellix-corpus-'));
    const stopWatching = endWhenSilent(engine);
    try {
      const trial = await openTrial(file, engine, report, folder);
      if (trial) await check(trial);
    } catch (error) {
      report.harmed('between the actions', file.name, messageOf(error));
    } finally {
      stopWatching();
      await engine.stop();
      if (keep) console.log(`${file.name}: the saved files lie in ${folder}`);
      else await rm(folder, { recursive: true });
    }
  });
  report.print();
  return report.isClean;
}

async function openTrial(file: CorpusFile, engine: EngineThread, report: Report, folder: string): Promise<FileTrial | undefined> {
  try {
    const info = await engine.open(await readFile(file.path), { password: file.password || undefined, readWhole: true });
    report.done('open');
    return new FileTrial(file, engine, info, report, folder);
  } catch (error) {
    if (engine.isLost) throw error;
    report.refused('open', file.name, messageOf(error).replace(/ \(.*/s, ''));
  }
}

/** Answers the function that ends the watch. */
function endWhenSilent(engine: EngineThread): () => void {
  let heard = 0;
  const timer = setInterval(() => {
    if (engine.isWorking && engine.messages.length === heard) void engine.stop();
    heard = engine.messages.length;
  }, SILENCE_MS);
  return () => clearInterval(timer);
}
