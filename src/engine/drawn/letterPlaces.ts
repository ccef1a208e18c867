// Notes where a page draws its letters, and which of them it paints over afterwards.
import type { Image, Path, PDFAnnotation, PDFPage, Text } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { NO_STROKE, withListener } from '../../mupdf/drawing/listen';
import type { Box } from '../../shared/word/pageLayout';
import { Grid } from '../base/Grid';
import { height, inside, meet, width } from '../base/boxes';
import { area, bounds, concat, IDENTITY, intersect, point, transformRect, type Matrix, type Point } from '../base/geometry';
import { UNIT_SQUARE } from './readDrawing';
import { asRect, walkPath } from './sortPath';
import { withMask } from './withMask';

export interface LetterPlace {
  origin: Point;
  unicode: number;
  /**
   * By a box of its own, as when something was blacked out or typed anew; or by a ground as large as the page or a picture, either
   * of which may belong to a scan.
   */
  cover?: 'box' | 'ground';
}

/** In text sizes: two points of a letter. What covers only one is a line through the text. */
const BODY: Point[] = [
  [0.2, 0.05],
  [0.2, 0.45],
];
/** In points. The border of a table's cell may cross the hyphen at its edge. */
const NARROWEST_COVER = 2;
/** Of the smallest letters. Many tables draw their lines behind the text. */
const LOWEST_COVER = 1;
const LEAST_OPAQUE = 0.99;
/** Of the page. */
const PAGE_SHARE = 0.6;
const NOWHERE: Box = [0, 0, 0, 0];

/** In the space to which `toUser` leads. `page` is the page's own box there, and `comments` are those that may hide what lies below. */
export function letterPlaces(
  source: PDFPage,
  toUser: Matrix,
  page: Box,
  comments: readonly PDFAnnotation[] = [],
): Grid<LetterPlace> {
  const places = new Grid<LetterPlace>(8);
  const bodies = new Grid<{ place: LetterPlace; body: Point[] }>(32);
  /** Where paint covers what is below it. Of a clip that is no rectangle, only the outline is known. */
  const solid = [page];
  const enter = (box: Box) => solid.push(intersect(solid.at(-1)!, box));
  const leave = () => solid.length > 1 && solid.pop();

  function note(text: Text, ctm: Matrix): void {
    text.walk({
      showGlyph(_font, glyphMatrix, _glyph, unicode) {
        const toPlace = concat(glyphMatrix, ctm);
        const place: LetterPlace = { origin: point([0, 0], toPlace), unicode };
        const body = BODY.map(at => point(at, toPlace));
        places.add(bounds([place.origin]), place);
        bodies.add(bounds(body), { place, body });
      },
    });
  }
  function coverWith(box: Box, alpha: number, image?: Image): void {
    const covered = intersect(solid.at(-1)!, box);
    if (alpha < LEAST_OPAQUE || !area(covered) || width(covered) < NARROWEST_COVER) return;
    const cover = image || area(covered) > PAGE_SHARE * area(page) ? 'ground' : 'box';
    const below = bodies
      .near(covered)
      .filter(({ place, body }) => place.cover !== 'box' && body.every(([x, y]) => inside(covered, x, y)));
    if (!below.length || (image && !isOpaque(image))) return;
    for (const { place } of below) place.cover = cover;
  }

  withListener(
    {
      fillText: note,
      clipText(text, ctm) {
        note(text, ctm);
        enter(NOWHERE);
      },
      ignoreText: note,
      strokeText: (text, _stroke, ctm) => note(text, ctm),
      fillPath: (path, _evenOdd, ctm, _space, _colour, alpha) => coverWith(rectOf(path, ctm), alpha),
      fillImage: (image, ctm, alpha) => coverWith(isLevel(ctm) ? transformRect(UNIT_SQUARE, ctm) : NOWHERE, alpha, image),
      clipPath: (path, _evenOdd, ctm) => enter(rectOf(path, ctm)),
      clipStrokePath: () => enter(NOWHERE),
      clipStrokeText: () => enter(NOWHERE),
      clipImageMask: () => enter(NOWHERE),
      popClip: leave,
      beginGroup: (_area, _space, _isolated, _knockout, blendMode, alpha) =>
        enter(blendMode === 'Normal' && alpha >= LEAST_OPAQUE ? page : NOWHERE),
      endGroup: leave,
      // Its end leaves a clip, which a `popClip` ends.
      beginMask: () => enter(NOWHERE),
      beginTile() {
        enter(NOWHERE);
        return 0;
      },
      endTile: leave,
    },
    device => {
      source.runPageContents(device, toUser);
      for (const comment of comments) comment.run(device, toUser);
    },
  );
  return places;
}

/** Whether anything is painted over text that could cover a letter. That is told quickly, since no letter is looked at by itself. */
export function paintsOverText(source: PDFPage, comments: readonly PDFAnnotation[]): boolean {
  const texts = new Grid<Box>(64);
  let isOver = false;
  function note(text: Text, ctm: Matrix): void {
    const box = isOver ? NOWHERE : text.getBounds(NO_STROKE, ctm);
    texts.add(box, box);
  }
  function coverWith(box: Box): void {
    isOver ||= width(box) >= NARROWEST_COVER && height(box) >= LOWEST_COVER && texts.near(box).some(text => meet(text, box));
  }
  withListener(
    {
      fillText: note,
      clipText: note,
      ignoreText: note,
      strokeText: (text, _stroke, ctm) => note(text, ctm),
      fillPath: (path, _evenOdd, ctm) => coverWith(rectOf(path, ctm)),
      fillImage: (_image, ctm) => coverWith(transformRect(UNIT_SQUARE, ctm)),
    },
    device => {
      source.runPageContents(device, IDENTITY);
      for (const comment of comments) comment.run(device, IDENTITY);
    },
  );
  return isOver;
}

function rectOf(path: Path, ctm: Matrix): Box {
  const [subpath, more] = walkPath(path, ctm);
  return (subpath && !more && !subpath.curved && asRect(subpath.points)) || NOWHERE;
}

const isLevel = ([a, b, c, d]: Matrix) => Math.abs(b) + Math.abs(c) < 0.001 * (Math.abs(a) + Math.abs(d));

/** One of whose colours is clear has no mask, but its pixels tell. */
const isOpaque = (image: Image) =>
  withMask(image, mask => !mask && destroyAfter(image.toPixmap(), pixmap => pixmap.getAlpha() === 0));
