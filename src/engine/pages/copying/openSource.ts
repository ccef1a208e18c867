// Opens the PDF and image files whose pages are inserted or combined.
import type { PDFDocument, PDFObject } from 'mupdf';
import { trapped } from '../../../mupdf/library';
import { readObjects } from '../../../mupdf/readObjects';
import { openPdf } from '../../../mupdf/wholeFiles';
import type { PageSize, PageSource } from '../../../shared/operations/pages';
import { indexesBetween, parsePageRange } from '../../../shared/pages/pageRange';
import { latinText } from '../../base/latinText';
import { latin } from '../../base/pdfObjects';
import { fmt, roundNumber } from '../../content/syntax/numberText';
import { mendPageTree } from '../../core/mendPageTree';
import { imageKind } from '../../images/imageHeader';
import { openImage } from '../../images/openImage';
import { assertPageSize, LONGEST_SIDE, mediaBox, sizeOf } from '../geometry/pageBoxes';
import { pageRefs } from '../structure/pageTree';
import type { AssemblePart } from './assemble';
import { SourceDocument } from './SourceDocument';

/** So far into a file its "%PDF" may stand. */
const HEADER_BYTES = 1024;

/** Opens the files for as long as `work` takes. `openDocument` is what a source with `useOpenDocument` means. */
export async function withSources<Result>(
  sources: PageSource[],
  work: (parts: AssemblePart[]) => Result,
  openDocument?: PDFDocument,
): Promise<Result> {
  const opened: PDFDocument[] = [];
  try {
    const parts: AssemblePart[] = [];
    for (const { bytes, name = '', pages, fitTo, useOpenDocument } of sources) {
      const pdf = useOpenDocument && openDocument ? openDocument : await openSource(new Uint8Array(bytes ?? []), fitTo);
      if (pdf !== openDocument) opened.push(pdf);
      const source = new SourceDocument(pdf);
      parts.push({ source, indices: sourcePages(source.pages.length, pages), title: name.replace(/\.(pdf|png|jpe?g)$/i, '') });
    }
    return work(parts);
  } finally {
    for (const pdf of opened) pdf.destroy();
  }
}

/** With the order and the repeats that were asked for. */
function sourcePages(pageCount: number, pages: PageSource['pages']): number[] {
  if (pages === undefined) return indexesBetween(0, pageCount);
  if (typeof pages === 'string') return parsePageRange(pages, pageCount, { keepOrder: true });
  if (pages.every(index => Number.isInteger(index) && index >= 0 && index < pageCount)) return pages;
  throw new Error('A source page is outside the file.');
}

async function openSource(bytes: Uint8Array<ArrayBuffer>, fitTo: PageSize | undefined): Promise<PDFDocument> {
  const isImage = imageKind(bytes) !== undefined;
  const pdf = isImage ? await openImage(bytes) : openPdfSource(bytes);
  try {
    if (pdf.needsPassword()) throw new Error('This PDF is password protected. Open it first, then copy pages from its tab.');
    readObjects(pdf);
    mendPageTree(pdf);
    if (isImage) for (const page of pageRefs(pdf)) fitImagePage(page, fitTo);
    return pdf;
  } catch (error) {
    pdf.destroy();
    throw error;
  }
}

function openPdfSource(bytes: Uint8Array): PDFDocument {
  try {
    const pdf = openPdf(bytes).asPDF();
    if (pdf) return pdf;
  } catch (error) {
    if (trapped(error) || latinText(bytes.subarray(0, HEADER_BYTES)).includes('%PDF')) throw error;
  }
  throw new Error('This file is not a PDF.');
}

/** Centres the picture on a page of the size `fitTo`. Without one, a page is only made as small as readers need it. */
function fitImagePage(page: PDFObject, fitTo: PageSize | undefined): void {
  if (fitTo) assertPageSize(fitTo);
  const [width, height] = sizeOf(mediaBox(page));
  const scale = fitTo ? Math.min(fitTo[0] / width, fitTo[1] / height) : Math.min(1, LONGEST_SIDE / Math.max(width, height));
  if (!fitTo && scale === 1) return;
  const size = fitTo ?? [width * scale, height * scale];
  const [left, bottom] = [(size[0] - width * scale) / 2, (size[1] - height * scale) / 2];
  // Three decimals of a scale would be off by points on a large photograph.
  const factor = scale.toFixed(8);
  const content = page.get('Contents');
  content.writeStream(`q ${factor} 0 0 ${factor} ${fmt(left)} ${fmt(bottom)} cm ${latin(content)} Q`);
  page.put('MediaBox', [0, 0, ...size.map(roundNumber)]);
}
