// Tells a page's ground from its drawings: art that covers half of the page or runs off it lies behind the text, which stays
// text.
import type { Box, WordPicture } from '../../../shared/word/pageLayout';
import { area, intersect } from '../../base/geometry';
import { boxAround, holds, isEmpty, meet } from '../measures/boxes';
import type { PagePrimitives, LayoutTools } from '../scan/primitives';

/** In points. */
const EDGE = 1;
const COVERING = 0.5;

/** Takes it out of the primitives. Pictures alone need no painting: they are answered as they are. */
export function takeGround(primitives: PagePrimitives, { renderGround }: LayoutTools): WordPicture[] {
  const { width, height, fills, shapes, pictures } = primitives;
  const page: Box = [0, 0, width, height];

  function isLarge(box: Box): boolean {
    const [left, top, right, bottom] = intersect(box, page);
    const touchesEdge = left <= EDGE || top <= EDGE || right >= width - EDGE || bottom >= height - EDGE;
    return touchesEdge || area([left, top, right, bottom]) >= COVERING * area(page);
  }
  const isShown = (box: Box) => !isEmpty(intersect(box, page));
  const art = [...fills.map(({ rect }) => rect), ...shapes.map(({ bbox }) => bbox)].filter(isShown);
  const ground = art.filter(isLarge);
  // Rings in a corner belong together, though only the outer ones reach the edge.
  const corners = ground.filter(box => area(intersect(box, page)) < COVERING * area(page));
  const loose = shapes.map(({ bbox }) => bbox).filter(box => !isLarge(box) && corners.some(corner => holds(corner, box, 0)));
  const isGround = (box: Box) => isShown(box) && (isLarge(box) || loose.some(other => holds(other, box)));

  const behind = pictures.filter(({ bbox }) => isLarge(bbox));
  primitives.pictures = pictures.filter(picture => !behind.includes(picture));
  primitives.fills = fills.filter(({ rect }) => isShown(rect) && !isGround(rect));
  primitives.shapes = shapes.filter(({ bbox }) => isShown(bbox) && !isGround(bbox));
  if (!ground.length) return behind.map(picture => ({ ...picture, behind: true }));
  const whole = intersect(boxAround([...ground.map(bbox => ({ bbox })), ...behind]), page);
  return [{ ...renderGround(whole, isGround), behind: true }];
}

/** A nearly clear picture on a line of text is that text's shadow. */
export function withoutShadows({ pictures, paragraphs }: PagePrimitives): WordPicture[] {
  const lines = paragraphs.flatMap(paragraph => paragraph.lines);
  const isShadow = ({ faint, bbox }: WordPicture) =>
    faint === true &&
    lines.some(line => meet(line.bbox, [bbox[0], (bbox[1] + bbox[3]) / 2 - 1, bbox[2], (bbox[1] + bbox[3]) / 2 + 1]));
  return pictures.filter(picture => !isShadow(picture));
}
