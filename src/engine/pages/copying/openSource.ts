// Opens the PDF and image files whose pages are inserted or combined.
import type { PDFDocument } from 'mupdf';
import { destroyOnFailure } from '../../../mupdf/destroyAfter';
import { lacksMemory, trapped } from '../../../mupdf/library';
import { readObjects } from '../../../mupdf/objects/readObjects';
import { openPdf } from '../../../mupdf/saving/wholeFiles';
import { pdfNameOf, withoutPdfEnding } from '../../../shared/fileNames';
import type { PageSize, PageSource } from '../../../shared/operations/pages';
import { indexesBetween, PageRangeError, parsePageRange } from '../../../shared/pages/pageRange';
import { sourceLabel } from '../../../shared/pages/sourceLabel';
import { latinText } from '../../base/latinText';
import { pageRefs } from '../../base/pdfObjects';
import { mendPageTree } from '../../files/mendPageTree';
import { imageKind } from '../../images/imageHeader';
import { openImage } from '../../images/openImage';
import type { AssemblePart } from './assemble';
import { assertPageSize } from '../geometry/pageBoxes';
import { fitPicturePage } from './fitPictures';
import { SourceDocument } from './SourceDocument';

/** So far into a file its "%PDF" may stand. */
const HEADER_BYTES = 1024;

class SourceRefusal extends Error {}

/** Opens the files for as long as `work` takes. `openDocument` is what a source with `useOpenDocument` means. */
export async function withSources<Result>(
  sources: PageSource[],
  work: (parts: AssemblePart[]) => Result | Promise<Result>,
  openDocument?: PDFDocument,
): Promise<Result> {
  const opened: PDFDocument[] = [];
  try {
    const parts: AssemblePart[] = [];
    const names = sources.map(source => source.name ?? '');
    for (const [position, { bytes, name = '', pages, fitTo, useOpenDocument }] of sources.entries()) {
      if (fitTo) assertPageSize(fitTo);
      try {
        const file = new Uint8Array(bytes ?? []);
        const pdf = useOpenDocument && openDocument ? openDocument : await openSource(file, fitTo);
        if (pdf !== openDocument) opened.push(pdf);
        const source = new SourceDocument(pdf);
        const isPhoto = pdf !== openDocument && !fitTo && imageKind(file) !== undefined;
        const title = withoutPdfEnding(pdfNameOf(name));
        parts.push({ source, indices: sourcePages(source.pages.length, pages), title, isPhoto });
      } catch (error) {
        throw aboutFile(sourceLabel(names, position), error);
      }
    }
    return await work(parts);
  } finally {
    for (const pdf of opened) pdf.destroy();
  }
}

/** Of several files it tells which is meant, and that it isn't the open document. */
function aboutFile(name: string, error: unknown): unknown {
  if (trapped(error) || lacksMemory(error)) return error;
  const isRefusal = error instanceof SourceRefusal || error instanceof PageRangeError;
  if (isRefusal) return name ? new Error(`${name}: ${error.message}`) : error;
  return new Error(`${name || 'The file'} is damaged and its pages cannot be read.`, { cause: error });
}

/** With the order and the repeats that were asked for. */
function sourcePages(pageCount: number, pages: PageSource['pages']): number[] {
  if (pages === undefined) return indexesBetween(0, pageCount);
  if (typeof pages === 'string') return parsePageRange(pages, pageCount, { keepOrder: true });
  if (pages.every(index => Number.isInteger(index) && index >= 0 && index < pageCount)) return pages;
  throw new SourceRefusal('A source page is outside the file.');
}

async function openSource(bytes: Uint8Array<ArrayBuffer>, fitTo: PageSize | undefined): Promise<PDFDocument> {
  const isImage = imageKind(bytes) !== undefined;
  return destroyOnFailure(isImage ? await openImage(bytes) : openPdfSource(bytes), pdf => {
    if (pdf.needsPassword())
      throw new SourceRefusal('This PDF is password protected. Open it first, then copy pages from its tab.');
    readObjects(pdf);
    mendPageTree(pdf);
    if (isImage) for (const page of pageRefs(pdf)) fitPicturePage(page, fitTo);
  });
}

function openPdfSource(bytes: Uint8Array): PDFDocument {
  try {
    const pdf = openPdf(bytes).asPDF();
    if (pdf) return pdf;
  } catch (error) {
    if (trapped(error) || latinText(bytes.subarray(0, HEADER_BYTES)).includes('%PDF')) throw error;
  }
  throw new SourceRefusal('This file is not a PDF.');
}
