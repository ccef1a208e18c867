// Which glyphs go. A mark made from text takes those whose centre it holds, a drawn area all whose ink it touches.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { withTrueSizes } from '../../../mupdf/text/places/drawnFonts';
import { drawnGlyphs, type DrawnGlyph } from '../../../mupdf/drawing/glyphInk';
import { extractedLines } from '../../../mupdf/text/told/lines';
import type { SeenLetter } from '../../../mupdf/text/letters/seenLetters';
import type { Quad } from '../../../shared/pageSpaces';
import { clamp } from '../../../shared/clamp';
import type { TextLine } from '../../../shared/operations/core';
import { bounds, concat, distance, expand, point, type Matrix, type Point, type Rect } from '../../base/geometry';
import { Grid } from '../../base/Grid';
import type { Glyph, PageModel, TextRun } from '../../content/model';
import type { ObjectDetail } from '../../content/pageDetails';
import type { ResolvedFont } from '../../fonts/types';
import { insideRect, quadBounds, quadCenter } from '../../base/quads';
import { linesSeenOn } from '../../paragraphs/seenLines';
import { holds, intersects, mappedCorners, rectPatch, touches, type Patch } from '../areas';
import { isNearTo } from '../textLines';

/** One character for each glyph, wherever it lies. */
const AS_SHOWN = 'preserve-whitespace,preserve-ligatures,inhibit-spaces,ignore-actualtext';
const AS_DRAWN = `${AS_SHOWN},clip=no`;
/** In thousandths of the size. Many fonts state heights that no letter has, and that reach into the next lines. */
const ASCENT = { least: 600, most: 900 };
const DESCENT = { least: -250, most: 0 };
/** The same for fonts that draw their letters, in widths of the glyph: their size says nothing. */
const DRAWN_ASCENT = 3;
const DRAWN_DESCENT = 1;
/** The share of a blank's box at each side that a drawn area may touch without taking it. */
const MARGIN = 0.1;
/** In points: two origins so close are one. Of a narrow glyph, half its width. */
const SAME_PLACE = { least: 0.03, most: 0.15 };
/** In points. */
const CELL = 16;
export const NO_WIDTH = 0.01;
/** The render mode of text that shows nothing. */
const UNSEEN = 3;
/** Of its size, how far from its letter a sign may begin. */
const OVERHANG = 0.25;
/** A sign that its font tells together with the one before it has no text of its own. */
const FOLLOWS_LETTER = /^(\p{M}|$)/u;

/** For each glyph of a run, whether it goes. Empty when the run is far from every mark. */
export type GlyphChoice = (detail: ObjectDetail, run: TextRun) => boolean[];

export interface Spared {
  /** Only those go that the page's edge or a clip hides. */
  sparesShown?: boolean;
  /** What a crop keeps: no glyph goes of which ink lies in it. */
  kept?: Rect;
  /** Where only unseen letters go, and nothing that shows. */
  besideInk?: Patch[];
}

/** Where the PDF library sees a glyph, it decides: marks are made from its boxes, and it knows the ink. It doesn't see hidden ones. */
export function glyphsUnderMarks(
  pdf: PDFDocument,
  model: PageModel,
  patches: Patch[],
  { sparesShown, kept, besideInk = [] }: Spared,
  inkAt: InkAt,
): GlyphChoice {
  const [fromText, areas] = [patches.filter(patch => patch.isFromText), patches.filter(patch => !patch.isFromText)];
  const isHeld = glyphsHeld(pdf, model, [...fromText, ...besideInk]);
  const letterUnder = lettersUnderSigns(pdf, model.pageIndex);
  const shown = sparesShown ? readGlyphs(pdf, model, patches, AS_SHOWN).flatMap(({ chars }) => chars) : [];
  const keptPatch = kept && rectPatch(kept);

  function isTouched(inks: Point[][], corners: Point[]): boolean {
    const liesUnder = (shape: Point[]) => areas.some(area => touches(area, shape));
    if (inks.length) return inks.some(liesUnder) && !(keptPatch && inks.some(ink => touches(keptPatch, ink)));
    return kept ? !insideRect(centreOf(corners), kept) : liesUnder(corners);
  }

  return ({ after: { font } }, run) => {
    if (!font) return [];
    const toPage = concat(run.ctm, model.userToPage);
    const near = [...fromText, ...(run.renderMode === UNSEEN ? besideInk : [])].filter(patch => isNear(run, patch, model));
    const size = run.userSize * Math.hypot(model.userToPage[0], model.userToPage[1]);
    const paintsItself = font.info.subtype === 'Type3';
    const inksOf = ({ unicode }: Glyph, origin: Point, tolerance: number) =>
      inkAt(origin, tolerance, unicode).flatMap(({ ink, isIgnored }) => (isIgnored && !paintsItself ? [] : [ink]));
    return run.glyphs.map(glyph => {
      const corners = glyphCorners(glyph, run, font, toPage);
      const origin = point(glyph.origin, model.userToPage);
      const width = distance(corners[0]!, corners[1]!);
      const tolerance = toleranceOf(width);
      if (shown.some(other => distance(other.origin, origin) < tolerance)) return false;
      if (near.length) {
        const place = (glyph.advance === 0 && letterUnder(origin, size)) || { origin, middle: centreOf(corners), width };
        if (near.some(patch => isHeld(patch, place))) return true;
      }
      return areas.length > 0 && isTouched(inksOf(glyph, origin, tolerance), corners);
    });
  };
}

