// Tells whether the layout of a page shows what the page draws: in a picture, as a border, a line or an underline, as the ground of
// a cell or of words.
import type { Box, Colour, PageLayout, WordBlock, WordParagraph, WordTable } from '../../../shared/word/pageLayout';
import { height, inside, width } from '../../base/boxes';
import { colourGap } from '../../base/colours';
import { expand } from '../../base/geometry';
import { Grid } from '../../base/Grid';
import type { Fill, Rule } from '../../drawn/drawing';
import { ruleBox } from '../../drawn/sortPath';

/** In points: how far from a line the border may lie that stands for it. */
const BESIDE = 3;
/** In points: a line above or below a row of text becomes the border of that row. */
const FROM_ROW = 12;
/** In points. */
const STEP = 4;
const MOST_STEPS = 24;
/** Of its length, or of its area. */
const LEAST_SHOWN = 0.6;
/** Of each channel. */
const ALIKE = 0.1;
// In text sizes, from the baseline.
const [STRIKE, UNDERLINE] = [0.5, 0.4];

interface Mark {
  bbox: Box;
  kind: 'picture' | 'level' | 'upright' | 'ground';
  color?: Colour;
}

export interface ShownInk {
  showsRule(rule: Rule): boolean;
  showsFill(fill: Fill): boolean;
  showsShape(box: Box): boolean;
}

/** Next to the pictures within the text, there are others. */
export function shownInk({ bands, frame }: Pick<PageLayout, 'bands' | 'frame'>, pictures: Box[]): ShownInk {
  const grid = new Grid<Mark>(32);
  const add = (kind: Mark['kind'], bbox: Box, color?: Colour) => grid.add(bbox, { kind, bbox, color });
  const addSides = ([left, top, right, bottom]: Box, isDrawn: (side: 'top' | 'bottom' | 'left' | 'right') => boolean) => {
    if (isDrawn('top')) add('level', [left, top, right, top]);
    if (isDrawn('bottom')) add('level', [left, bottom, right, bottom]);
    if (isDrawn('left')) add('upright', [left, top, left, bottom]);
    if (isDrawn('right')) add('upright', [right, top, right, bottom]);
  };

  function addParagraph({ bbox, rule, lines, ground }: WordParagraph): void {
    if (ground) add('ground', ground.bbox, ground.color);
    if (rule) add('level', bbox);
    for (const line of lines) {
      for (const { x0, x1, size, underline, strike, shading, shows } of line.runs) {
        if (underline || strike) add('level', [x0, line.baseline - STRIKE * size, x1, line.baseline + UNDERLINE * size]);
        if (shading) add('ground', [x0, line.bbox[1], x1, line.bbox[3]], shading);
        if (shows) add('picture', shows.picture.bbox);
      }
    }
  }
  function addTable({ cells, ruled }: WordTable): void {
    for (const { bbox, borders, fill, blocks } of cells) {
      const [left, top, right, bottom] = bbox;
      addSides(bbox, side => fill !== undefined || borders[side] !== undefined);
      if (!ruled && borders.top) add('level', [left, top - FROM_ROW, right, top + FROM_ROW]);
      if (!ruled && borders.bottom) add('level', [left, bottom - FROM_ROW, right, bottom + FROM_ROW]);
      if (fill) add('ground', bbox, fill);
      blocks.forEach(addBlock);
    }
  }
  function addBlock(block: WordBlock): void {
    if (block.type === 'table') addTable(block);
    else if (block.type === 'picture') add('picture', block.bbox);
    else addParagraph(block);
  }
  for (const { blocks } of bands) blocks.forEach(addBlock);
  for (const box of pictures) add('picture', box);
  if (frame) addSides(frame.rect, () => true);

  function isShown(box: Box, shows: (mark: Mark) => boolean): boolean {
    const near = [...new Set(grid.near(expand(box, BESIDE)))].filter(shows);
    if (!near.length) return false;
    const points = pointsIn(box);
    const shown = points.filter(([x, y]) => near.some(({ bbox }) => inside(bbox, x, y, BESIDE)));
    return shown.length >= LEAST_SHOWN * points.length;
  }
  return {
    showsRule: rule => isShown(ruleBox(rule), ({ kind }) => kind === 'picture' || kind === (rule.vertical ? 'upright' : 'level')),
    showsFill: ({ rect, color: own }) =>
      isShown(rect, ({ kind, color }) => kind === 'picture' || (color !== undefined && colourGap(own, color) <= ALIKE)),
    showsShape: box => isShown(box, ({ kind }) => kind === 'picture'),
  };
}

/** Evenly spread over a box, or along a line. */
function pointsIn(box: Box): [x: number, y: number][] {
  const places = (from: number, length: number) => {
    const count = Math.min(MOST_STEPS, Math.max(1, Math.round(length / STEP)));
    return Array.from({ length: count }, (_, index) => from + ((index + 0.5) * length) / count);
  };
  return places(box[0], width(box)).flatMap(x => places(box[1], height(box)).map((y): [number, number] => [x, y]));
}
