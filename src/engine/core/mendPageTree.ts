// Leaves out the pages of a file that cannot be read, before anyone sees the document.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';

/** Answers the indexes that the pages had which are now left out. */
export function mendPageTree(pdf: PDFDocument): number[] {
  const indexes = [...Array(pdf.countPages()).keys()];
  const unreadable = indexes.filter(index => !attempt(() => destroyAfter(pdf.findPage(index), page => page.isDictionary())));
  if (unreadable.length === indexes.length) throw new Error('it has no readable pages');
  for (const index of unreadable.toReversed()) pdf.deletePage(index);
  return unreadable;
}
