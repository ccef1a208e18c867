// What the catalog repeats of the pages' words and of their signatures, and would keep in the file when those go.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { deleteEntries } from './dictionaries';
import { latinBytes } from './latinText';
import { catalogOf, get, latin } from './pdfObjects';

/** It holds every word of every page. */
export function forgetSearchIndex(pdf: PDFDocument): void {
  deleteEntries(get(catalogOf(pdf), 'PieceInfo'), key => key === 'SearchIndex');
}

/** A small picture of the first page, as drawing programs put it into the metadata. Larger words can be read in it. */
const PREVIEW = /(x[am]pGImg:image)(?:>[^<]+(?=<)|\s*=\s*(["'])[^"']+\2)/g;

export function forgetPreviews(pdf: PDFDocument): void {
  const pages = Array.from({ length: pdf.countPages() }, (_, index) => pdf.findPage(index));
  for (const metadata of [catalogOf(pdf), ...pages].map(holder => get(holder, 'Metadata'))) {
    const text = latin(metadata);
    const rest = text.replace(PREVIEW, (_, name: string, quote?: string) => name + (quote ? `=${quote}${quote}` : '>'));
    if (rest !== text) destroyAfter(new mupdf.Buffer(latinBytes(rest)), buffer => metadata.writeStream(buffer));
  }
}

/** Certifying signatures and certificates name their signers. Any change has broken what they vouch for. */
export function forgetSigners(pdf: PDFDocument): void {
  deleteEntries(catalogOf(pdf), key => key === 'Perms' || key === 'DSS');
}
