// Tries every file of a folder in the engine, and prints one line a file and a summary.
import { forEachFile, type CorpusFile } from './corpusFiles';
import { hasQpdf } from './qpdf';
import { tryFile, type Verdict } from './tryFile';

const LONGEST_REMARK = 200;

/** False when a worker was lost or hung, or a file did not come through unharmed. */
export async function checkEngine(files: CorpusFile[]): Promise<boolean> {
  const counts: Record<Verdict, number> = { ok: 0, refused: 0, FAILED: 0, LOST: 0, HUNG: 0 };
  await forEachFile(files, async file => {
    const start = performance.now();
    const { verdict, remarks } = await tryFile(file);
    counts[verdict]++;
    const seconds = ((performance.now() - start) / 1000).toFixed(1);
    const said = remarks.map(remark => remark.slice(0, LONGEST_REMARK)).join('; ');
    console.log(`${verdict.padEnd(8)}${file.name.padEnd(44)}${seconds.padStart(6)} s  ${said}`);
  });

  const summary = Object.entries(counts).map(([verdict, count]) => `${count} ${verdict.toLowerCase()}`);
  console.log(
    `\n${files.length} files: ${summary.join(', ')}.${hasQpdf ? '' : ' qpdf is not installed, so its check was left out.'}`,
  );
  return counts.ok + counts.refused === files.length;
}
