// Opens a written PDF file again: with MuPDF, and then with a parser that shares no code with it.
import type { PDFDocument, PDFObject } from 'mupdf';
import { createRequire } from 'node:module';
import { parentPort } from 'node:worker_threads';
import { mupdf } from '../../../mupdf/library';
import { startMuPDFInNode } from '../../../mupdf/node';
import { openPdf } from '../../../mupdf/saving/wholeFiles';
import { messageOf } from '../../../shared/errorCodes';
import { collectAfter } from '../collectGarbage';

export interface ReadBackRequest {
  bytes: Uint8Array;
  expectedPageCount: number;
  password?: string;
}
export interface ReadBackReply {
  failure?: Error;
}

/** Answers the password in the form that the second parser needs. */
function checkWithMuPDF({ bytes, expectedPageCount, password }: ReadBackRequest): string | undefined {
  const document = open(bytes);
  try {
    const pdf = document.asPDF();
    if (!pdf) throw new Error('Saved file is not a PDF.');
    if (pdf.needsPassword() && (password === undefined || !pdf.authenticatePassword(password))) {
      throw new Error('Saved file could not be unlocked for verification.');
    }
    refuseRepaired(pdf);
    if (pdf.countPages() !== expectedPageCount) throw new Error('Saved PDF has a different page count.');
    for (let index = 0; index < expectedPageCount; index++) readPage(pdf, index);
    refuseRepaired(pdf); // damage in a single object shows only once it is read
    return password && passwordAsStored(pdf, password);
  } finally {
    document.destroy();
  }
}

function open(bytes: Uint8Array) {
  try {
    return openPdf(bytes);
  } catch (error) {
    throw new Error('Saved file is not a PDF.', { cause: error });
  }
}

function refuseRepaired(pdf: PDFDocument): void {
  if (pdf.wasRepaired()) throw new Error('Saved PDF required repair.');
}

function readPage(pdf: PDFDocument, index: number): void {
  try {
    const page = pdf.findPage(index);
    if (!page.isDictionary()) throw new Error('The page is not a dictionary.');
    const contents = page.get('Contents');
    if (contents.isArray()) contents.forEach(readIfStream);
    else readIfStream(contents);
  } catch (error) {
    throw new Error(`Page ${index + 1} could not be read back.`, { cause: error });
  }
}

function readIfStream(object: PDFObject): void {
  if (object.isStream()) object.readRawStream().destroy();
}

/** Before AES-256 a password counts in PDFDocEncoding, where "€" is the byte 160. The second parser takes characters for bytes. */
function passwordAsStored(pdf: PDFDocument, password: string): string {
  if (pdf.getTrailer().get('Encrypt', 'V').asNumber() >= 5) return password;
  const characters = Array.from({ length: 256 }, (_, byte) => pdf.newByteString([byte]).asString());
  return password.replace(/[^\0-\x7f]/g, character => String.fromCharCode(Math.max(0, characters.indexOf(character))));
}

/** It would load a native package of 50 MB, for classes that only its drawing uses. It is handed empty ones. */
async function loadSecondParser() {
  const require = createRequire(import.meta.url);
  const empty = { DOMMatrix: class {}, ImageData: class {}, Path2D: class {} };
  Object.assign(globalThis, empty);
  try {
    require.cache[require.resolve('@napi-rs/canvas')] = { exports: empty, loaded: true } as NodeJS.Module;
  } catch {
    // Where the package is missing, nothing loads it.
  }
  const parser = await import('pdfjs-dist/legacy/build/pdf.mjs');
  await new parser.PDFWorker().promise; // loads its other half
  return parser;
}

const parsers = Promise.all([loadSecondParser(), startMuPDFInNode()]);
parsers.catch(() => {}); // told to whoever asks

async function checkWithSecondParser({ bytes, expectedPageCount, password }: ReadBackRequest): Promise<void> {
  const [{ getDocument, VerbosityLevel }] = await parsers;
  const task = getDocument({
    data: bytes,
    password,
    useSystemFonts: false,
    disableFontFace: true,
    isEvalSupported: false,
    verbosity: VerbosityLevel.ERRORS,
  });
  try {
    if ((await task.promise).numPages !== expectedPageCount) throw new Error('Second PDF parser found a different page count.');
  } finally {
    await task.destroy();
  }
}

async function readBack(request: ReadBackRequest): Promise<ReadBackReply> {
  try {
    await parsers;
    mupdf.setLog(() => {});
    const password = checkWithMuPDF(request);
    await checkWithSecondParser({ ...request, password });
    return {};
  } catch (error) {
    // Only a plain error reaches the other thread with its message.
    const cause = error instanceof Error && error.cause !== undefined ? { cause: messageOf(error.cause) } : {};
    return { failure: new Error(messageOf(error), cause) };
  }
}

parentPort!.on('message', async (request: ReadBackRequest) => parentPort!.postMessage(await collectAfter(readBack(request))));
