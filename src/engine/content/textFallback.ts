// Runs whose font gives codes without text take their characters from the PDF library's own text extraction.
import type { PDFPage } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { extractedLines } from '../../mupdf/text/told/lines';
import { namesAsDrawn } from '../../mupdf/text/letters/namesAsDrawn';
import { clamp } from '../../shared/clamp';
import { bounds, distance, expand, invert, point, transformRect, type Matrix, type Point, type Rect } from '../base/geometry';
import { flattenObjects, type Glyph, type PageModel, type TextRun } from './model';
import { nearestUnused, type CharacterFinder, type PlacedCharacter } from './nearestUnused';
import { glyphBounds, glyphText, readLigatures } from './operators/text';

interface ExtractedCharacter extends PlacedCharacter {
  /** Worked out when asked for, since most are never taken. */
  box(): Rect;
}

/** Unclipped: a glyph beyond the page's edge would else take the character of one that shows, and that one the next. */
const EXTRACTION = 'preserve-whitespace,preserve-ligatures,inhibit-spaces,clip=no';
const UNREADABLE = '\ufffd';
const MARK = /^\p{M}+$/u;
const STROKE = '\u0338';
/** In points, or as a share of the coordinate, since the library rounds large ones. */
const [OWN_PLACE, ROUNDING] = [1, 0.00001];
const BAND_HEIGHT = 12;
const BAND_COUNT = 256;

const lacksText = (run: TextRun) => run.glyphs.some(glyph => glyph.unicode === '');
const sizeOf = (run: TextRun) => Math.max(run.userSize, 1);

/** Such runs become readable, and stay refused for editing. */
export function applyTextFallback(page: PDFPage, model: PageModel): void {
  const allRuns = flattenObjects(model.objects).filter(object => object.kind === 'text');
  const unreadRuns = allRuns.filter(lacksText);
  if (unreadRuns.length === 0) return;
  // The library may fail to run the page, or the page may have no size: its objects are still worth having.
  const find = nearestUnused(attempt(() => extractCharacters(page, invert(model.userToPage))) ?? []);
  const isKeptOut = insideAny(unreadRuns.map(run => expand(run.bbox, sizeOf(run) * 0.5)));
  for (const run of allRuns) if (!lacksText(run)) reserveCharacters(run, isKeptOut, find);
  takeCharacters(unreadRuns, find);
  for (const run of unreadRuns) {
    readLigatures(run.glyphs);
    run.text = glyphText(run.glyphs);
    run.bbox = glyphBounds(run.glyphs);
    run.pageBBox = transformRect(run.bbox, model.userToPage);
  }
  model.warnings.push('Unsupported font codes use MuPDF structured-text fallback; these runs are not editable');
}

export function nameAsDrawn(page: PDFPage, model: PageModel): void {
  const runs = flattenObjects(model.objects).filter(object => object.kind === 'text');
  const text = runs.map(run => run.text).join('');
  const readsAs = attempt(() => namesAsDrawn([text], options => page.toStructuredText(options)));
  if (!readsAs) return;
  for (const run of runs) {
    for (const glyph of run.glyphs) glyph.unicode = readsAs(glyph.unicode, point(glyph.origin, model.userToPage));
    run.text = glyphText(run.glyphs);
  }
}

function extractCharacters(page: PDFPage, pageToUser: Matrix): ExtractedCharacter[] {
  return destroyAfter(page.toStructuredText(EXTRACTION), extractedLines)
    .flat()
    .flatMap(line => line.chars)
    .map(({ c, origin, quad }) => ({
      unicode: c,
      origin: point(origin, pageToUser),
      box: () => bounds([0, 2, 4, 6].map(at => point([quad[at]!, quad[at + 1]!], pageToUser))),
      used: false,
    }));
}

/**
 * Marks the characters that a readable run explains, so that no unread glyph takes them. Beside unread text only those that lie
 * exactly where the run draws them: the stroke of "\u2260" would else become a second "=".
 */
function reserveCharacters(run: TextRun, isKeptOut: (at: Point) => boolean, find: CharacterFinder<ExtractedCharacter>): void {
  for (const { origin, unicode } of run.glyphs) {
    const character = find(origin, unicode, sizeOf(run) * (isKeptOut(origin) ? 0.01 : 0.3));
    if (character) character.used = true;
  }
}

function takeCharacters(runs: TextRun[], find: CharacterFinder<ExtractedCharacter>): void {
  let last: { fontKey: string; code: number; glyph: Glyph; origin: Point; character: ExtractedCharacter } | undefined;
  for (const { glyphs, fontKey, userSize, actualText } of runs) {
    const samePlace = userSize * 0.1;
    for (const glyph of glyphs) {
      const { code, origin, unicode } = glyph;
      // A character that is printed over itself, as for fake bold, is extracted once. All unreadable ones count as the same.
      const mayRepeat = last?.character.unicode === UNREADABLE || (last?.fontKey === fontKey && last.code === code);
      const character =
        last && mayRepeat && distance(last.origin, origin) < samePlace
          ? (find(origin, unicode, samePlace) ?? last.character)
          : find(origin, unicode, Math.max(OWN_PLACE, ROUNDING * Math.abs(origin[0]), ROUNDING * Math.abs(origin[1])));
      // The stroke of "\u2260" is drawn first, and extracted as a mark on the letter before it, from which a blank may part it.
      const isStruck = last?.glyph.advance === 0 && distance(last.origin, origin) < samePlace;
      const drawn = character ?? (isStruck ? find(origin, STROKE, userSize) : undefined);
      if (!drawn) {
        // The library moves marks to where the next letter begins: none may take them there.
        const moved = MARK.test(unicode) ? find(origin, unicode, userSize) : undefined;
        if (moved) moved.used = true;
        continue;
      }
      drawn.used = true;
      if (last && isStruck && MARK.test(drawn.unicode) && !MARK.test(last.character.unicode)) {
        Object.assign(glyph, { bbox: last.character.box(), unicode: last.character.unicode });
        last.glyph.unicode = drawn.unicode;
        last = undefined;
        continue;
      }
      last = { fontKey, code, glyph, origin, character: drawn };
      // Where the file states the text of several glyphs, the library gives their letters places of its own.
      const place = actualText === undefined && { origin: [...drawn.origin], bbox: drawn.box() };
      Object.assign(glyph, { ...place, unicode: drawn.unicode });
    }
  }
}

/** Edges count as inside. The areas are sorted into horizontal bands, so that a point meets only those at its height. */
function insideAny(areas: Rect[]): (at: Point) => boolean {
  const bandOf = (y: number) => clamp(Math.floor(y / BAND_HEIGHT), 0, BAND_COUNT - 1);
  const bands = Array.from({ length: BAND_COUNT }, (): Rect[] => []);
  for (const area of areas) for (let band = bandOf(area[1]); band <= bandOf(area[3]); band++) bands[band]!.push(area);
  return ([x, y]) => bands[bandOf(y)]?.some(area => area[0] <= x && x <= area[2] && area[1] <= y && y <= area[3]) ?? false;
}
