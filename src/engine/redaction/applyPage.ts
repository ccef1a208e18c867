// Turns the marks of one page into a removal.
import type { PDFDocument } from 'mupdf';
import type { RedactionOptions, RedactionResidual } from '../../shared/operations/redact';
import { annotationsOf } from '../base/pdfObjects';
import { makeWatermarksContent } from './makeWatermarksContent';
import { isMark, marksOnPage } from './marks';
import type { Leftovers } from './page/Leftovers';
import { redactPage, type PageOptions, type PageOutcome } from './page/redactPage';
import { removeAnnotations } from './removeAnnotations';
import { residualText } from './residualText';

export interface AppliedPage extends Pick<PageOutcome, 'removedAnnotations' | 'removed'> {
  /** Reads the page anew each time. */
  residuals: () => RedactionResidual[];
}

export function applyPage(
  pdf: PDFDocument,
  index: number,
  options: RedactionOptions & Pick<PageOptions, 'besideInk' | 'known'>,
  leftovers: Leftovers,
): AppliedPage {
  const areas = marksOnPage(pdf, index);
  const page = pdf.findPage(index);
  removeAnnotations(pdf, page, annotationsOf(page).filter(isMark), leftovers);
  makeWatermarksContent(pdf, index, leftovers);
  const annotations = options.removeAnnotations ? 'all' : 'links';
  const { inkAt, isPartlyUnread, ...outcome } = redactPage(pdf, index, areas, { ...options, annotations }, leftovers);
  if (isPartlyUnread) throw new Error(`Part of page ${index + 1} cannot be read, so nothing was redacted.`);
  return { ...outcome, residuals: () => residualText(pdf, index, areas, annotations === 'links', inkAt) };
}
