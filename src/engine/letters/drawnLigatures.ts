// Reads joined letters for which a font gives no character, such as the "tt" of "http", where they look like their letters side by side.
import type { PDFDocument } from 'mupdf';
import type { Glyph, PageModel, TextRun } from '../content/model';
import { statedSize, visitDrawnGlyphs } from './drawnGlyphs';
import { difference, shapeOf } from './glyphShapes';

const LIGATURES = ['ff', 'fi', 'fl', 'ffi', 'ffl', 'ft', 'fft', 'fj', 'tt', 'ti', 'tti', 'tf', 'Th', 'ct', 'st'];
const LETTER = new RegExp(`^[${LIGATURES.join('')}]$`);
/** Other signs differ by more than 0.25 from all of them. */
const MOST_DIFFERENT = 0.1;
/** Of how much it differs from the next one: "fi" and "fl" are nearly alike, and so are "fi" and "ti" in some fonts. */
const MUCH_NEARER = 0.6;

/** Of the glyphs that `isUnread` names. Changes them. */
export function readDrawnLigatures(
  pdf: PDFDocument,
  model: PageModel,
  runs: TextRun[],
  isUnread: (glyph: Glyph) => boolean,
): void {
  const owners = new Map(runs.flatMap(run => run.glyphs.filter(isUnread).map(glyph => [glyph, run] as const)));
  if (!owners.size) return;
  const fonts = new Map([...owners.values()].map(({ fontKey }) => [fontKey, new Map<string, number>()]));
  const kin = runs.filter(({ fontKey }) => fonts.has(fontKey));
  const letters = new Map(
    kin.flatMap(run => run.glyphs.filter(({ unicode }) => LETTER.test(unicode)).map(glyph => [glyph, run.fontKey] as const)),
  );
  visitDrawnGlyphs(pdf, model, [...letters.keys()], (glyph, _, gid) => fonts.get(letters.get(glyph)!)!.set(glyph.unicode, gid));

  const read = new Map<string, string | undefined>();
  visitDrawnGlyphs(pdf, model, [...owners.keys()], (glyph, font, gid) => {
    const run = owners.get(glyph)!;
    const known = fonts.get(run.fontKey)!;
    const key = `${run.fontKey} ${gid}`;
    function ligatureOf(): string | undefined {
      const size = statedSize(run);
      const shape = shapeOf(font, gid, size);
      const drawable = LIGATURES.filter(text => [...text].every(letter => known.has(letter)));
      const [nearest, next] = drawable
        .map(text => ({
          text,
          joined: shapeOf(
            font,
            Array.from(text, letter => known.get(letter)!),
            size,
          ),
        }))
        .map(({ text, joined }) => ({ text, unlikeness: shape && joined ? difference(shape, joined) : Infinity }))
        .sort((a, b) => a.unlikeness - b.unlikeness);
      const isSure = nearest && nearest.unlikeness <= Math.min(MOST_DIFFERENT, MUCH_NEARER * (next?.unlikeness ?? Infinity));
      return isSure ? nearest.text : undefined;
    }
    if (!read.has(key)) read.set(key, ligatureOf());
    glyph.unicode = read.get(key) ?? glyph.unicode;
  });
  for (const run of new Set(owners.values())) run.text = run.glyphs.map(({ unicode }) => unicode).join('');
}