/** What leaves ink from a glyph's origin. None for a blank and in a hidden layer. */
export type InkAt = (origin: Point, tolerance: number, text: string) => DrawnGlyph[];

/** Only around the drawn areas it tells where the ink lies. */
export function inkAround(pdf: PDFDocument, pageIndex: number, patches: Patch[]): InkAt {
  let inked: Grid<DrawnGlyph> | undefined;
  function read(): Grid<DrawnGlyph> {
    const found = new Grid<DrawnGlyph>(CELL);
    const areas = patches.filter(patch => !patch.isFromText);
    const isNearArea = (box: Rect) => areas.some(patch => intersects(patch.box, box));
    // Like a line that runs through, a tall bracket stays as long as a part of it lies beside the areas.
    const runsThrough = ({ hangsOver, ink }: DrawnGlyph) =>
      hangsOver && !ink.every(corner => areas.some(area => holds(area, corner)));
    for (const glyph of destroyAfter(pdf.loadPage(pageIndex), page => drawnGlyphs(page, isNearArea)))
      found.add(bounds([glyph.origin]), runsThrough(glyph) ? { ...glyph, ink: [] } : glyph);
    return found;
  }
  return (origin, tolerance, text) => {
    // Only now: many pages have no letter near a mark.
    const near = (inked ??= read()).near(expand(bounds([origin]), tolerance));
    const same = near.filter(other => distance(other.origin, origin) < tolerance);
    // A letter and its signs may begin at one point.
    const alike = same.filter(({ codePoint }) => codePoint === text.codePointAt(0));
    return alike.length ? alike : same;
  };
}

export const widthOf = (quad: Quad<'shown'>) => distance([quad[0], quad[1]], [quad[2], quad[3]]);

/** How far two origins of a glyph may lie apart. */
export function toleranceOf(width: number): number {
  return clamp(width / 2, SAME_PLACE.least, SAME_PLACE.most);
}

/** What the library reads around the patches. */
function readGlyphs(pdf: PDFDocument, model: PageModel, patches: Patch[], options: string): TextLine[] {
  return destroyAfter(pdf.loadPage(model.pageIndex), page => {
    const extract = (chosen: string, isMeant?: (bbox: Rect) => boolean) =>
      destroyAfter(page.toStructuredText(chosen), text => extractedLines(text, isMeant));
    return withTrueSizes(page, extract(options, isNearTo(patches)), others => extract(`${options},${others}`).flat()).flat();
  });
}

function glyphsHeld(pdf: PDFDocument, model: PageModel, patches: Patch[]) {
  let lines: TextLine[] | undefined;
  const seen = new Map<Patch, { origin: Point; isWide: boolean; isHeld: boolean }[]>();
  function seenAround(patch: Patch) {
    lines ??= readGlyphs(pdf, model, patches, AS_DRAWN);
    // Also the letters beside it: the page's model may take them for wider.
    return lines
      .filter(line => intersects(line.bbox, expand(patch.box, 1)))
      .flatMap(line => line.chars.filter(({ quad, size }) => intersects(quadBounds(quad), expand(patch.box, 1 + size))))
      .map(({ origin, quad }) => ({ origin, isWide: widthOf(quad) > NO_WIDTH, isHeld: holds(patch, quadCenter(quad)) }));
  }
  return (patch: Patch, { origin, middle, width }: GlyphPlace) => {
    if (!seen.has(patch)) seen.set(patch, seenAround(patch));
    const same = seen.get(patch)!.filter(other => distance(other.origin, origin) < toleranceOf(width));
    // The library moves signs to where the next letter begins.
    const alike = same.filter(other => other.isWide === width > NO_WIDTH);
    return same.length ? (alike.length ? alike : same).some(other => other.isHeld) : holds(patch, middle);
  };
}

