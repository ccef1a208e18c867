// Gathers what is known about a document.
import type { PDFDocument } from 'mupdf';
import type { PageInfo } from '../../shared/documents';
import type { DocumentProperties } from '../../shared/operations/metadata';
import { parsePdfDate } from '../base/pdfDate';
import { catalogOf, isPresent } from '../base/pdfObjects';
import { infoText, readDescription } from '../document/information';
import { collectFonts } from './collectFonts';

/** In points. */
const SAME_SIZE_WITHIN = 0.5;

export function readProperties(pdf: PDFDocument, pages: PageInfo[], pageIndex: number): DocumentProperties {
  const version = pdf.getVersion();
  const { fonts, truncated } = collectFonts(pdf);
  return {
    ...readDescription(pdf),
    creator: infoText(pdf, 'Creator'),
    producer: infoText(pdf, 'Producer'),
    created: parsePdfDate(infoText(pdf, 'CreationDate')),
    modified: parsePdfDate(infoText(pdf, 'ModDate')),
    version: `${Math.floor(version / 10)}.${version % 10}`,
    pageCount: pages.length,
    pageSize: pageSize(pages, pageIndex),
    fonts,
    fontsTruncated: truncated,
    hasXmp: isPresent(catalogOf(pdf).get('Metadata')),
  };
}

function pageSize(pages: PageInfo[], index: number): DocumentProperties['pageSize'] {
  const { width, height } = pages[Math.min(index, pages.length - 1)] ?? pages[0]!;
  const mixed = pages.some(page => Math.max(Math.abs(page.width - width), Math.abs(page.height - height)) > SAME_SIZE_WITHIN);
  return { width, height, mixed };
}
