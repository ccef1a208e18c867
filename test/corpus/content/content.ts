// npm run corpus -- DIR --content: every page must come through parsing and writing unharmed, and read as MuPDF draws it.
import { Worker } from 'node:worker_threads';
import { threadScript } from '../../../src/main/programFolder';
import { compileMuPDFInNode } from '../../../src/mupdf/node';
import { messageOf } from '../../../src/shared/errorCodes';
import type { ContentJob, ContentReport, Finding } from '../content.thread';
import { forEachFile, type CorpusFile } from '../frame/corpusFiles';

const PAGE_LIMIT_MS = 60_000;

/** Prints the first example of each difference in each file, then the pages counted by outcome. False after any fault. */
export async function checkContent(files: CorpusFile[]): Promise<boolean> {
  const library = await compileMuPDFInNode();
  const pdfFiles = files.filter(({ name }) => /\.pdf$/i.test(name));
  const counts = new Map<string, number>();
  let pages = 0;
  let faults = 0;

  await forEachFile(pdfFiles, async file => {
    const shown = new Set<string>();
    for (const { pageIndex, findings } of await reportsOf({ file, library })) {
      if (pageIndex !== undefined) pages++;
      for (const { outcome, example, isFault } of findings) {
        counts.set(outcome, (counts.get(outcome) ?? 0) + 1);
        if (isFault) faults++;
        if (shown.has(outcome) || !(example || isFault)) continue;
        shown.add(outcome);
        console.log(`${file.name}${pageIndex === undefined ? '' : `, page ${pageIndex + 1}`}: ${outcome}\n    ${example ?? ''}`);
      }
    }
  });

  console.log(`\n${pdfFiles.length} files, ${pages} pages, ${faults} faults. A page's text may differ for several reasons.`);
  for (const outcome of [...counts.keys()].sort()) console.log(`${String(counts.get(outcome)).padStart(6)}  ${outcome}`);
  return faults === 0;
}

/** A thread that hangs or is lost costs the rest of its file. */
function reportsOf(job: ContentJob): Promise<ContentReport[]> {
  const reports: ContentReport[] = [];
  const giveUp = (finding: Finding) => reports.push({ pageIndex: reports.length, findings: [{ ...finding, isFault: true }] });
  const worker = new Worker(threadScript('content'), { workerData: job });
  const limit = setTimeout(() => {
    giveUp({ outcome: 'HUNG' });
    void worker.terminate();
  }, PAGE_LIMIT_MS);
  worker.on('message', (report: ContentReport) => {
    reports.push(report);
    limit.refresh();
  });
  worker.on('error', error => giveUp({ outcome: 'LOST', example: messageOf(error) }));
  return new Promise(resolve => {
    worker.on('exit', () => {
      clearTimeout(limit);
      resolve(reports);
    });
  });
}
