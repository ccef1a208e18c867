// Reads a PDF file with pdf.js, which shares no code with the engine and so forgives none of its mistakes.
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { join } from 'node:path';
import { programFolder } from '../../src/main/programFolder';
import type { Point } from '../../src/shared/pageSpaces';

export type { PDFDocumentProxy };

/** A piece of text as it is drawn. `origin` is where its baseline begins, in points of the page as shown. */
export interface TextPiece {
  text: string;
  origin: Point<'shown'>;
  width: number;
  /** Of its font, in points. */
  size: number;
  endsLine: boolean;
}

const PACKAGE = join(programFolder, 'node_modules/pdfjs-dist');

/** Opens a copy of the bytes for as long as `read` takes. */
export async function withSecondReader<T>(
  bytes: Uint8Array | ArrayBuffer,
  read: (document: PDFDocumentProxy) => T | Promise<T>,
  password?: string,
): Promise<T> {
  const { getDocument, VerbosityLevel } = await import('pdfjs-dist/legacy/build/pdf.mjs');
  const task = getDocument({
    data: new Uint8Array(bytes).slice(),
    password,
    cMapUrl: `${PACKAGE}/cmaps/`,
    standardFontDataUrl: `${PACKAGE}/standard_fonts/`,
    wasmUrl: `${PACKAGE}/wasm/`,
    isEvalSupported: false,
    verbosity: VerbosityLevel.ERRORS,
  });
  try {
    return await read(await task.promise);
  } finally {
    await task.destroy();
  }
}

export async function textPieces(document: PDFDocumentProxy, pageIndex: number): Promise<TextPiece[]> {
  const page = await document.getPage(pageIndex + 1);
  const viewport = page.getViewport({ scale: 1 });
  const { items } = await page.getTextContent();
  return items
    .filter(item => 'str' in item)
    .map(({ str, transform, width, hasEOL }) => ({
      text: str,
      origin: viewport.convertToViewportPoint(transform[4], transform[5]) as Point<'shown'>,
      width,
      size: Math.hypot(transform[2], transform[3]),
      endsLine: hasEOL,
    }));
}

export const textOfPieces = (pieces: TextPiece[]) => pieces.map(({ text, endsLine }) => (endsLine ? `${text}\n` : text)).join('');

/** The plain text of every page. */
export function textsInSecondReader(bytes: Uint8Array | ArrayBuffer, password?: string): Promise<string[]> {
  async function readAll(document: PDFDocumentProxy): Promise<string[]> {
    const texts: string[] = [];
    for (let index = 0; index < document.numPages; index++) texts.push(textOfPieces(await textPieces(document, index)).trim());
    return texts;
  }
  return withSecondReader(bytes, readAll, password);
}
