// Reads joined letters for which a page's fonts give one letter or sign, or none at all, and which their maps can't tell either:
// "benefts", "hcps://" and "Mar"na" for "benefits", "https://" and "Marina".
import type { PDFDocument } from 'mupdf';
import { neighbours } from '../base/groups';
import type { Glyph, PageModel, TextRun } from '../content/model';
import { retell } from '../paragraphs/runs';
import { keepFonts, statedSize, visitDrawnGlyphs } from './drawnGlyphs';
import { alphabetOf, CONSONANT, familyOf, JOINED_LETTERS, JoinedShapes, type FontGlyph } from './joinedShapes';

const UNTOLD = /^[\0-\x08\x0b-\x1f\x7f-\x9f\ufffd\ufffe\ue000-\uf8ff]$/;
const SIGN = /^["!#$%]$/;
const SMALL = /^\p{Ll}/u;
/** Than the narrowest glyph that the font calls the same. */
const MUCH_WIDER = 1.3;

/** Those that were read here. */
export const joinedLetters = new WeakSet<Glyph>();

interface Placed {
  glyph: Glyph;
  run: TextRun;
}

function doubtfulGlyphs(all: Placed[]): Placed[] {
  const widths = new Map<string, Map<number, number>>();
  for (const { glyph, run } of all) {
    if (!/^\p{L}$/u.test(glyph.unicode)) continue;
    const key = `${run.fontKey} ${glyph.unicode}`;
    const codes = widths.get(key) ?? new Map<number, number>();
    widths.set(key, codes);
    codes.set(glyph.code, Math.min(codes.get(glyph.code) ?? Infinity, Math.abs(glyph.advance / run.size)));
  }
  const isWide = ({ glyph, run }: Placed) => {
    const codes = widths.get(`${run.fontKey} ${glyph.unicode}`);
    return codes !== undefined && codes.size > 1 && codes.get(glyph.code)! > MUCH_WIDER * Math.min(...codes.values());
  };
  const isSmall = (at: number) => SMALL.test(all[at]?.glyph.unicode ?? '');
  return all.filter((one, at) => {
    const { unicode } = one.glyph;
    if (UNTOLD.test(unicode)) return isSmall(at - 1) || isSmall(at + 1);
    return SIGN.test(unicode) ? isSmall(at - 1) && isSmall(at + 1) : isWide(one);
  });
}

/** Changes the model. */
export function readJoinedLetters(pdf: PDFDocument, model: PageModel, runs: TextRun[]): void {
  const all = runs.flatMap(run => run.glyphs.map(glyph => ({ glyph, run })));
  const doubtful = new Map(doubtfulGlyphs(all).map(({ glyph, run }) => [glyph, run]));
  if (!doubtful.size) return;
  const nextOf = new Map(neighbours(all).map(([{ glyph }, next]) => [glyph, next.glyph.unicode]));
  const nameOf = ({ fontKey }: TextRun) => model.fonts.get(fontKey)?.baseName ?? fontKey;
  const families = new Set(Array.from(doubtful.values(), run => familyOf(nameOf(run))));
  const single = all.filter(({ glyph }) => !doubtful.has(glyph) && JOINED_LETTERS.has(glyph.unicode));
  const kin = new Map(single.filter(({ run }) => families.has(familyOf(nameOf(run)))).map(({ glyph, run }) => [glyph, run]));

  const fonts = new Map<string, { name: string; letters: Map<string, FontGlyph> }>();
  const shown = new Map<string, { glyphs: Glyph[]; drawn: FontGlyph; run: TextRun }>();
  keepFonts(keep => {
    visitDrawnGlyphs(pdf, model, [...kin.keys(), ...doubtful.keys()], (glyph, face, gid, unicode) => {
      const font = keep(face);
      const run = doubtful.get(glyph);
      if (run) {
        const key = `${run.fontKey} ${gid}`;
        const same = shown.get(key) ?? { glyphs: [], drawn: { font, gid }, run };
        shown.set(key, same);
        same.glyphs.push(glyph);
      } else if (String.fromCodePoint(Math.max(unicode, 0)) === glyph.unicode) {
        const { fontKey } = kin.get(glyph)!;
        const own = fonts.get(fontKey) ?? { name: nameOf(kin.get(glyph)!), letters: new Map<string, FontGlyph>() };
        fonts.set(fontKey, own);
        if (!own.letters.has(glyph.unicode)) own.letters.set(glyph.unicode, { font, gid });
      }
    });
    for (const { glyphs, drawn, run } of shown.values()) {
      const own = fonts.get(run.fontKey) ?? { name: nameOf(run), letters: new Map<string, FontGlyph>() };
      const { letters, isOfOtherWeight } = alphabetOf([own, ...[...fonts.values()].filter(other => other !== own)]);
      const isBeforeConsonant = glyphs.some(glyph => CONSONANT.test(nextOf.get(glyph) ?? ''));
      const mayBe = (joined: string) => !isBeforeConsonant || !joined.endsWith('l');
      const text = new JoinedShapes(letters, isOfOtherWeight, statedSize(run)).read(drawn, mayBe);
      if (!text) continue;
      for (const glyph of glyphs) {
        glyph.unicode = text;
        joinedLetters.add(glyph);
      }
    }
  });
  retell(new Set(doubtful.values()));
}
