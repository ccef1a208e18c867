// Draws black boxes over random ink, and takes the black off again as a curious reader would: nothing may show there, and beside
// the boxes nothing may have gone.
import { createHash } from 'node:crypto';
import { area, bounds, expand, intersect, union } from '../../../src/engine/base/geometry';
import { quadBounds } from '../../../src/engine/base/quads';
import { intersects } from '../../../src/engine/redaction/areas';
import { mulberry32 } from '../../../src/engine/runtime/withChance';
import type { PageInfo } from '../../../src/shared/documents';
import type { TextChar } from '../../../src/shared/operations/core';
import type { RedactionOptions } from '../../../src/shared/operations/redact';
import type { Rect } from '../../../src/shared/pageSpaces';
import { measureOf } from '../frame/comparing';
import type { FileTrial } from '../frame/FileTrial';
import { JudgedFile } from '../frame/JudgedFile';
import { inkIn, type Picture } from '../frame/Picture';
import { assertSameOutside } from './judgeRedaction';

const OPTIONS: RedactionOptions = { blackBoxes: true, images: 'pixels', lineArt: 'covered', removeAnnotations: true };
const BOXES_A_PAGE = 7;
/** In points. */
const SHORTEST_SIDE = 3;
const LONGEST_SIDE = 60;
const PIXELS = 2400;
const CONTENT_ONLY = ['-hide-annotations'];
/** Readers round the edges of letters to their pixels, and smooth them. */
const EDGE_PIXELS = 2;
/** In points: how much higher the letters of another reader's font may be. */
const OTHER_HEIGHT = 2.5;
const STRAY_PIXELS = 3;
/** Of the letters gone: a sign's ink may lie far from where the text has it, and its box be touched where it leaves no ink. */
const MOST_DOUBTFUL = 0.05;
/** TeX's fonts for brackets that hang from their line over others, and the most that one is high in sizes. */
const TALL_SIGNS = /CMEX|MathExtension/;
const TALLEST_SIGN = 4;
const NOTHING = bounds([]);
/** As the black boxes are written. */
const BLACK_FILL = /^0 0 0 rg( -?[\d.]+ -?[\d.]+ [ml]){4} h f$/gm;

interface BlackedOut {
  page: PageInfo;
  boxes: Rect<'shown'>[];
  before: Picture;
  chars: TextChar[];
  /** Under these boxes lie drawings and pictures too, parts of which may run through. */
  overDrawings: Set<Rect<'shown'>>;
}

export async function blackOut(trial: FileTrial, pages: PageInfo[]): Promise<void> {
  const { docId, file, report } = trial;
  const random = mulberry32(createHash('sha256').update(file.name).digest().readUInt32BE());
  const unchanged = await trial.unchanged();
  const blacked: BlackedOut[] = [];
  for (const page of pages) {
    const before = await measureOf(unchanged.picture(page.index, PIXELS, CONTENT_ONLY));
    const boxes = boxesOverInk(before, random);
    if (!boxes.length) continue;
    const { objects } = await trial.act('objects.inspect', { docId, pageId: page.id });
    const chars = await charsOn(trial, page);
    const drawings = [
      ...objects.filter(({ kind }) => kind !== 'text').map(({ pageBBox }) => pageBBox),
      ...chars.filter(({ font }) => TALL_SIGNS.test(font)).map(aroundTallSign),
    ];
    const overDrawings = new Set(boxes.filter(box => drawings.some(drawing => intersects(expand(drawing, 1), box))));
    blacked.push({ page, boxes, before, chars, overDrawings });
    await trial.act('redact.markAreas', { docId, pageId: page.id, rects: boxes });
  }
  if (!blacked.length) return;
  const { residuals } = await trial.act('redact.apply', { docId, options: OPTIONS });
  const after = await withoutBlack(trial, await trial.save());
  const faults: string[] = [];
  for (const { page, boxes, before, chars, overDrawings } of blacked) {
    const warns = residuals.some(({ pageIndex }) => pageIndex === page.index);
    const bare = await after.picture(page.index, PIXELS, CONTENT_ONLY);
    const edge = (await unchanged.lacksFonts(page.index)) ? OTHER_HEIGHT : EDGE_PIXELS / before.scale;
    for (const box of boxes) {
      const inside = expand(box, -edge);
      const [had, left] = [inkIn(before, inside), inkIn(bare, inside)];
      if (!had) continue;
      report.measure(`ink left under black boxes over ${overDrawings.has(box) ? 'drawings' : 'text'}`, left / had);
      if (!overDrawings.has(box) && left > STRAY_PIXELS && !warns) faults.push(`ink stays under ${placeOf(page, box)}`);
    }
    // Drawings run through beneath a box, letters never do.
    for (const word of await after.words(page.index))
      if (!warns && /[\p{L}\p{N}]/u.test(word.text) && boxes.some(box => area(intersect(box, word.box)) > area(word.box) / 2))
        faults.push(`poppler still reads "${word.text}" under a box: ${placeOf(page, word.box)}`);
    const kept = new Set((await charsOn(trial, page)).map(keyOf));
    const shapes = goneShapes(before, bare);
    const gone = chars.filter(char => char.c.trim() && !kept.has(keyOf(char)));
    const lost = gone.filter(({ quad }) => {
      // A ring or an accented letter hangs together in several pieces.
      const ink = shapes.filter(shape => intersects(shape, quadBounds(quad))).reduce(union, NOTHING);
      return area(ink) > 0 && !boxes.some(box => intersects(expand(box, EDGE_PIXELS / before.scale), ink));
    });
    await assertSameOutside(unchanged, after, { page, boxes, touchedGlyphs: gone.map(({ quad }) => quadBounds(quad)) });
    report.measure('share of the letters gone that lay beside the black boxes', lost.length / (gone.length || 1));
    if (lost.length > 1 + MOST_DOUBTFUL * gone.length)
      faults.push(...lost.map(({ c, quad }) => `"${c}" has gone beside the boxes: ${placeOf(page, quadBounds(quad))}`));
  }
  if (faults.length) throw new Error(`${faults.length} faults: ${faults.slice(0, 4).join('; ')}`);
}

