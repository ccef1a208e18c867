// Which glyphs go. A mark made from text takes those whose centre it holds, a drawn area all that it touches.
import type { PDFDocument } from 'mupdf';
import { concat, distance, expand, point, type Matrix, type Point, type Rect } from '../../base/geometry';
import type { Glyph, PageModel, TextRun } from '../../content/model';
import type { ObjectDetail } from '../../content/pageDetails';
import type { ResolvedFont } from '../../fonts/types';
import { holds, intersects, mappedCorners, quadCenter, touches, type Patch } from '../areas';
import { pageLines } from '../textLines';

/** One character for each glyph, wherever it lies. */
const AS_DRAWN = 'preserve-whitespace,preserve-ligatures,inhibit-spaces,ignore-actualtext,clip=no';
/** In thousandths of the size. Many fonts state heights that no letter has, and that reach into the next lines. */
const ASCENT = { least: 600, most: 900 };
const DESCENT = { least: -250, most: 0 };
/** The share of a glyph's box at each side that a drawn area may touch without taking it. */
const MARGIN = 0.1;
/** In points: two origins so close are one. */
const SAME_PLACE = 0.15;

/** For each glyph of a run, whether it goes. Empty when the run is far from every mark. */
export type GlyphChoice = (detail: ObjectDetail, run: TextRun) => boolean[];

/** A glyph also goes when the PDF library sees its centre under a mark: marks are made from the library's boxes, not from ours. */
export function glyphsUnderMarks(pdf: PDFDocument, model: PageModel, patches: Patch[]): GlyphChoice {
  const origins = markedOrigins(pdf, model.pageIndex, patches);
  return ({ after: { font } }, run) => {
    const near = patches.filter(patch => isNear(run, patch, model));
    if (!near.length || !font) return [];
    const nearOrigins = near.flatMap(patch => origins.get(patch)!);
    const toPage = concat(run.ctm, model.userToPage);
    return run.glyphs.map(glyph => {
      const corners = glyphCorners(glyph, run, font, toPage);
      const centre = centreOf(corners);
      if (near.some(patch => holds(patch, centre) || (!patch.isFromText && touches(patch, corners)))) return true;
      const origin = point(glyph.origin, model.userToPage);
      const tolerance = Math.min(SAME_PLACE, distance(corners[0]!, corners[1]!) / 2);
      return nearOrigins.some(marked => distance(marked, origin) < tolerance);
    });
  };
}

/** With room to spare, since a run's box has the heights that its font states. */
export function isNear(run: TextRun, patch: Patch, { userToPage }: PageModel): boolean {
  return intersects(patch.box, expand(run.pageBBox, run.userSize * Math.hypot(userToPage[0], userToPage[1]) + 1));
}

function markedOrigins(pdf: PDFDocument, index: number, patches: Patch[]): Map<Patch, Point[]> {
  const lines = pageLines(pdf, index, AS_DRAWN);
  const originsUnder = (patch: Patch) =>
    lines
      .filter(line => intersects(expand(line.bbox, 1), patch.box))
      .flatMap(line => line.chars.filter(({ quad }) => holds(patch, quadCenter(quad))).map(char => char.origin));
  return new Map(patches.map(patch => [patch, originsUnder(patch)]));
}

export function centreOf([first, , opposite]: Point[]): Point {
  return [(first![0] + opposite![0]) / 2, (first![1] + opposite![1]) / 2];
}

/** Without its margin. `toPage` maps from the space in which the run's text object stands. */
export function glyphCorners(glyph: Glyph, run: TextRun, font: ResolvedFont, toPage: Matrix): Point[] {
  const { ascent, descent, subtype, wmode } = font.info;
  // A Type3 font's size says nothing about its glyphs.
  const [bottom, top] = subtype === 'Type3' ? [descent, ascent] : [clamp(descent, DESCENT), clamp(ascent, ASCENT)];
  const width = font.width(glyph.code);
  const { x, y } = wmode === 1 ? font.vertical(glyph.code) : { x: 0, y: 0 };
  const [marginX, marginY] = [width * MARGIN, (top - bottom) * MARGIN];
  const box: Rect = [marginX - x, bottom + marginY - y, width - marginX - x, top - marginY - y];
  const toText: Matrix = [(run.size * run.hScale) / 100_000, 0, 0, run.size / 1000, 0, run.rise];
  return mappedCorners(box, concat(concat(toText, glyph.textMatrix), toPage));
}

function clamp(value: number, { least, most }: { least: number; most: number }): number {
  return Math.max(least, Math.min(most, value));
}
