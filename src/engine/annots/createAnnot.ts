// Makes new comments and replies.
import type { PDFAnnotation, PDFAnnotationIntent, PDFObject, PDFPage } from 'mupdf';
import { NOTE_SIZE, type AnnotationSpec } from '../../shared/operations/annots';
import type { Point, Rect } from '../base/geometry';
import { pdfDate } from '../base/pdfDate';
import { randomHex } from '../base/random';
import { FILL_SIGN_KEY, FLAG, markModified, OWN_NAME_PREFIX, putText } from './annotations';
import { applyStyle } from './applyStyle';
import { checkedNumbers, checkedPoint, normRect } from './checks';
import type { BoxFonts } from './drawing/BoxFonts';
import { redrawWithText } from './drawing/drawTextBox';
import { placeAt, putCallout, unitOf } from './placement';
import { drawNamedStamp, drawPictureStamp } from './stamps';
import { DEFAULT_TEXT } from './textLook';

/**
 * The order matters: `shape` gives a text box the default look that applyStyle then reads and
 * changes, and drawing comes last, when geometry, style and text are all in place.
 */
export function createAnnot(page: PDFPage, spec: AnnotationSpec, fonts: BoxFonts): PDFAnnotation {
  const annot = page.createAnnotation(spec.type);
  try {
    shape(page, annot, spec);
    // `shape` has already chosen the icon, with a default for an empty name. Passed on here, an
    // empty name would replace that default.
    applyStyle(annot, { ...spec, icon: undefined }, unitOf(page.getTransform()));
    if (spec.contents !== undefined) annot.setContents(spec.contents);
    if (spec.author && annot.hasAuthor()) annot.setAuthor(spec.author);
    if (spec.subject && annot.hasSubject()) annot.setSubject(spec.subject);
    stampMeta(annot.getObject(), spec);
    draw(page, annot, spec, fonts);
    return annot;
  } catch (error) {
    // Inside a transaction nothing else would take it back.
    page.deleteAnnotation(annot);
    // Thrown again, so that the caller still learns why nothing was made.
    throw error;
  }
}

export function addReply(
  page: PDFPage,
  parent: PDFAnnotation,
  { contents, author }: { contents: string; author?: string },
  fonts: BoxFonts,
): PDFAnnotation {
  // Only the upper left corner of the parent's bounds matters, as a note has a fixed size.
  const reply = createAnnot(page, { type: 'Text', rect: parent.getBounds(), contents, author }, fonts);
  const dictionary = reply.getObject();
  // This link makes repliedId answer the parent's id, so isVisibleAnnot leaves the reply out.
  dictionary.put('IRT', parent.getObject());
  dictionary.put('RT', 'R');
  // Replaces all flags at once, after the drawing is done. With noView among them, isInvisible is
  // true for the reply.
  dictionary.put('F', FLAG.noView | FLAG.noZoom | FLAG.noRotate);
  return reply;
}

function shape(page: PDFPage, annot: PDFAnnotation, spec: AnnotationSpec): void {
  switch (spec.type) {
    case 'Highlight':
    case 'Underline':
    case 'StrikeOut':
    case 'Squiggly':
      if (!spec.quads?.length) throw new Error('Select some text first.');
      // Each area is four corners of two numbers. One bad area throws, and createAnnot then
      // deletes the whole annotation.
      return annot.setQuadPoints(spec.quads.map(quad => checkedNumbers(quad, 8, 'Invalid text area.')));
    case 'Text': {
      // The far corner of the rectangle is ignored; a note measures NOTE_SIZE each way from here.
      const [x, y] = requiredRect(spec, 'A note needs a position.');
      placeAt(annot.getObject(), [x, y, x + NOTE_SIZE, y + NOTE_SIZE], page.getTransform());
      return annot.setIcon(spec.icon || 'Comment');
    }
    case 'FreeText':
      return shapeTextBox(page, annot, spec);
    case 'Square':
    case 'Circle':
      return annot.setRect(requiredRect(spec, 'A shape needs a rectangle.'));
    case 'Line':
      if (!spec.line) throw new Error('A line needs two points.');
      annot.setLine(checkedPoint(spec.line[0]), checkedPoint(spec.line[1]));
      return setIntent(annot, spec);
    case 'PolyLine':
    case 'Polygon':
      if (!spec.vertices || spec.vertices.length < 2) throw new Error('Add at least two points.');
      annot.setVertices(spec.vertices.map(checkedPoint));
      return setIntent(annot, spec);
    case 'Ink':
      return annot.setInkList(checkedStrokes(spec.ink));
    case 'Stamp':
      annot.setRect(requiredRect(spec, 'A stamp needs a rectangle.'));
      return annot.setIcon(spec.icon || 'Draft');
    default:
      throw new Error('This comment type is not supported.');
  }
}

function shapeTextBox(page: PDFPage, annot: PDFAnnotation, spec: AnnotationSpec): void {
  const rect = requiredRect(spec, 'A text box needs a rectangle.');
  // Divided by the unit so that the text shows at the default size on any page. It is set before
  // applyStyle runs, which keeps the font and whatever the style does not name.
  annot.setDefaultAppearance(DEFAULT_TEXT.font, DEFAULT_TEXT.size / unitOf(page.getTransform()), DEFAULT_TEXT.color);
  annot.setRect(rect);
  setIntent(annot, spec);
  // Without a callout the entry must go, or the box could show a line that nobody asked for.
  if (!spec.callout?.length) return annot.getObject().delete('CL');
  // At most three points are used, and further ones are dropped. The arrow set next is a default:
  // applyStyle runs later and puts the end from `lineEndings` in its place, if there is one.
  putCallout(annot.getObject(), spec.callout.slice(0, 3).map(checkedPoint), page.getTransform());
  annot.setCalloutStyle('OpenArrow');
}

function requiredRect({ rect }: AnnotationSpec, refusal: string): Rect {
  if (!rect) throw new Error(refusal);
  return normRect(rect);
}

function setIntent(annot: PDFAnnotation, { intent }: AnnotationSpec): void {
  if (intent) annot.setIntent(intent as PDFAnnotationIntent);
}

function checkedStrokes(ink: Point[][] = []): Point[][] {
  // An empty list is refused as well, since `every` is true of it. One stroke with two points is
  // enough: of strokes with 0, 1 and 5 points, the last two are kept.
  if (ink.every(stroke => stroke.length < 2)) throw new Error('Draw a stroke first.');
  return ink.filter(stroke => stroke.length > 0).map(stroke => stroke.map(checkedPoint));
}

function stampMeta(dictionary: PDFObject, { fillSign }: AnnotationSpec): void {
  putText(dictionary, 'CreationDate', pdfDate(new Date()));
  markModified(dictionary);
  // The prefix marks the annotation as ours, and the random part tells it from our others.
  putText(dictionary, 'NM', OWN_NAME_PREFIX + randomHex(24));
  // Stored as a name and not as a string, because fillSignKind reads it back as a name.
  if (fillSign) dictionary.put(FILL_SIGN_KEY, dictionary._doc.newName(fillSign));
}

function draw(page: PDFPage, annot: PDFAnnotation, { type, rect, image }: AnnotationSpec, fonts: BoxFonts): void {
  // Stamps have their own drawing, and a picture takes precedence over the named icon. `rect` is
  // present for them because `shape` has already refused a stamp without one.
  if (type !== 'Stamp') redrawWithText(page, annot, fonts);
  else if (image) drawPictureStamp(page, annot, new Uint8Array(image), normRect(rect!));
  else drawNamedStamp(page, annot, normRect(rect!));
}
