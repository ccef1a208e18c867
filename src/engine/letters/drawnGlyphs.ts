// Asks the PDF library which glyph of its font program each of a page's glyphs really draws.
import type { Font, PDFDocument, PDFObject, Text } from 'mupdf';
import { copier } from '../../mupdf/objects/copier';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { walkGlyphs } from '../../mupdf/drawing/glyphInk';
import { listen } from '../../mupdf/drawing/listen';
import { concat, distance, expand, point, type Matrix, type Point } from '../base/geometry';
import type { Glyph, PageModel, TextRun } from '../content/model';
import { inkOf } from './glyphShapes';
import { Grid } from '../base/Grid';
import { drawnMatrix } from '../paragraphs/runs';

/** In points. */
const SAME_PLACE = 0.5;
/** The size at which a glyph is tried. Two sizes around its origin are looked at. */
const TRIAL_SIZE = 24;

/** As the library calls a character that the file gives as none. */
const UNTOLD = 0xfffd;

/** `font` is only good during the call. */
type Visitor = (glyph: Glyph, font: Font, gid: number, unicode: number) => void;

interface DrawnPage {
  /** In the order in which they are drawn. */
  glyphs: { font: Font; gid: number; unicode: number; at: Point }[];
  /** The numbers of those that are drawn at its origin. */
  at(glyph: Glyph): readonly number[];
}

const drawnPages = new WeakMap<PageModel, () => DrawnPage>();

/** All that `work` asks of what the model's page draws comes from one walk over it. `work` must not change the document. */
export function walkingOnce<Result>(pdf: PDFDocument, model: PageModel, work: () => Result): Result {
  if (drawnPages.has(model)) return work();
  return keepFonts(keep => {
    let page: DrawnPage | undefined;
    drawnPages.set(model, () => (page ??= drawnPage(pdf, model, keep)));
    try {
      return work();
    } finally {
      drawnPages.delete(model);
    }
  });
}

function drawnPage(pdf: PDFDocument, model: PageModel, keep: (shown: Pick<Font, 'pointer'>) => Font): DrawnPage {
  const glyphs: DrawnPage['glyphs'] = [];
  const places = new Grid<number>(8);
  destroyAfter(pdf.loadPage(model.pageIndex), page =>
    walkGlyphs(page, ({ font, glyph, codePoint, origin, isClip }) => {
      if (isClip) return;
      const [x, y] = origin;
      places.add([x, y, x, y], glyphs.length);
      glyphs.push({ font: keep(font), gid: glyph, unicode: codePoint, at: origin });
    }),
  );
  const known = new Map<Glyph, number[]>();
  const find = (glyph: Glyph) => {
    const at = point(glyph.origin, model.userToPage);
    return places.near(expand([...at, ...at], SAME_PLACE)).filter(drawn => distance(at, glyphs[drawn]!.at) <= SAME_PLACE);
  };
  return {
    glyphs,
    at(glyph) {
      if (!known.has(glyph)) known.set(glyph, find(glyph));
      return known.get(glyph)!;
    },
  };
}

/** Visits each of the glyphs with whatever is drawn at its origin, in the order in which that is drawn. */
export function visitDrawnGlyphs(pdf: PDFDocument, model: PageModel, glyphs: readonly Glyph[], visit: Visitor): void {
  if (!glyphs.length) return;
  walkingOnce(pdf, model, () => {
    const page = drawnPages.get(model)!();
    const met = glyphs.flatMap(glyph => {
      const isUntold = glyph.unicode === '\0';
      // Another letter may be drawn over a blank that has no character.
      const isOther = ({ unicode }: { unicode: number }) => isUntold && unicode !== UNTOLD && unicode !== glyph.code;
      return page.at(glyph).flatMap(number => (isOther(page.glyphs[number]!) ? [] : { glyph, number }));
    });
    met.sort((one, other) => one.number - other.number);
    for (const { glyph, number } of met) {
      const { font, gid, unicode } = page.glyphs[number]!;
      visit(glyph, font, gid, unicode);
    }
  });
}

/** What `keep` answers is the font that a visitor is shown, and good until `work` returns. */
export function keepFonts<Result>(work: (keep: (shown: Pick<Font, 'pointer'>) => Font) => Result): Result {
  const kept = new Map<number, Font>();
  try {
    return work(({ pointer }) => {
      const font = kept.get(pointer) ?? new mupdf.Font(pointer);
      kept.set(pointer, font);
      return font;
    });
  } finally {
    for (const font of kept.values()) font.destroy();
  }
}

export function inkedGlyphs(pdf: PDFDocument, model: PageModel, glyphs: readonly Glyph[]): Set<Glyph> {
  const inked = new Set<Glyph>();
  visitDrawnGlyphs(pdf, model, glyphs, (glyph, font, gid) => void (leavesInk(font, gid) && inked.add(glyph)));
  return inked;
}

/** For each code of the font, whether it draws a letter. */
export function drawnCodes(pdf: PDFDocument, font: PDFObject, codes: readonly Uint8Array[]): boolean[] {
  const drawn = codes.map(() => false);
  tryCodes(pdf, font, codes, (index, face, gid) => {
    if (gid > 0 && leavesInk(face, gid)) drawn[index] = true;
  });
  return drawn;
}

/** Draws these codes on a page of their own, and names each by its place in the list. `face` is only good during the call. */
export function tryCodes(
  pdf: PDFDocument,
  font: PDFObject,
  codes: readonly Uint8Array[],
  visit: (index: number, face: Font, gid: number) => void,
): void {
  const hexOf = (code: Uint8Array) => Array.from(code, byte => byte.toString(16).padStart(2, '0')).join('');
  const shows = codes.map((code, index) => `1 0 0 1 ${TRIAL_SIZE * index} 0 Tm <${hexOf(code)}> Tj`);
  destroyAfter(new mupdf.PDFDocument(), scratch => {
    const copy = copier(pdf, scratch, { tolerant: true }).copy(font);
    const resources = scratch.addObject({ Font: { F: copy } });
    scratch.insertPage(-1, scratch.addPage([0, 0, 9, 9], 0, resources, `BT /F 1 Tf ${shows.join(' ')} ET`));
    const { device, finish } = listen({
      fillText: (text: Text, toPage: Matrix) =>
        text.walk({
          showGlyph(face, matrix, gid) {
            const index = Math.round(concat(matrix, toPage)[4] / TRIAL_SIZE);
            if (index in codes) visit(index, face, gid);
          },
        }),
    });
    try {
      destroyAfter(scratch.loadPage(0), page => page.runPageContents(device, mupdf.Matrix.identity));
    } finally {
      finish();
    }
  });
}

const leavesInk = (font: Font, gid: number) =>
  inkOf(font, gid, [TRIAL_SIZE, 0, 0, TRIAL_SIZE, 2 * TRIAL_SIZE, 2 * TRIAL_SIZE], 4 * TRIAL_SIZE).some(ink => ink > 0);

/** Of the size at which it draws: a bitmap font may state a tenth, or letters that stand on their heads. */
export function statedSize(run: TextRun): [across: number, up: number] {
  const [a, b, c, d] = drawnMatrix(run);
  const size = (Math.abs(run.size) * run.userScale[1]) / run.userSize;
  return [size, a * d < b * c ? -size : size];
}
