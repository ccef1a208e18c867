// Makes pictures of the comments that are drawn on a page: signatures, stamps, arrows. Each is drawn without the page,
// whose text under it stays text.
import type { PDFAnnotation, PDFPage, PDFWidget, Quad } from 'mupdf';
import type { Box, Colour, WordPicture } from '../../../shared/word/pageLayout';
import { holdsCentre, isEmpty, meet } from '../../base/boxes';
import { bounds, concat, intersect, transformRect, type Matrix, type Point } from '../../base/geometry';
import type { Fill } from '../../drawn/drawing';
import { mergeOverlapping } from '../layout/drawings';
import type { NextId } from './primitives';
import { asPng, paint, RENDER_SCALE } from './renders';

const DRAWN = new Set(['Ink', 'Stamp', 'Square', 'Circle', 'Line', 'PolyLine', 'Polygon']);
const HIDDEN_OR_UNSHOWN = 2 | 32;

export const isShown = (annotation: PDFAnnotation) => !(annotation.getFlags() & HIDDEN_OR_UNSHOWN);
export const isDrawnComment = (annotation: PDFAnnotation) => DRAWN.has(annotation.getType());
/** A digital one that is seen: who signed, and when. */
export const isSeenSignature = (widget: PDFWidget) =>
  widget.getFieldType() === 'signature' && widget.getObject().get('AP', 'N').isStream();

export const shownDrawings = (page: PDFPage): PDFAnnotation[] =>
  [...page.getAnnotations().filter(isDrawnComment), ...page.getWidgets().filter(isSeenSignature)].filter(isShown);

/** With the fields that have a ground of their own: some white ones hide a label that was printed wrong. */
export const shownCovers = (page: PDFPage): PDFAnnotation[] => [
  ...shownDrawings(page),
  ...page.getWidgets().filter(widget => widget.getObject().get('MK', 'BG').length > 0 && isShown(widget)),
];

export const commentBoxes = (comments: PDFAnnotation[], toPlace: Matrix): Box[] =>
  comments.map(comment => transformRect(comment.getBounds(), toPlace));

/** Such a shape may hide what somebody typed anew on it. */
const isFilled = (annotation: PDFAnnotation) => annotation.hasInteriorColor() && annotation.getInteriorColor().length > 0;

/** By its opacity, or by how its appearance blends with the page. */
function isSeeThrough(annotation: PDFAnnotation): boolean {
  let blends = false;
  annotation
    .getObject()
    .get('AP', 'N', 'Resources', 'ExtGState')
    .forEach(state => (blends ||= state.get('BM').isName() && state.get('BM').asName() === 'Multiply'));
  return blends || annotation.getOpacity() < 1;
}

/** The places of those that hide what lies under them. */
export const hidingComments = (page: PDFPage, toPlace: Matrix): Box[] =>
  commentBoxes(
    shownDrawings(page).filter(comment => !isSeeThrough(comment)),
    toPlace,
  );

/** The strokes of a marker over lines of text, as they show on white paper. */
export function markerStrokes(page: PDFPage, pageToLayout: Matrix): Fill[] {
  const marks = page.getAnnotations().filter(comment => comment.getType() === 'Highlight' && isShown(comment));
  return marks.flatMap(mark => {
    const color = coloursOf(mark);
    const alpha = mark.getOpacity();
    const onPaper = color?.map(channel => 1 - alpha * (1 - channel)) as Colour | undefined;
    const boxOf = (quad: Quad): Box =>
      transformRect(bounds([0, 2, 4, 6].map((at): Point => [quad[at]!, quad[at + 1]!])), pageToLayout);
    return onPaper ? mark.getQuadPoints().map(quad => ({ rect: boxOf(quad), color: onPaper })) : [];
  });
}

/** Only those that state red, green and blue, or a grey. */
function coloursOf(mark: PDFAnnotation): Colour | undefined {
  const [red, green = red, blue = red, more] = mark.getColor();
  return red === undefined || more !== undefined ? undefined : [red, green!, blue!];
}

/** No text of the page, and useless in Word. */
export function drawnButtons(page: PDFPage, pageToLayout: Matrix, nextId: NextId, visible: Box): WordPicture[] {
  return page
    .getWidgets()
    .filter(widget => widget.isPushButton() && isShown(widget))
    .flatMap(widget => {
      const box = intersect(transformRect(widget.getBounds(), pageToLayout), visible);
      return isEmpty(box) ? [] : pictureOf([widget], box, pageToLayout, nextId);
    });
}

function pictureOf(annotations: PDFAnnotation[], bbox: Box, pageToLayout: Matrix, nextId: NextId): WordPicture {
  const encoded = paint(
    { box: bbox, scale: RENDER_SCALE, seeThrough: true },
    (device, toPixels) => annotations.forEach(annotation => annotation.run(device, concat(pageToLayout, toPixels))),
    asPng,
  );
  return { type: 'picture', id: nextId(), bbox, drawing: true, ...encoded };
}

export function drawnComments(page: PDFPage, pageToLayout: Matrix, nextId: NextId, visible: Box): WordPicture[] {
  const comments = shownDrawings(page)
    .map(annotation => ({ annotation, box: intersect(transformRect(annotation.getBounds(), pageToLayout), visible) }))
    .filter(({ box }) => !isEmpty(box));
  const typed = page
    .getAnnotations()
    .filter(annotation => annotation.getType() === 'FreeText')
    .map(annotation => transformRect(annotation.getBounds(), pageToLayout));

  // So does what a see-through pen has marked: a picture in front of the text would take its colour away.
  const isGround = ({ annotation, box }: (typeof comments)[number]) =>
    isSeeThrough(annotation) || (isFilled(annotation) && typed.some(text => holdsCentre(box, text)));
  // What lies behind the text may vanish behind a shaded cell, and must not take a signature along.
  return [true, false].flatMap(behind => {
    const layer = comments.filter(comment => isGround(comment) === behind);
    const areas = mergeOverlapping(
      layer.map(({ box }) => box),
      1,
    );
    return areas.map((bbox): WordPicture => {
      const held = layer.filter(({ box }) => meet(box, bbox)).map(({ annotation }) => annotation);
      return { ...pictureOf(held, bbox, pageToLayout, nextId), ...(behind && { behind }) };
    });
  });
}
