// Turns comments into page content.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { numberAnnotations } from '../../mupdf/numberAnnotations';
import { NEVER_FLATTENED } from '../../shared/operations/annots';
import { annotationsOf, get, isPresent, nameOf, subtypeOf, textOf } from '../base/pdfObjects';
import type { Groups } from '../content/hiddenGroups';
import { hiddenLayers } from '../document/layerVisibility';
import { findAnnot, isHidden, isVisibleAnnot, withPage } from './annotations';
import { bakeIntoPage } from './bake';
import type { BoxFonts } from './drawing/BoxFonts';
import { redrawWithText } from './drawing/drawTextBox';
import { removeFromPage, withDependants } from './removeAnnots';

type Choice = (annotation: PDFObject) => boolean;

/** Answers how many were drawn into the pages. `choose` is asked about the visible comments only, and not about the `spared` kinds. */
export function bakeAnnotations(pdf: PDFDocument, fonts: BoxFonts, choose: Choice, spared = NEVER_FLATTENED): number {
  const layers = hiddenLayers(pdf);
  let total = 0;
  for (let index = 0, count = pdf.countPages(); index < count; index++)
    total += flattenPage(pdf, index, { choose, spared, layers, fonts });
  return total;
}

interface Flattening {
  choose: Choice;
  spared: string[];
  layers: Groups;
  fonts: BoxFonts;
}

function flattenPage(pdf: PDFDocument, index: number, { choose, spared, layers, fonts }: Flattening): number {
  numberAnnotations(pdf, index);
  const page = pdf.findPage(index);
  const comments = annotationsOf(page).filter(entry => !spared.includes(subtypeOf(entry)));
  const chosenIds = comments.filter(comment => isVisibleAnnot(comment, layers) && choose(comment)).map(idOf);
  if (!chosenIds.length) return 0;

  const grouped = comments.filter(comment => nameOf(get(comment, 'RT')) === 'Group' && !isHidden(comment, layers));
  const shownIds = withDependants(grouped, chosenIds);
  const shown = comments.filter(comment => shownIds.has(idOf(comment)));
  drawMissingAppearances(pdf, index, shown, fonts);
  const baked = shown.filter(hasAppearance);
  bakeIntoPage(pdf, index, baked);
  removeFromPage(page, withDependants(comments, baked.map(idOf)));
  return baked.length;
}

function drawMissingAppearances(pdf: PDFDocument, index: number, comments: PDFObject[], fonts: BoxFonts): void {
  const bare = comments.filter(comment => !hasAppearance(comment));
  if (!bare.length) return;
  withPage(pdf, index, page => {
    for (const comment of bare) attempt(() => redrawWithText(page, findAnnot(page, idOf(comment)), fonts));
  });
}

/** Of the text boxes that flattening may have to draw. */
export function undrawnTexts(pdf: PDFDocument): string[] {
  const comments = Array.from({ length: pdf.countPages() }, (_, index) => annotationsOf(pdf.findPage(index))).flat();
  const boxes = comments.filter(comment => subtypeOf(comment) === 'FreeText' && !hasAppearance(comment));
  return boxes.map(box => textOf(get(box, 'Contents')));
}

const idOf = (comment: PDFObject) => comment.asIndirect();
const hasAppearance = (comment: PDFObject) => isPresent(comment.get('AP', 'N'));