interface GlyphPlace {
  origin: Point;
  /** It counts where the library sees nothing at the origin. */
  middle: Point;
  width: number;
}

/** Finds the letter that a sign without width is read with, unless it stands apart from it. */
type LetterFinder = (sign: Point, size: number) => GlyphPlace | undefined;

function lettersUnderSigns(pdf: PDFDocument, pageIndex: number): LetterFinder {
  let signs: Grid<{ at: Point; letter: SeenLetter }> | undefined;
  function read(): Grid<{ at: Point; letter: SeenLetter }> {
    const found = new Grid<{ at: Point; letter: SeenLetter }>(CELL);
    for (const { letters } of linesSeenOn(pdf, pageIndex)()) {
      let last: SeenLetter | undefined;
      for (const letter of letters) {
        // Some fonts state no width for any letter.
        if (letter.glyphs.some(({ isWide }) => isWide) && letter.text.trim()) last = letter;
        else if (!FOLLOWS_LETTER.test(letter.text)) last = undefined;
        for (const { origin, isWide } of letter.glyphs)
          if (!isWide && last) found.add(bounds([origin]), { at: origin, letter: last });
      }
    }
    return found;
  }
  return (sign, size) => {
    const near = (signs ??= read()).near(expand(bounds([sign]), SAME_PLACE.least));
    const letter = near.find(({ at }) => distance(at, sign) < SAME_PLACE.least)?.letter;
    if (!letter) return undefined;
    const { origin } = letter.glyphs.find(({ isWide }) => isWide)!;
    return touchesLetter(sign, origin, letter.end, size)
      ? { origin, middle: centreOf([origin, origin, letter.end]), width: distance(origin, letter.end) }
      : undefined;
  };
}

/** Whether a sign belongs to a letter on this stretch of the line. Where its own letter is gone, the one before that stands apart. */
export function touchesLetter(sign: Point, start: Point, end: Point, size: number): boolean {
  const width = distance(start, end);
  if (!width) return false;
  const along = ((sign[0] - start[0]) * (end[0] - start[0]) + (sign[1] - start[1]) * (end[1] - start[1])) / width;
  return along > -OVERHANG * size && along < width + OVERHANG * size;
}

/** With room to spare, since a run's box has the heights that its font states. */
function isNear(run: TextRun, patch: Patch, { userToPage }: PageModel): boolean {
  return intersects(patch.box, expand(run.pageBBox, run.userSize * Math.hypot(userToPage[0], userToPage[1]) + 1));
}

function centreOf([first, , opposite]: Point[]): Point {
  return [(first![0] + opposite![0]) / 2, (first![1] + opposite![1]) / 2];
}

/** By what the font states, without a margin. `toPage` maps from the space in which the run's text object stands. */
function glyphCorners(glyph: Glyph, run: TextRun, font: ResolvedFont, toPage: Matrix): Point[] {
  const width = font.width(glyph.code);
  const [bottom, top] = heightsOf(font, width);
  const { x, y } = font.info.wmode === 1 ? font.vertical(glyph.code) : { x: 0, y: 0 };
  const [marginX, marginY] = [width * MARGIN, (top - bottom) * MARGIN];
  const box: Rect = [marginX - x, bottom + marginY - y, width - marginX - x, top - marginY - y];
  const toText: Matrix = [(run.size * run.hScale) / 100_000, 0, 0, run.size / 1000, 0, run.rise];
  return mappedCorners(box, concat(concat(toText, glyph.textMatrix), toPage));
}

function heightsOf({ info: { ascent, descent, subtype } }: ResolvedFont, width: number): [bottom: number, top: number] {
  if (subtype !== 'Type3') return [clamp(descent, DESCENT.least, DESCENT.most), clamp(ascent, ASCENT.least, ASCENT.most)];
  const most = Math.abs(width) || Infinity;
  return [Math.max(descent, -DRAWN_DESCENT * most), Math.min(ascent, DRAWN_ASCENT * most)];
}
