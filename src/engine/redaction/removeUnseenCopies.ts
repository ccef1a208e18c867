// Copies of the pages' words that nobody can see, and so nobody can mark. They go with every redaction and permanent crop.
import type { PDFDocument } from 'mupdf';
import { forgetPreviews, forgetSigners } from '../base/catalogCopies';
import { deleteEntries } from '../base/dictionaries';
import { forgetXfa } from '../base/forgetXfa';
import { catalogOf } from '../base/pdfObjects';
import { emptyStrayPage, strayPages } from '../base/strayPages';

export function removeUnseenCopies(pdf: PDFDocument): void {
  forgetXfa(pdf);
  forgetSigners(pdf);
  forgetPreviews(pdf);
  // Where editors keep their own version of the document, on any page, and a search index of all its words.
  const pages = Array.from({ length: pdf.countPages() }, (_, index) => pdf.findPage(index));
  for (const holder of [catalogOf(pdf), ...pages]) deleteEntries(holder, key => key === 'PieceInfo');
  strayPages(pdf).forEach(emptyStrayPage);
}
