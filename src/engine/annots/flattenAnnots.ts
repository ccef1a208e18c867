// Turns comments into page content.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { numberAnnotations } from '../../mupdf/saving/numberAnnotations';
import { NEVER_FLATTENED } from '../../shared/operations/annots';
import { area, intersect, type Rect } from '../base/geometry';
import { annotationsOf, get, isPresent, nameOf, pageRefs, subtypeOf, textOf } from '../base/pdfObjects';
import type { Groups } from '../content/hiddenGroups';
import { hiddenLayers } from '../document/layerVisibility';
import { findAnnot, isHidden, isVisibleAnnot, withPage } from './annotations';
import { bakeIntoPage } from './bake';
import type { BoxFonts } from './drawing/BoxFonts';
import { redrawWithText } from './drawing/drawTextBox';
import { storedRect } from './placement';
import { removeFromPage, withDependants } from './removeAnnots';

const FILMS = ['Movie', 'Screen', 'RichMedia', '3D'];

type Choice = (annotation: PDFObject) => boolean;

/** How many were drawn into the pages; and of each that stays, the index of its page. */
export interface Flattened {
  baked: number;
  kept: number[];
}

/**
 * `choose` is asked about the visible comments only, and not about the `spared` kinds.
 * With these as they are, the page's content is beneath them: a comment that one of them would hide stays, such as a signature on a
 * coloured field.
 */
export function bakeAnnotations(pdf: PDFDocument, fonts: BoxFonts, choose: Choice, spared = NEVER_FLATTENED): Flattened {
  const layers = hiddenLayers(pdf);
  const kept: number[] = [];
  let baked = 0;
  for (let index = 0, count = pdf.countPages(); index < count; index++) {
    const hiding = spared === NEVER_FLATTENED ? hidingBoxes(pdf.findPage(index), layers) : [];
    const isFree = (comment: PDFObject) => !hiding.some(box => area(intersect(box, storedRect(comment))) > 0);
    const chooseFree = (comment: PDFObject) => choose(comment) && (isFree(comment) || !kept.push(index));
    baked += flattenPage(pdf, index, { choose: chooseFree, spared, layers, fonts });
  }
  if (!baked && kept.length > 0)
    throw new Error('This lies on a form field or a film, which would hide it. Flatten the form first.');
  return { baked, kept };
}

/** Of fields with a background, and of films and the like. */
function hidingBoxes(page: PDFObject, layers: Groups): Rect[] {
  const hides = (entry: PDFObject) =>
    subtypeOf(entry) === 'Widget' ? entry.get('MK', 'BG').length > 0 : FILMS.includes(subtypeOf(entry));
  return annotationsOf(page)
    .filter(entry => hides(entry) && hasAppearance(entry) && !isHidden(entry, layers))
    .map(storedRect);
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
  const comments = pageRefs(pdf).flatMap(annotationsOf);
  const boxes = comments.filter(comment => subtypeOf(comment) === 'FreeText' && !hasAppearance(comment));
  return boxes.map(box => textOf(get(box, 'Contents')));
}

const idOf = (comment: PDFObject) => comment.asIndirect();
const hasAppearance = (comment: PDFObject) => isPresent(comment.get('AP', 'N'));
