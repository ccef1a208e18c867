// Which glyphs go. A mark made from text takes those whose centre it holds, a drawn area all that it touches.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { withTrueSizes } from '../../../mupdf/drawnFonts';
import { extractedLines } from '../../../mupdf/lines';
import { clamp } from '../../../shared/clamp';
import type { TextLine } from '../../../shared/operations/core';
import { concat, distance, expand, point, type Matrix, type Point, type Rect } from '../../base/geometry';
import type { Glyph, PageModel, TextRun } from '../../content/model';
import type { ObjectDetail } from '../../content/pageDetails';
import type { ResolvedFont } from '../../fonts/types';
import { quadBounds, quadCenter } from '../../base/quads';
import { holds, intersects, mappedCorners, touches, type Patch } from '../areas';
import { isNearTo } from '../textLines';

/** One character for each glyph, wherever it lies. */
const AS_SHOWN = 'preserve-whitespace,preserve-ligatures,inhibit-spaces,ignore-actualtext';
const AS_DRAWN = `${AS_SHOWN},clip=no`;
/** In thousandths of the size. Many fonts state heights that no letter has, and that reach into the next lines. */
const ASCENT = { least: 600, most: 900 };
const DESCENT = { least: -250, most: 0 };
/** The share of a glyph's box at each side that a drawn area may touch without taking it. */
const MARGIN = 0.1;
/** In points: two origins so close are one. */
const SAME_PLACE = 0.15;

/** For each glyph of a run, whether it goes. Empty when the run is far from every mark. */
export type GlyphChoice = (detail: ObjectDetail, run: TextRun) => boolean[];

/** A glyph as the PDF library sees it, and whether a patch holds its centre. */
interface SeenGlyph {
  origin: Point;
  isHeld: boolean;
}

/**
 * Where the PDF library sees a glyph, its centre counts: marks are made from the library's boxes. It doesn't see hidden ones.
 * With `sparesShown`, only those go that the page's edge or a clip hides.
 */
export function glyphsUnderMarks(pdf: PDFDocument, model: PageModel, patches: Patch[], sparesShown = false): GlyphChoice {
  const read = (options: string) =>
    destroyAfter(pdf.loadPage(model.pageIndex), page => {
      const extract = (chosen: string, isMeant?: (bbox: Rect) => boolean) =>
        destroyAfter(page.toStructuredText(chosen), text => extractedLines(text, isMeant));
      return withTrueSizes(extract(options, isNearTo(patches)), others => extract(`${options},${others}`).flat()).flat();
    });
  const lines = read(AS_DRAWN);
  const seen = new Map(patches.map(patch => [patch, seenAround(patch, lines)]));
  const shown = sparesShown ? read(AS_SHOWN).flatMap(({ chars }) => chars.map(({ origin }) => origin)) : [];
  return ({ after: { font } }, run) => {
    const near = patches.filter(patch => isNear(run, patch, model));
    if (!near.length || !font) return [];
    const toPage = concat(run.ctm, model.userToPage);
    return run.glyphs.map(glyph => {
      const corners = glyphCorners(glyph, run, font, toPage);
      const origin = point(glyph.origin, model.userToPage);
      const tolerance = Math.min(SAME_PLACE, distance(corners[0]!, corners[1]!) / 2);
      if (shown.some(other => distance(other, origin) < tolerance)) return false;
      return near.some(patch => {
        const holdsCentre = holds(patch, centreOf(corners));
        if (!patch.isFromText && (holdsCentre || touches(patch, corners))) return true;
        const same = seen.get(patch)!.filter(other => distance(other.origin, origin) < tolerance);
        return same.length ? same.some(other => other.isHeld) : holdsCentre;
      });
    });
  };
}

function seenAround(patch: Patch, lines: TextLine[]): SeenGlyph[] {
  const around = expand(patch.box, 1);
  return lines
    .filter(line => intersects(line.bbox, around))
    .flatMap(line => line.chars.filter(({ quad }) => intersects(quadBounds(quad), around)))
    .map(({ origin, quad }) => ({ origin, isHeld: holds(patch, quadCenter(quad)) }));
}

/** With room to spare, since a run's box has the heights that its font states. */
export function isNear(run: TextRun, patch: Patch, { userToPage }: PageModel): boolean {
  return intersects(patch.box, expand(run.pageBBox, run.userSize * Math.hypot(userToPage[0], userToPage[1]) + 1));
}

export function centreOf([first, , opposite]: Point[]): Point {
  return [(first![0] + opposite![0]) / 2, (first![1] + opposite![1]) / 2];
}

/** Without its margin. `toPage` maps from the space in which the run's text object stands. */
export function glyphCorners(glyph: Glyph, run: TextRun, font: ResolvedFont, toPage: Matrix): Point[] {
  const { ascent, descent, subtype, wmode } = font.info;
  // A Type3 font's size says nothing about its glyphs.
  const [bottom, top] = subtype === 'Type3' ? [descent, ascent] : [within(descent, DESCENT), within(ascent, ASCENT)];
  const width = font.width(glyph.code);
  const { x, y } = wmode === 1 ? font.vertical(glyph.code) : { x: 0, y: 0 };
  const [marginX, marginY] = [width * MARGIN, (top - bottom) * MARGIN];
  const box: Rect = [marginX - x, bottom + marginY - y, width - marginX - x, top - marginY - y];
  const toText: Matrix = [(run.size * run.hScale) / 100_000, 0, 0, run.size / 1000, 0, run.rise];
  return mappedCorners(box, concat(concat(toText, glyph.textMatrix), toPage));
}

function within(value: number, { least, most }: { least: number; most: number }): number {
  return clamp(value, least, most);
}
