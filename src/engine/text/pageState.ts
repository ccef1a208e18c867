// The picture of a page from which every text operation starts. It is kept until the document changes, since the window
// asks again after every pause in typing.
import type { PDFDocument } from 'mupdf';
import type { OnPage } from '../../shared/operations/core';
import { familyOf } from '../../shared/text/fontNames';
import { interpretPage } from '../content/interpretPage';
import type { PageModel, TextRun } from '../content/model';
import { shownPart } from '../content/shownPart';
import { getPageDetails } from '../content/pageDetails';
import type { DocumentRecord, EngineContext } from '../document/context';
import { hiddenLayers } from '../document/layerVisibility';
import { fontRefusals } from '../edit/validateTextTargets';
import { cachedFont, invalidateFontCache } from '../fonts/resolveFont';
import { detectParagraphs } from '../paragraphs/detectParagraphs';
import { layoutBasis, shareBasis } from '../paragraphs/layoutBasis';
import { paragraphRuns, type PageParagraph } from '../paragraphs/runs';
import { stoodPlaces, storedBoxes, withStoredFrame } from '../paragraphs/storedBoxes';
import { trueTextColours } from '../paragraphs/trueTextColours';
import { trueType3Sizes } from '../paragraphs/trueType3Sizes';
import { withNextLines } from './layout/singleLines';
import { plainReason } from './plainWords';

export interface PageState {
  pdf: PDFDocument;
  revision: number;
  index: number;
  model: PageModel;
  paragraphs: PageParagraph[];
}

/** One for each document: that of the page read last. */
const pageMemos = new WeakMap<PDFDocument, PageState>();

export function pageState(context: EngineContext, { docId, pageId }: OnPage): PageState {
  const record = context.get(docId);
  const { pdf } = record;
  const index = context.pageIndex(docId, pageId);
  context.assertRunnable(docId, index);
  const memo = pageMemos.get(pdf);
  if (memo?.revision === record.revision && memo.index === index && !record.transaction && hasFontsAtHand(memo)) return memo;
  invalidateFontCache(pdf);
  return keepPageState(record, interpretPage(pdf, index));
}

/** Also for the model that an edit has read when it was done. */
export function keepPageState({ pdf, revision, transaction }: DocumentRecord, model: PageModel): PageState {
  const index = model.pageIndex;
  trueTextColours(pdf, index, model);
  trueType3Sizes(model);
  const state = { pdf, revision, index, model, paragraphs: paragraphsOf(pdf, model) };
  // Inside a transaction the page changes without a new revision.
  if (transaction) pageMemos.delete(pdf);
  else pageMemos.set(pdf, state);
  return state;
}

export function pick({ paragraphs }: PageState, id: string): PageParagraph {
  const paragraph = paragraphs.find(candidate => candidate.id === id);
  if (!paragraph) throw new Error('This paragraph changed. Select it again before editing.');
  return paragraph;
}

export function assertEditable({ readOnly, reason }: PageParagraph): void {
  if (readOnly) throw new Error(reason ?? 'This text is read-only.');
}

function hasFontsAtHand({ pdf, model }: PageState): boolean {
  return [...model.fonts.values()].every(font => cachedFont(pdf, font));
}

function paragraphsOf(pdf: PDFDocument, model: PageModel): PageParagraph[] {
  const { turn } = layoutBasis(model);
  const boxes = storedBoxes(pdf, model.pageIndex);
  const shown = shownPart(model, hiddenLayers(pdf));
  shareBasis(model, shown);
  const { objects } = getPageDetails(model);
  const isRefusedForFont = fontRefusals();
  // Letters are copied and removed without being read.
  const isStuck = (run: TextRun) => !run.editability.delete && !isRefusedForFont(objects.get(run.id)!);
  return withNextLines(detectParagraphs(shown, stoodPlaces(boxes, turn))).map(detected => {
    const box = boxes.get(detected.boxTag ?? '');
    const paragraph = box ? withStoredFrame(detected, box, turn) : detected;
    const { dominantStyle, readOnly } = paragraph;
    const stuck = !readOnly && paragraphRuns(paragraph).find(isStuck);
    return {
      ...paragraph,
      dominantStyle: { ...dominantStyle, family: familyOf(model.fonts.get(dominantStyle.fontKey!)?.baseName ?? '') },
      ...(stuck && { readOnly: true, reason: plainReason(stuck.editability.reason) }),
    };
  });
}
