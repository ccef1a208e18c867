// Listens to what a page paints, and sorts it into rules, fills, shapes and pictures.
import type { ColorSpace, Device, Image } from 'mupdf';
import { NO_STROKE, withListener, type DeviceCallbacks } from '../../mupdf/drawing/listen';
import type { Box, Colour, WordPicture } from '../../shared/word/pageLayout';
import { expansion, height, isEmpty, overlap } from '../base/boxes';
import { intersect, transformRect, type Matrix } from '../base/geometry';
import { Clips } from './Clips';
import { toRGB } from './devices';
import { dottedRules } from './dottedRules';
import type { Drawing, Rule } from './drawing';
import { around, emptyDrawing, sortPath, walkPath, type Paint, type Subpath } from './sortPath';

export interface DrawnImage {
  image: Image;
  ctm: Matrix;
  alpha: number;
  /** The colour in which an image mask is painted. */
  stencil?: { space: ColorSpace; colour: number[] };
}

export const UNIT_SQUARE: Box = [0, 0, 1, 1];
const FAINTEST = 0.02;
/** In points: two lines of text. The grounds of a table's rows are lower, and meet its lines at their edges. */
const LOWEST_COVER = 24;
/** In points: what is left of a line doesn't touch the box, whose sides it would join to a table. */
const BESIDE_COVER = 3;

/** `paint` draws the page or a part of it. Without `pictureOf`, pictures are left out. */
export function readDrawing(
  visible: Box,
  paint: (device: Device) => void,
  pictureOf?: (drawn: DrawnImage, clip: Box) => WordPicture | undefined,
): Drawing {
  const drawing = emptyDrawing();
  const clips = new Clips(visible);
  /** The clips that are soft masks, by their places among the others. */
  const masks: number[] = [];
  /** The same of those that are letters. */
  const lettering: number[] = [];
  /** Of the groups around what is being drawn. */
  const opacities = [1];
  /** Whether one of them mixes its colours with those below, as a highlight does. */
  const mixes = [false];
  /** Of the tiles and soft masks that are being drawn: what they hold does not stand on the page as such. */
  let depth = 0;

  function notePaint(): void {
    if (depth === 0 && drawing.pictures.length) drawing.paintsOverPictures = true;
  }

  function onPath(subpaths: Subpath[], ownAlpha: number, { color, stroke }: Paint): void {
    const alpha = ownAlpha * opacities.at(-1)!;
    if (depth > 0 || alpha <= FAINTEST) return;
    notePaint();
    const before = drawing.fills.length;
    const panelsBefore = drawing.panels.length;
    const shapesBefore = drawing.shapes.length;
    const onPaper = color.map(channel => 1 - alpha * (1 - channel)) as Colour;
    const paint = { color: onPaper, stroke };
    sortPath(clips.seenOf(subpaths, paint), paint, clips.box, drawing);
    const added = drawing.fills.slice(before);
    for (const fill of added) fill.over = panelsBefore;
    if (masks.length) for (const fill of added) fill.isMasked = true;
    else if (alpha === 1 && !mixes.at(-1)) {
      const boxes = [...added.map(({ rect }) => rect), ...drawing.panels.slice(panelsBefore)];
      for (const box of boxes) coverRules(drawing, box);
      const over = drawing.pictures.length;
      const shapes = stroke === undefined ? drawing.shapes.slice(shapesBefore).map(({ bbox }) => bbox) : [];
      if (over) drawing.covers.push(...boxes.map(box => ({ box, over, isWhole: true })), ...shapes.map(box => ({ box, over })));
    }
  }

  function onShape(box: Box, isShadedBox = false): void {
    const bbox = intersect(box, clips.box);
    if (depth === 0 && !isEmpty(bbox)) drawing.shapes.push({ bbox, ...(isShadedBox && { isShadedBox }) });
  }

  function onImage(drawn: DrawnImage): void {
    notePaint();
    // What shows through letters is their colour.
    const picture = depth === 0 && !lettering.length && pictureOf?.(drawn, clips.box);
    if (picture) drawing.pictures.push(picture);
  }

  function clipToLetters(box: Box): void {
    lettering.push(clips.count);
    clips.push(box);
  }

  const callbacks: DeviceCallbacks = {
    fillPath: (path, _evenOdd, ctm, space, colour, alpha) => onPath(walkPath(path, ctm), alpha, { color: toRGB(space, colour) }),
    strokePath: (path, stroke, ctm, space, colour, alpha) =>
      onPath(walkPath(path, ctm), alpha, { color: toRGB(space, colour), stroke: stroke.getLineWidth() * expansion(ctm) }),
    fillText: notePaint,
    strokeText: notePaint,
    fillShade: (_shade, _ctm, alpha) => alpha > FAINTEST && onShape(clips.box, clips.isBox),
    fillImage: (image, ctm, alpha) => onImage({ image, ctm, alpha }),
    fillImageMask(image, ctm, space, colour, alpha) {
      // Files that TeX printed by way of PostScript draw their lines as stencils of one point.
      if (image.getWidth() * image.getHeight() === 1) {
        onPath([around(transformRect(UNIT_SQUARE, ctm))], alpha, { color: toRGB(space, colour) });
      } else onImage({ image, ctm, alpha, stencil: { space, colour } });
    },
    clipPath: (path, _evenOdd, ctm) => clips.pushPath(path, ctm),
    clipStrokePath: (path, stroke, ctm) => clips.push(path.getBounds(stroke, ctm)),
    clipText: (text, ctm) => clipToLetters(text.getBounds(NO_STROKE, ctm)),
    clipStrokeText: (text, stroke, ctm) => clipToLetters(text.getBounds(stroke, ctm)),
    clipImageMask: (_image, ctm) => clips.push(transformRect(UNIT_SQUARE, ctm)),
    popClip() {
      clips.pop();
      for (const open of [masks, lettering]) if (open.at(-1) === clips.count) open.pop();
    },
    beginGroup(_area, _space, _isolated, _knockout, mode, alpha) {
      opacities.push(opacities.at(-1)! * alpha);
      mixes.push(mixes.at(-1)! || mode !== 'Normal');
    },
    endGroup() {
      if (opacities.length > 1) opacities.pop();
      if (mixes.length > 1) mixes.pop();
    },
    beginMask: () => depth++,
    endMask() {
      depth = Math.max(0, depth - 1);
      masks.push(clips.count);
      clips.push(clips.box); // a mask ends with a `popClip` of its own
    },
    beginTile(area, _view, _xStep, _yStep, ctm) {
      onShape(transformRect(area, ctm));
      depth++;
      return 0;
    },
    endTile: () => (depth = Math.max(0, depth - 1)),
  };
  withListener(callbacks, paint);
  dottedRules(drawing);
  return drawing;
}

/** A box that is painted over the line under a title hides a part of it. That part would divide the box. */
function coverRules(drawing: Drawing, box: Box): void {
  if (height(box) < LOWEST_COVER) return;
  const isCovered = ({ vertical, x0, x1, y0 }: Rule) =>
    !vertical && y0 > box[1] + LOWEST_COVER / 2 && y0 < box[3] - LOWEST_COVER / 2 && overlap(x0, x1, box[0], box[2]) > 0;
  if (!drawing.rules.some(isCovered)) return;
  drawing.rules = drawing.rules.flatMap(rule =>
    isCovered(rule)
      ? [
          { ...rule, x1: Math.min(rule.x1, box[0] - BESIDE_COVER) },
          { ...rule, x0: Math.max(rule.x0, box[2] + BESIDE_COVER) },
        ].filter(({ x0, x1 }) => x1 > x0)
      : [rule],
  );
}
