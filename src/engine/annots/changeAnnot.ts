// Edits, moves and resizes comments. MuPDF draws less faithfully than their makers, so it draws only what must look different.
import type { PDFAnnotation, PDFObject, PDFPage } from 'mupdf';
import type { AnnotationPatch } from '../../shared/operations/annots';
import { OUTSIDE_OUR_FONTS } from '../../shared/standardLetters';
import { concat, invert, point, transformRect, translate, type Matrix, type Rect } from '../base/geometry';
import { get, isPresent, nameOf } from '../base/pdfObjects';
import { markModified, putText } from './annotations';
import { appearanceOf } from './appearance';
import { applyStyle, hasStyle } from './applyStyle';
import { checkedNumbers, normRect } from './checks';
import type { BoxFonts } from './drawing/BoxFonts';
import { redrawWithText } from './drawing/drawTextBox';
import { recolourDrawing, withLineEnds } from './drawing/recolourDrawing';
import { drawnText } from './drawnText';
import { calloutOf, mapPoints, placeAt, putCallout, shownRect, staysUpright, storedRect, unitOf } from './placement';
import { restyleStamp } from './stamps';
import { dropRichWords } from './styleString';
import { keepTextLook } from './textLook';

/** They show an icon. */
const FIXED_SIZE = ['Text', 'FileAttachment', 'Sound'];
/** Only a frame that MuPDF draws can have another border or fill. */
const FRAME_FIELDS = ['color', 'borderWidth', 'borderStyle'] as const;
const FOREIGN_LETTERS = 'This text box uses letters that no font of this program has, so its look cannot be changed.';
const MEASUREMENT =
  'This is a measurement of another program. Its size and look cannot be changed here, or its figure would be wrong.';

export function patchAnnot(page: PDFPage, annot: PDFAnnotation, asked: AnnotationPatch, fonts: BoxFonts): void {
  const patch = withLineEnds(annot, asked);
  const isStamp = annot.getType() === 'Stamp';
  const rect = patch.rect && annot.hasRect() ? normRect(patch.rect) : undefined;
  const hasNewText = patch.contents !== undefined && String(patch.contents) !== annot.getContents();
  if (!hasNewText && (hasStyle(patch) || rect) && hasForeignLetters(annot)) throw new Error(FOREIGN_LETTERS);
  if (rect || (hasStyle(patch) && !drawsItsText(annot))) refuseMeasurement(annot);
  if (recolourDrawing(annot, patch)) return markModified(annot.getObject());
  const unit = unitOf(page.getTransform());
  const isRedrawn = hasStyle(patch) || (rect && !onlyScales(annot)) || (hasNewText && drawsItsText(annot));
  if (isRedrawn) keepTextLook(annot, unit);
  applyStyle(annot, patch, unit);
  if (rect) resize(page, annot, rect);
  writeEntries(annot, patch);

  if (isStamp && hasStyle(patch)) restyleStamp(page, annot, patch);
  else if (isRedrawn) redrawWithText(page, annot, fonts, !FRAME_FIELDS.some(field => patch[field] !== undefined));
  if (isRedrawn && (hasNewText || hasStyle(patch))) deepen(page, annot, fonts);
}

export function transformAnnot(page: PDFPage, annot: PDFAnnotation, matrix: Matrix, fonts: BoxFonts): void {
  checkedNumbers(matrix, 6, 'Invalid transform.');
  const dictionary = annot.getObject();
  const toShown = page.getTransform();
  const inUserSpace = (shown: Matrix) => concat(concat(toShown, shown), invert(toShown));
  if (!hasPoints(annot) && !annot.hasRect()) throw new Error('This comment cannot be moved.');
  markModified(dictionary);

  if (isTranslation(matrix)) return mapEntries(dictionary, inUserSpace(matrix));
  if (FIXED_SIZE.includes(annot.getType())) {
    const [x, y] = shownRect(annot, toShown);
    const [newX, newY] = point([x, y], matrix);
    return mapEntries(dictionary, inUserSpace(translate(newX - x, newY - y)));
  }
  refuseMeasurement(annot);
  if (hasForeignLetters(annot)) return mapEntries(dictionary, inUserSpace(matrix));
  keepTextLook(annot, unitOf(toShown));
  if (!hasPoints(annot)) resize(page, annot, transformRect(shownRect(annot, toShown), matrix));
  mapPoints(dictionary, inUserSpace(matrix));
  if (!onlyScales(annot)) redrawWithText(page, annot, fonts);
}

