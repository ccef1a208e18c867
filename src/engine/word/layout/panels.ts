// The tall panels of a page, such as the coloured side of a résumé. What stands on one is level only by chance with what stands
// beside it, and makes no rows with it.
import type { Box, Span } from '../../../shared/word/pageLayout';
import { height, overlapY, type Boxed } from '../../base/boxes';
import { intersect } from '../../base/geometry';
import { groupBy } from '../../base/groups';
import type { PagePrimitives } from '../scan/primitives';

/** An upright edge of a panel, as a box without a width. */
export type PanelEdge = Box;

/** Of the page's height. */
const LEAST_HEIGHT = 0.5;
/** Of the page's width, at either side: what is narrower than that holds no text. */
const LEAST_WIDTH = 0.1;

export function panelEdges({ width, height: pageHeight, fills, shapes, panels }: PagePrimitives): PanelEdge[] {
  const painted = [...fills.map(({ rect }) => rect), ...shapes.map(({ bbox }) => bbox), ...panels];
  const tall = painted
    .map(box => intersect(box, [0, 0, width, pageHeight]))
    .filter(box => height(box) >= LEAST_HEIGHT * pageHeight);
  return tall
    .flatMap(([left, top, right, bottom]) => [left, right].map((x): PanelEdge => [x, top, x, bottom]))
    .filter(([x]) => x > LEAST_WIDTH * width && x < (1 - LEAST_WIDTH) * width);
}

/** Nothing runs across it. */
const partsAll = (edge: PanelEdge, things: readonly Boxed[]) =>
  things.every(({ bbox }) => bbox[2] < edge[0] + 1 || bbox[0] > edge[0] - 1 || overlapY(bbox, edge) < 1);

/** What stands on the same panel, or beside the same ones, from the left. What lies above or below them is a group of its own. */
export function byPanel<Thing extends Boxed>(
  things: readonly Thing[],
  edges: PanelEdge[],
): { things: Thing[]; isBeside: boolean }[] {
  const parting = edges.filter(edge => partsAll(edge, things));
  const placeOf = ({ bbox }: Boxed): Span | undefined => {
    const beside = parting.filter(
      edge => overlapY(bbox, edge) > height(bbox) / 2 || (height(bbox) < 1 && overlapY(bbox, edge) > 0),
    );
    return beside.length ? [beside.length, beside.filter(([x]) => x < bbox[0] + 1).length] : undefined;
  };
  return groupBy(things, thing => placeOf(thing)?.join()).map(group => ({
    things: group,
    isBeside: placeOf(group[0]!) !== undefined,
  }));
}
