// How large a stand-in is set. Set at the size of a font whose small letters are low, its own would look too large beside them.
import type { Font, PDFDocument } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import type { Glyph, PageModel, TextRun } from '../../content/model';
import type { FontInfo } from '../../fonts/types';
import { textRuns } from '../../paragraphs/runs';
import { inkOf } from '../../letters/glyphShapes';
import { statedSize, visitDrawnGlyphs } from '../../letters/drawnGlyphs';
import { median } from '../shaping/drawnStyles';

/** Those that reach as high as an "x". */
const LOW_LETTERS = new Set('acemnorsuvwxz');
/** Nobody sees less of a difference. */
const SEEN = 0.92;
/** Lower ones are no usual letters, or their font's size tells nothing. */
const LOWEST = 0.6;

/** Pixels for a text size; the side of the square that is looked at, and where in it the letter stands. */
const SCALE = 200;
const SIDE = 1.5 * SCALE;
const [LEFT, BASELINE] = [0.25 * SCALE, SCALE];
/** Of 255. */
const HALF_COVERED = 128;

/** In text sizes, by letter. */
type Heights = ReadonlyMap<string, number>;

interface MeasuredPair {
  fontKey: string;
  program: Uint8Array;
  size: number;
}

/** By page: every key that is typed asks again for every word. */
const measured = new WeakMap<PageModel, MeasuredPair[]>();

/** How many times as large as the font's own letters a text is set in this program. */
export function standInSize(pdf: PDFDocument, model: PageModel, info: FontInfo, program: Uint8Array, text: string): number {
  // Capitals and figures are as high in nearly all fonts.
  if (!/\p{Ll}/u.test(text)) return 1;
  const pairs = measured.get(model) ?? [];
  measured.set(model, pairs);
  const known = pairs.find(pair => pair.fontKey === info.key && pair.program === program);
  if (known) return known.size;
  const size = sizeBeside(heightsOnPage(pdf, model, info), program);
  pairs.push({ fontKey: info.key, program, size });
  return size;
}

function sizeBeside(heights: Heights, program: Uint8Array): number {
  return destroyAfter(new mupdf.Font('Stand-in', program), font => {
    const widthOf = (letter: string) => font.advanceGlyph(font.encodeCharacter(letter));
    // Columns of a typewriter's letters stand only at their full size.
    if (widthOf('i') === widthOf('m')) return 1;
    const ratios = [...heights].flatMap(([letter, height]) => {
      const gid = font.encodeCharacter(letter);
      return gid > 0 ? height / heightOf(font, gid, [1, 1]) : [];
    });
    const ratio = median(ratios);
    return ratio && ratio >= LOWEST && ratio <= SEEN ? ratio : 1;
  });
}

function heightsOnPage(pdf: PDFDocument, model: PageModel, { key }: FontInfo): Heights {
  const samples = new Map<string, [Glyph, TextRun]>();
  for (const run of textRuns(model)) {
    if (run.fontKey !== key) continue;
    for (const glyph of run.glyphs)
      if (LOW_LETTERS.has(glyph.unicode) && !samples.has(glyph.unicode)) samples.set(glyph.unicode, [glyph, run]);
  }
  const runOf = new Map(samples.values());
  const heights = new Map<string, number>();
  if (runOf.size > 0)
    visitDrawnGlyphs(pdf, model, [...runOf.keys()], (glyph, font, gid) => {
      const height = heightOf(font, gid, statedSize(runOf.get(glyph)!));
      if (height > 0) heights.set(glyph.unicode, height);
    });
  return heights;
}

function heightOf(font: Font, gid: number, [across, up]: [across: number, up: number]): number {
  const ink = inkOf(font, gid, [SCALE * across, 0, 0, -SCALE * up, LEFT, BASELINE], SIDE);
  const top = ink.findIndex(covered => covered >= HALF_COVERED);
  return top < 0 ? 0 : (BASELINE - Math.floor(top / SIDE)) / SCALE;
}
