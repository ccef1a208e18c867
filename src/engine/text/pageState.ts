// The picture of a page from which every text operation starts.
import type { PDFDocument } from 'mupdf';
import type { OnPage } from '../../shared/operations/core';
import { familyOf } from '../../shared/text/fontNames';
import type { PageModel, TextRun } from '../content/model';
import { shownPart } from '../content/shownPart';
import { getPageDetails } from '../content/pageDetails';
import type { EngineContext } from '../document/context';
import { hiddenLayers } from '../document/layerVisibility';
import { PAGE_MODEL } from '../document/pageModel';
import type { Reading } from '../document/readings';
import { fontRefusals } from '../edit/validateTextTargets';
import { detectParagraphs } from '../paragraphs/detectParagraphs';
import { layoutBasis, shareBasis } from '../paragraphs/layoutBasis';
import { paragraphRuns, type PageParagraph } from '../paragraphs/runs';
import { stoodPlaces, storedBoxes, withStoredFrame, writtenDirections } from '../paragraphs/storedBoxes';
import { overwrittenText } from './overwrittenText';
import { withNextLines } from './layout/singleLines';
import { plainReason } from './plainWords';
import { underScanTest } from './underScan';

export interface PageState {
  pdf: PDFDocument;
  revision: number;
  index: number;
  model: PageModel;
  paragraphs: PageParagraph[];
}

const BYTES_OF_LINE = 2000;

/** The model holds the letters. */
export const PARAGRAPHS: Reading<PageParagraph[]> = {
  name: 'paragraphs',
  of: 'content',
  kept: 'work',
  sizeOf: paragraphs => paragraphs.reduce((sum, { lines }) => sum + lines.length, 0) * BYTES_OF_LINE,
  make: ({ pdf, read }) => paragraphsOf(pdf, read(PAGE_MODEL)),
};

export function pageState(context: EngineContext, { docId, pageId }: OnPage): PageState {
  const { pdf, revision } = context.get(docId);
  const index = context.pageIndex(docId, pageId);
  const model = context.reading(docId, index, PAGE_MODEL);
  return { pdf, revision, index, model, paragraphs: context.reading(docId, index, PARAGRAPHS) };
}

export function pick({ paragraphs }: PageState, id: string): PageParagraph {
  const paragraph = paragraphs.find(candidate => candidate.id === id);
  if (!paragraph) throw new Error('This paragraph changed. Select it again before editing.');
  return paragraph;
}

export function assertEditable({ readOnly, reason }: PageParagraph): void {
  if (readOnly) throw new Error(reason ?? 'This text is read-only.');
}

function paragraphsOf(pdf: PDFDocument, model: PageModel): PageParagraph[] {
  const { turn } = layoutBasis(model);
  const boxes = storedBoxes(pdf, model.pageIndex);
  const shown = shownPart(model, hiddenLayers(pdf), overwrittenText(pdf, model));
  shareBasis(model, shown);
  const { objects } = getPageDetails(model);
  const isRefusedForFont = fontRefusals();
  // Letters are copied and removed without being read.
  const isStuck = (run: TextRun) => !run.editability.delete && !isRefusedForFont(objects.get(run.id)!);
  const isUnderScan = underScanTest(pdf, shown);
  return withNextLines(detectParagraphs(shown, stoodPlaces(boxes, turn), writtenDirections(boxes))).map(detected => {
    const box = boxes.get(detected.boxTag ?? '');
    const paragraph = box ? withStoredFrame(detected, box, turn) : detected;
    const { dominantStyle, readOnly } = paragraph;
    const stuck = !readOnly && paragraphRuns(paragraph).find(isStuck);
    return {
      ...paragraph,
      invisible: paragraph.invisible || isUnderScan(paragraph),
      dominantStyle: { ...dominantStyle, family: familyOf(model.fonts.get(dominantStyle.fontKey!)?.baseName ?? '') },
      ...(stuck && { readOnly: true, reason: plainReason(stuck.editability.reason) }),
    };
  });
}
