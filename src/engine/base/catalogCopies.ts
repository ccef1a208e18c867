// What the catalog repeats of the pages' words and of their signatures, and would keep in the file when those go.
import type { PDFDocument } from 'mupdf';
import { deleteEntries } from './dictionaries';
import { catalogOf, get } from './pdfObjects';
import { replaceInStream } from './replaceInStream';

/** It holds every word of every page. */
export function forgetSearchIndex(pdf: PDFDocument): void {
  deleteEntries(get(catalogOf(pdf), 'PieceInfo'), key => key === 'SearchIndex');
}

/** A small picture of the first page, as drawing programs put it into the metadata. Larger words can be read in it. */
const PREVIEW = /(x[am]pGImg:image)(?:>[^<]+(?=<)|\s*=\s*(["'])[^"']+\2)/g;

export function forgetPreviews(pdf: PDFDocument, pages = allPages(pdf)): void {
  const withoutPreview = (text: string) =>
    text.replace(PREVIEW, (_, name: string, quote?: string) => name + (quote ? `=${quote}${quote}` : '>'));
  for (const holder of [catalogOf(pdf), ...pages]) replaceInStream(get(holder, 'Metadata'), withoutPreview);
}

const allPages = (pdf: PDFDocument) => Array.from({ length: pdf.countPages() }, (_, index) => pdf.findPage(index));

/** Certifying signatures and certificates name their signers. Any change has broken what they vouch for. */
export function forgetSigners(pdf: PDFDocument): void {
  deleteEntries(catalogOf(pdf), key => key === 'Perms' || key === 'DSS');
}
