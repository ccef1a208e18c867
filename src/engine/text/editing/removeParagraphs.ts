// Takes whole paragraphs off a page.
import type { PDFDocument } from 'mupdf';
import type { PageModel } from '../../content/model';
import { removeLinks } from '../../edit/carriedLinks';
import { deleteObjects, eraseObjects } from '../../edit/deleteObjects';
import { paragraphRuns, textRuns, type PageParagraph } from '../../paragraphs/runs';
import { storeBox } from '../../paragraphs/storedBoxes';
import { ONE_PIECE } from '../plainWords';
import { rulesOf } from './rulesOf';

export const runIds = (paragraphs: readonly PageParagraph[]) => paragraphs.flatMap(paragraphRuns).map(run => run.id);

/** Fails when a span that says how its text reads also holds other text: that would go on reading as the old words. */
export function assertFullScope(model: PageModel, paragraphs: readonly PageParagraph[]): void {
  const own = new Set(paragraphs.flatMap(paragraphRuns));
  const spans = new Set([...own].flatMap(run => run.actualTextSpan ?? []));
  const others = textRuns(model).filter(run => !own.has(run) && run.glyphs.length > 0);
  if (others.some(run => spans.has(run.actualTextSpan ?? ''))) throw new Error(ONE_PIECE);
}

const ANY_TEXT = { allowShapedText: true, allowUnreadText: true };

/** Answers the page as it is afterwards. */
export function removeRuns(pdf: PDFDocument, model: PageModel, ids: readonly string[]): PageModel {
  return deleteObjects(pdf, model.pageIndex, ids, { model, ...ANY_TEXT }).model;
}

/** Doesn't read the page again. */
export function eraseRuns(pdf: PDFDocument, model: PageModel, ids: readonly string[]): void {
  eraseObjects(pdf, model.pageIndex, ids, { model, ...ANY_TEXT });
}

/** `drawn` are the ids of objects that are removed by themselves. */
export function removeParagraphs(
  pdf: PDFDocument,
  model: PageModel,
  paragraphs: readonly PageParagraph[],
  drawn: ReadonlySet<string>,
): void {
  const ids = runIds(paragraphs);
  const rules = rulesOf(pdf, model, paragraphs, drawn);
  removeLinks(pdf, model, ids);
  eraseRuns(pdf, model, [...ids, ...rules]);
  // What the page keeps of an own box holds its words.
  for (const { boxTag } of paragraphs) if (boxTag) storeBox(pdf, model.pageIndex, boxTag, undefined);
}
