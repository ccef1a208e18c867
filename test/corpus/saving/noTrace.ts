// Looking at a document must not alter what is saved, and saving must not alter how it looks.
import { readFile } from 'node:fs/promises';
import { holdTicksInPlace } from '../../../src/engine/forms/drawing/drawWidget';
import { enterMissingFonts } from '../../../src/engine/forms/drawing/missingFonts';
import { mendPageTree } from '../../../src/engine/files/mendPageTree';
import { readClearMetadata } from '../../../src/engine/files/readClearMetadata';
import { proveAllCodes } from '../../../src/engine/letters/provenCodes';
import { attempt } from '../../../src/mupdf/attempt';
import { destroyAfter } from '../../../src/mupdf/destroyAfter';
import { captureDiagnostics } from '../../../src/mupdf/diagnostics';
import { mupdf } from '../../../src/mupdf/library';
import { outline } from '../../../src/mupdf/objects/navigation';
import { startMuPDFInNode } from '../../../src/mupdf/node';
import { numberAnnotations } from '../../../src/mupdf/saving/numberAnnotations';
import { readObjects } from '../../../src/mupdf/objects/readObjects';
import { save } from '../../../src/mupdf/saving/save';
import type { DocumentInfo } from '../../../src/shared/documents';
import { hasCode, NOT_SHOWN } from '../../../src/shared/errorCodes';
import type { EngineCaller } from '../../support/engineCaller';
import type { CorpusFile } from '../frame/corpusFiles';

/** In pixels, always: MuPDF keeps a picture as small as it was first drawn, and takes that for a smaller drawing. */
export const LONGEST_SIDE = 500;
/** The one repair that MuPDF makes only when a page is loaded. */
const MENDED_ON_LOADING = 'Fixing bad parent in pagetree';

/** For a document that has been drawn and read, but not changed. */
export async function checkReadingLeftNoTrace(
  engine: EngineCaller,
  { docId, diagnostics }: DocumentInfo,
  file: CorpusFile,
): Promise<void> {
  if (!/\.pdf$/i.test(file.name) || diagnostics?.includes(MENDED_ON_LOADING)) return;
  const { bytes } = await engine.call('core.snapshot', { docId });
  if (!Buffer.from(bytes).equals(await savedUnseen(file))) throw new Error('Drawing and reading have altered what is saved.');
}

export async function checkSamePictures(engine: EngineCaller, docId: string, reopenedId: string): Promise<void> {
  for (const { id, index, width, height } of await engine.call('core.pageInfo', { docId })) {
    const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height));
    const [before, after] = [await pixelsOf(engine, docId, id, scale), await pixelsOf(engine, reopenedId, index + 1, scale)];
    if (!before.equals(after)) throw new Error(`Page ${index + 1} looks different in the saved file.`);
  }
}

/** With what opening and the first look at a page mend, but with no page ever loaded. The engine's own opening loads them all, so it is no measure. */
async function savedUnseen({ path, password }: CorpusFile): Promise<Uint8Array> {
  await startMuPDFInNode();
  captureDiagnostics(); // keeps them off the terminal
  return destroyAfter(new mupdf.PDFDocument(await readFile(path)), pdf => {
    if (pdf.needsPassword()) pdf.authenticatePassword(password);
    readClearMetadata(pdf);
    readObjects(pdf);
    mendPageTree(pdf);
    attempt(() => enterMissingFonts(pdf));
    attempt(() => holdTicksInPlace(pdf));
    for (let index = 0; index < pdf.countPages(); index++) numberAnnotations(pdf, index);
    proveAllCodes(pdf);
    attempt(() => outline(pdf));
    return save(pdf);
  });
}

/** None for a page that cannot be shown. */
async function pixelsOf(engine: EngineCaller, docId: string, pageId: number, scale: number): Promise<Buffer> {
  try {
    return Buffer.from((await engine.call('core.render', { docId, pageId, scale, cache: false })).pixels!.buffer);
  } catch (error) {
    if (!hasCode(error, NOT_SHOWN)) throw error;
    return Buffer.alloc(0);
  }
}
