// Persian's own letters change their shape within a word, and TeX's files don't tell all of these shapes: "می‌شود" lacked its "ی", and
// "دیگر" its "گ". Which of the three it is, their places on the line and the font's other letters show.
import type { PDFDocument } from 'mupdf';
import { best } from '../base/numbers';
import type { Glyph, PageModel, TextRun } from '../content/model';
import { statedSize, visitDrawnGlyphs } from './drawnGlyphs';
import { retell } from '../paragraphs/runs';
import { shapeOf, type Shape } from './glyphShapes';

const PERSIAN = /[پچژکگی]/;
const ARABIC = /\p{Script=Arabic}/u;
const [KEHEH, GAF] = [/^[ک\ufb8e-\ufb91]$/, /^[گ\ufb92-\ufb95]$/];

// In the letters' size.
const [DEEPEST, SHALLOWEST] = [-0.45, -0.15];
/** Of a yeh at a word's end, which is wider than it is high. Only seen and sad hang so, too, and end far fewer words. */
const LEAST_WIDE = 1.25;
const ON_LINE = 0.1;
const SAME_HEIGHT = 0.06;

/** Changes the model. */
export function readPersianLetters(
  pdf: PDFDocument,
  model: PageModel,
  runs: TextRun[],
  isUnknown: (glyph: Glyph) => boolean,
): void {
  const unknown = runs.filter(run => ARABIC.test(run.text) && run.glyphs.some(isUnknown));
  if (!unknown.length || !runs.some(({ text }) => PERSIAN.test(text))) return;
  const fonts = new Set(unknown.map(({ fontKey }) => fontKey));
  const owners = new Map<Glyph, TextRun>();
  const told = new Set<string>();
  for (const run of runs.filter(({ fontKey }) => fonts.has(fontKey))) {
    for (const glyph of run.glyphs) {
      const isLike = KEHEH.test(glyph.unicode) || GAF.test(glyph.unicode);
      const key = `${run.fontKey} ${glyph.code}`;
      if (isUnknown(glyph) || (isLike && !told.has(key))) owners.set(glyph, run);
      if (isLike) told.add(key);
    }
  }
  const shapes = new Map<string, Shape | undefined>();
  const keyOf = (glyph: Glyph) => `${owners.get(glyph)!.fontKey} ${glyph.code}`;
  visitDrawnGlyphs(pdf, model, [...owners.keys()], (glyph, font, gid) => {
    if (!shapes.has(keyOf(glyph))) shapes.set(keyOf(glyph), shapeOf(font, gid, statedSize(owners.get(glyph)!)));
  });
  const topsOf = (letter: RegExp, fontKey: string) =>
    [...owners].flatMap(([glyph, run]) => {
      const shape = run.fontKey === fontKey && letter.test(glyph.unicode) ? shapes.get(keyOf(glyph)) : undefined;
      return shape ? shape.bottom + shape.height : [];
    });
  const read = new Map<string, string>();
  for (const fontKey of fonts) {
    const [kehehs, gafs] = [topsOf(KEHEH, fontKey), topsOf(GAF, fontKey)];
    const hanging = [...owners].filter(
      ([glyph, run]) => run.fontKey === fontKey && isUnknown(glyph) && hangs(shapes.get(keyOf(glyph))),
    );
    const yeh = mostFrequent(hanging.map(([glyph]) => keyOf(glyph)));
    for (const [key, shape] of shapes) {
      if (!shape || !key.startsWith(`${fontKey} `)) continue;
      if (hangs(shape)) read.set(key, key === yeh ? 'ی' : '');
      else read.set(key, letterOf(shape, kehehs, gafs));
    }
  }
  for (const [glyph] of owners) if (isUnknown(glyph)) glyph.unicode = read.get(keyOf(glyph)) || glyph.unicode;
  retell(unknown);
}

const hangs = (shape: Shape | undefined) =>
  shape !== undefined && shape.bottom > DEEPEST && shape.bottom < SHALLOWEST && shape.width > LEAST_WIDE * shape.height;

function mostFrequent(keys: string[]): string | undefined {
  const counts = new Map<string, number>();
  for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1);
  return best([...counts], ([, count]) => count)?.[0];
}

function letterOf({ width, height, bottom }: Shape, kehehs: number[], gafs: number[]): string {
  const apart = (tops: number[]) => Math.min(...tops.map(top => Math.abs(top - bottom - height)));
  const [keheh, gaf] = [apart(kehehs), apart(gafs)];
  // An alef is as high.
  if (Math.abs(bottom) > ON_LINE || Math.min(keheh, gaf) > SAME_HEIGHT || 2 * width < height) return '';
  return keheh < gaf ? 'ک' : 'گ';
}