function writeEntries(annot: PDFAnnotation, { contents, author, subject, isOpen }: AnnotationPatch): void {
  const dictionary = annot.getObject();
  if (contents !== undefined && String(contents) !== annot.getContents()) {
    putText(dictionary, 'Contents', String(contents));
    dropRichWords(dictionary);
  }
  if (author !== undefined && annot.hasAuthor()) putText(dictionary, 'T', author);
  if (subject !== undefined && annot.hasSubject()) putText(dictionary, 'Subj', subject);
  if (isOpen !== undefined && annot.hasOpen()) (popupOf(dictionary) ?? dictionary).put('Open', isOpen);
  markModified(dictionary);
}

/** The window sizes a box in one font, and its text may have come out wider in another: no line of it may be cut off. */
function deepen(page: PDFPage, annot: PDFAnnotation, fonts: BoxFonts): void {
  if (annot.getType() !== 'FreeText') return;
  const toShown = page.getTransform();
  const [x0, y0, x1, y1] = shownRect(annot, toShown);
  const lacking = (drawnText(annot)?.bottom ?? y0) - (y1 - annot.getBorderWidth() * unitOf(toShown));
  if (lacking <= 0) return;
  resize(page, annot, [x0, y0, x1, y1 + lacking]);
  redrawWithText(page, annot, fonts);
}

/** A callout line stays where it is. */
function resize(page: PDFPage, annot: PDFAnnotation, rect: Rect): void {
  const dictionary = annot.getObject();
  const toShown = page.getTransform();
  if (onlyScales(annot)) return placeAt(dictionary, rect, toShown);
  const callout = calloutOf(dictionary, toShown);
  annot.setRect(rect);
  if (staysUpright(dictionary)) placeAt(dictionary, rect, toShown);
  if (callout.length) putCallout(dictionary, callout, toShown);
  else dictionary.delete('CL'); // MuPDF begins one in the page's corner
}

/** The stored appearance stays, and readers fit it into the new `Rect`. The matrix is in user space. */
function mapEntries(dictionary: PDFObject, matrix: Matrix): void {
  mapPoints(dictionary, matrix);
  for (const moved of [dictionary, popupOf(dictionary)]) moved?.put('Rect', transformRect(storedRect(moved), matrix));
}

function popupOf(dictionary: PDFObject): PDFObject | undefined {
  const popup = get(dictionary, 'Popup');
  return popup.isDictionary() ? popup : undefined;
}

function isTranslation([a, b, c, d]: Matrix): boolean {
  return [a - 1, b, c, d - 1].every(value => Math.abs(value) < 1e-9);
}

/** A redaction mark may have a rectangle in place of its quadrilaterals. */
function hasPoints(annot: PDFAnnotation): boolean {
  const hasQuads = annot.hasQuadPoints() && (!annot.hasRect() || annot.getQuadPoints().length > 0);
  return hasQuads || annot.hasInkList() || annot.hasVertices() || annot.hasLine();
}

/** Its appearance serves for a rectangle of any size. */
function onlyScales(annot: PDFAnnotation): boolean {
  return !hasPoints(annot) && !['FreeText', 'Square', 'Circle', 'Redact', 'Caret'].includes(annot.getType());
}

function drawsItsText(annot: PDFAnnotation): boolean {
  return annot.getType() === 'FreeText' || (annot.hasLine() && Boolean(annot.getLineCaption()));
}

/** Lines, paths and areas that show how long or how large they are. MuPDF draws only the figures of lines. */
function refuseMeasurement(annot: PDFAnnotation): void {
  const dictionary = annot.getObject();
  if (isPresent(get(dictionary, 'Measure')) || nameOf(get(dictionary, 'IT')).endsWith('Dimension')) throw new Error(MEASUREMENT);
}

/** A text box that another program drew with a font of its own. Drawn anew, it would lose letters. */
function hasForeignLetters(annot: PDFAnnotation): boolean {
  const isDrawnBox = annot.getType() === 'FreeText' && appearanceOf(annot.getObject()) !== undefined;
  return isDrawnBox && OUTSIDE_OUR_FONTS.test(annot.getContents());
}
