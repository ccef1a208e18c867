// Takes pictures out from under marks: whole, or only the pixels there.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { area, concat, IDENTITY, invert, point, type Matrix, type Point, type Rect } from '../../base/geometry';
import { covers, mappedCorners, seenPart, touches, type Patch } from '../areas';
import type { ContentRewrite } from '../page/ContentRewrite';
import type { Leftovers } from '../page/Leftovers';
import type { Colour } from '../paintOver';
import { blankPicture, TRANSPARENT, type Blanking } from './blankPicture';
import { inlineAsObject } from './inlineAsObject';

/** Gets the bounds of a picture on the page. With "none" it goes whole. */
export type PaperChoice = (bounds: Rect) => Colour | 'none' | undefined;

export interface PictureJob {
  patches: Patch[];
  method: 'remove' | 'pixels';
  userToPage: Matrix;
  paper?: PaperChoice;
  leftovers: Leftovers;
  /** Whether what the operation draws stays in any case. */
  isSpared(index: number): boolean;
  /** The page, if what it shows of the pictures stays. */
  seen?: Rect;
}

const UNIT_SQUARE: Rect = [0, 0, 1, 1];
/** A picture's first row lies at the top of its square. */
const FLIP: Matrix = [1, 0, 0, -1, 0, 1];

/** Answers the bounds of those whose pixels have taken the paper's colour. */
export function removePictures(pdf: PDFDocument, rewrite: ContentRewrite, job: PictureJob): Rect[] {
  const { isInMask } = rewrite.source;
  // With a mask's picture, all that shows through it would go.
  const removesWhole = job.method === 'remove' && !isInMask;
  const repainted: Rect[] = [];
  for (const [index, { object }] of rewrite.objects) {
    if ((object.kind !== 'image' && object.kind !== 'inline-image') || job.isSpared(index)) continue;
    const { inlineImage } = rewrite.operations[index]!;
    // Its data is the rest of the stream, whatever that holds. The check afterwards reports it.
    if (inlineImage?.boundary === 'truncated') continue;
    const toPage = concat(concat(FLIP, object.ctm), job.userToPage);
    const outline = mappedCorners(UNIT_SQUARE, toPage);
    const near = job.patches.filter(patch => touches(patch, outline));
    if (!near.length) continue;

    const visible = object.clipBBox ? mappedCorners(object.clipBBox, job.userToPage) : outline;
    const toPicture = attempt(() => invert(toPage));
    const shown = job.seen && seenPart(object, job.userToPage, job.seen);
    const spared = shown && area(shown) > 0 ? shown : undefined;
    const paper = isInMask ? TRANSPARENT : job.paper?.(object.pageBBox);
    const goesWhole =
      !spared && (removesWhole || paper === 'none' || near.some(patch => covers(patch, outline) || covers(patch, visible)));
    if (!toPicture || goesWhole) {
      if (!spared) rewrite.remove(index);
      continue;
    }
    const inPicture = (corners: Point[]) => corners.map(corner => point(corner, toPicture));
    const picture: PDFObject =
      object.kind === 'image' ? pdf.newIndirect(object.objNum) : inlineAsObject(pdf, inlineImage!, rewrite.source.resources);
    const blanking: Blanking = {
      shapes: near.map(patch => inPicture(patch.corners)),
      spared: spared && inPicture(mappedCorners(spared, IDENTITY)),
      size: [Math.hypot(toPage[0], toPage[1]), Math.hypot(toPage[2], toPage[3])],
      paper: paper === 'none' ? undefined : paper,
    };
    const loss = JSON.stringify([picture.asIndirect(), blanking]);
    const blanked = job.leftovers.sharedCopy(loss, () => blankPicture(pdf, picture, blanking));
    if (blanked) rewrite.drawInstead(index, blanked.picture);
    if (blanked?.showsPaper && !isInMask) repainted.push(object.pageBBox);
  }
  return repainted;
}
