// Unseen letters may stand beside the ink that they tell of. A mark lies on the ink, and both go.
import type { TextChar, TextLine } from '../../shared/operations/core';
import type { Quad } from '../../shared/pageSpaces';
import { distance } from '../base/geometry';
import { quadBounds, quadCenter, quadCorners, SLACK } from '../base/quads';
import type { TextOnInk } from '../sight/textOnInk';
import { holds, intersects, patchesOf, touches, type Patch, type RedactionArea } from './areas';
import { quadsOfRange } from './textLines';

/** For quads around the letters of `stated` lines, those around their ink. Others may lie on it already. */
export function onInk(quads: Quad<'shown'>[], stated: TextLine[], { lines }: TextOnInk): Quad<'shown'>[] {
  return quads.flatMap(quad => {
    const begins = ({ quad: [x, y] }: TextChar) => distance([x, y], [quad[0], quad[1]]) < SLACK;
    const box = quadBounds(quad);
    const at = stated.findIndex((line, index) => line !== lines[index] && intersects(line.bbox, box) && line.chars.some(begins));
    const found = at < 0 ? [] : placesIn(lines[at]!, stated[at]!, patchesOf([asArea(quad)]));
    return found.length ? found : [quad];
  });
}

/** Where the unseen letters stand whose ink lies under the marks, if that is another place. */
export function besideInk(areas: RedactionArea[], stated: TextLine[], { lines }: TextOnInk): Patch[] {
  const patches = patchesOf(areas);
  const quads = lines.flatMap((line, at) => (line === stated[at] ? [] : placesIn(stated[at]!, line, patches)));
  return patchesOf(quads.map(asArea));
}

const asArea = (quad: Quad<'shown'>): RedactionArea => ({ rect: quadBounds(quad), quads: [quad] });

/** What stands in `line` for the letters under the patches, which its `twin` has in other places. */
function placesIn(line: TextLine, twin: TextLine, patches: Patch[]): Quad<'shown'>[] {
  const near = patches.filter(({ box }) => intersects(box, twin.bbox));
  if (!near.length) return [];
  const isUnder = ({ quad }: TextChar) =>
    near.some(patch => (patch.isFromText ? holds(patch, quadCenter(quad)) : touches(patch, quadCorners(quad))));
  const ranges: { start: number; end: number }[] = [];
  let offset = 0;
  for (const char of twin.chars) {
    const start = offset;
    offset += char.c.length;
    if (!isUnder(char)) continue;
    if (ranges.at(-1)?.end === start) ranges.at(-1)!.end = offset;
    else ranges.push({ start, end: offset });
  }
  return ranges.flatMap(({ start, end }) => quadsOfRange(line, start, end));
}