const placeOf = ({ index }: PageInfo, box: Rect<'shown'>) =>
  `[${box.map(edge => edge.toFixed(1)).join(' ')}] on page ${index + 1}`;
const keyOf = ({ c, origin }: TextChar) => `${c} ${origin.map(value => value.toFixed(1)).join(' ')}`;

function aroundTallSign({ quad, origin: [, y], size }: TextChar): Rect<'shown'> {
  const [left, , right] = quadBounds(quad);
  return [left, y, right, y + TALLEST_SIGN * size];
}

async function charsOn({ docId, engine }: FileTrial, page: PageInfo): Promise<TextChar[]> {
  const { lines } = await engine.call('core.text', { docId, pageId: page.id });
  return lines.flatMap(({ chars }) => chars);
}

/** The boxes around all that has gone, each around ink that hangs together. */
function goneShapes(before: Picture, after: Picture): Rect<'shown'>[] {
  const { width, height, scale } = before;
  const gone = new Uint8Array(width * height);
  for (let pixel = 0; pixel < gone.length; pixel++)
    gone[pixel] = Number(after.rgb[3 * pixel + 1]! - before.rgb[3 * pixel + 1]! > 100);
  const shapes: Rect<'shown'>[] = [];
  for (let start = 0; start < gone.length; start++) {
    if (!gone[start]) continue;
    gone[start] = 0;
    const shape = [start];
    for (const pixel of shape) {
      for (const next of [-width - 1, -width, -width + 1, -1, 1, width - 1, width, width + 1].map(step => pixel + step)) {
        if (!gone[next]) continue;
        gone[next] = 0;
        shape.push(next);
      }
    }
    const [xs, ys] = [shape.map(pixel => pixel % width), shape.map(pixel => Math.floor(pixel / width))];
    const [x0, y0] = [xs, ys].map(values => values.reduce((least, value) => Math.min(least, value))) as [number, number];
    const [x1, y1] = [xs, ys].map(values => values.reduce((most, value) => Math.max(most, value))) as [number, number];
    shapes.push([x0 / scale, y0 / scale, (x1 + 1) / scale, (y1 + 1) / scale]);
  }
  return shapes;
}

/** Around random dark pixels. Some of them overlap. */
function boxesOverInk({ rgb, width, height, scale }: Picture, random: () => number): Rect<'shown'>[] {
  const dark: number[] = [];
  for (let pixel = 0; pixel < width * height; pixel++) if (rgb[3 * pixel]! + rgb[3 * pixel + 1]! < 255) dark.push(pixel);
  if (!dark.length) return [];
  return Array.from({ length: BOXES_A_PAGE }, () => {
    const pixel = dark[Math.floor(random() * dark.length)]!;
    const [x, y] = [(pixel % width) / scale, Math.floor(pixel / width) / scale];
    const [across, down] = [0, 1].map(() => SHORTEST_SIDE + random() ** 2 * (LONGEST_SIDE - SHORTEST_SIDE)) as [number, number];
    const [left, top] = [Math.max(0, x - random() * across), Math.max(0, y - random() * down)];
    return [left, top, Math.min(width / scale, left + across), Math.min(height / scale, top + down)];
  });
}

/** The same file with blanks in place of what paints the boxes, so that all lengths stay. */
async function withoutBlack(trial: FileTrial, saved: JudgedFile): Promise<JudgedFile> {
  const unpacked = (await saved.unpacked()).toString('latin1');
  const bare = unpacked.replace(BLACK_FILL, painting => ' '.repeat(painting.length));
  return new JudgedFile(await trial.write(Buffer.from(bare, 'latin1')), saved.pages);
}
