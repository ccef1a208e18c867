// Checks the content of one file, page by page, in a thread that can be ended when a hostile page hangs it.
import { readFileSync } from 'node:fs';
import { parentPort, workerData } from 'node:worker_threads';
import type { PDFDocument } from 'mupdf';
import { mendPageTree } from '../../src/engine/files/mendPageTree';
import { captureDiagnostics } from '../../src/mupdf/diagnostics';
import { mupdf, trapped, type CompiledMuPDF } from '../../src/mupdf/library';
import { readObjects } from '../../src/mupdf/objects/readObjects';
import { startMuPDF } from '../../src/mupdf/start';
import { messageOf } from '../../src/shared/errorCodes';
import { compareText, UNEXPLAINED } from './content/compareText';
import { roundTrip } from './content/roundTrip';
import type { CorpusFile } from './frame/corpusFiles';

export interface ContentJob {
  file: CorpusFile;
  library: CompiledMuPDF;
}

export interface Finding {
  /** The same for all pages that fare alike. */
  outcome: string;
  example?: string;
  isFault?: boolean;
}

/** One for each page, or one for a file that doesn't open. */
export interface ContentReport {
  pageIndex?: number;
  findings: Finding[];
}

function open({ path, password }: CorpusFile): PDFDocument {
  const pdf = mupdf.Document.openDocument(readFileSync(path), 'application/pdf').asPDF();
  if (!pdf) throw new Error('not a PDF');
  if (pdf.needsPassword() && !pdf.authenticatePassword(password)) throw new Error('no password is known');
  // A repair that came later would undo what the round trip writes.
  readObjects(pdf, 1);
  mendPageTree(pdf);
  // The interpreter reads hidden layers too.
  for (let layer = 0; layer < pdf.countLayers(); layer++) pdf.setLayerVisible(layer, true);
  return pdf;
}

function checkPage(original: PDFDocument, copy: PDFDocument, pageIndex: number): Finding[] {
  const trip = roundTrip(original, copy, pageIndex);
  const reasons = [...compareText(original, pageIndex)];
  return [
    { outcome: `round trip: ${trip}`, isFault: trip.startsWith('OTHER') },
    { outcome: reasons.length > 0 ? 'text differs' : 'text agrees' },
    ...reasons.map(([reason, example]) => ({ outcome: `text differs: ${reason}`, example, isFault: reason === UNEXPLAINED })),
  ];
}

/** What MuPDF or the page's budget reports is a plain Error. Any other kind is a fault of ours. */
function failure(outcome: string, error: unknown): Finding {
  if (trapped(error)) throw error;
  const isRefusal = error instanceof Error && error.name === 'Error';
  return { outcome: isRefusal ? outcome : 'CRASHED', example: messageOf(error), isFault: !isRefusal };
}

function* checkFile(file: CorpusFile): Generator<ContentReport> {
  let original: PDFDocument, copy: PDFDocument;
  try {
    [original, copy] = [open(file), open(file)];
  } catch (error) {
    return yield { findings: [failure('file does not open', error)] };
  }
  for (let pageIndex = 0; pageIndex < original.countPages(); pageIndex++) {
    try {
      yield { pageIndex, findings: checkPage(original, copy, pageIndex) };
    } catch (error) {
      yield { pageIndex, findings: [failure('page refused', error)] };
    }
  }
}

const { file, library } = workerData as ContentJob;
await startMuPDF(library);
captureDiagnostics();
for (const report of checkFile(file)) {
  parentPort!.postMessage(report);
  // Lets the library's finalizers run.
  await new Promise(setImmediate);
}
