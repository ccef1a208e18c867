// Reads joined letters that a file tells as one letter or sign, or not at all: "benefts", "hcps://" and "Mar"na" for "benefits", "https://" and
// "Marina". They look like their letters side by side, which the same font mostly has, or another part of it.
import type { Font, PDFDocument } from 'mupdf';
import { mupdf } from '../../mupdf/library';
import { groupBy, neighbours } from '../base/groups';
import { best } from '../base/numbers';
import type { Glyph, PageModel, TextRun } from '../content/model';
import { statedSize, visitDrawnGlyphs } from './drawnGlyphs';
import { difference, shapeOf } from './glyphShapes';

const LIGATURES = ['ff', 'fi', 'fl', 'ffi', 'ffl', 'ft', 'fft', 'fj', 'tt', 'ti', 'tti', 'tf', 'Th', 'ct', 'st'];
const LETTER = new RegExp(`^[${LIGATURES.join('')}]$`);
const UNTOLD = /^[\0-\x08\x0b-\x1f\x7f-\x9f\ufffd\ufffe\ue000-\uf8ff]$/;
const SIGN = /^["!#$%]$/;
const SMALL = /^\p{Ll}/u;
/** Than the narrowest glyph that the font calls the same. */
const MUCH_WIDER = 1.3;
/** True ones differ by up to 0.19 from their letters, with the difference of the widths, and other glyphs by more than 0.25. */
const MOST_DIFFERENT = 0.23;
/** An "fi" without its dot looks more like "ti" than like "fi", though not as much as a real one. */
const MOST_DIFFERENT_TI = 0.15;

/** Nothing but a vowel follows on "fl", which looks nearly like "fi". */
const CONSONANT = /^[b-df-hj-np-tv-xz]/;

/** Those that were read here. */
export const joinedLetters = new WeakSet<Glyph>();

interface Placed {
  glyph: Glyph;
  run: TextRun;
}

/** Without the names of its parts, as in "ABCDEF+AdvOT1234+fb". */
const familyOf = (model: PageModel, { fontKey }: TextRun) =>
  (model.fonts.get(fontKey)?.baseName ?? fontKey).replace(/^[A-Z]{6}\+/, '').replace(/(\+\w\w|-Identity-H)$/, '');

const styleless = (family: string) => family.replace(/[-,].*/, '');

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
  const doubtful = doubtfulGlyphs(all);
  if (!doubtful.length) return;
  const isDoubtful = new Set(doubtful.map(({ glyph }) => glyph));
  const families = new Set(doubtful.map(({ run }) => styleless(familyOf(model, run))));
  const kin = all.filter(
    ({ glyph, run }) => !isDoubtful.has(glyph) && LETTER.test(glyph.unicode) && families.has(styleless(familyOf(model, run))),
  );
  const runOf = new Map([...kin, ...doubtful].map(({ glyph, run }) => [glyph, run] as const));
  const nextOf = new Map(neighbours(all).map(([{ glyph }, next]) => [glyph, next.glyph.unicode] as const));
  const held = new Map<number, Font>();
  const done = new Set<Glyph[]>();
  /** For each part of a font, how often each letter is drawn with which glyph. */
  const parts = new Map<string, { family: string; font: number; counts: Map<string, Map<number, number>> }>();
  const wanted = new Map<string, { glyphs: Glyph[]; font: number; gid: number; run: TextRun }>();
  try {
    visitDrawnGlyphs(pdf, model, [...runOf.keys()], (glyph, font, gid, unicode) => {
      const run = runOf.get(glyph)!;
      const { pointer } = font as unknown as { pointer: number };
      if (!held.has(pointer)) held.set(pointer, new mupdf.Font(pointer as never));
      if (isDoubtful.has(glyph)) {
        const key = `${run.fontKey} ${gid}`;
        const others = wanted.get(key);
        if (others) others.glyphs.push(glyph);
        else wanted.set(key, { glyphs: [glyph], font: pointer, gid, run });
      } else if (String.fromCodePoint(Math.max(unicode, 0)) === glyph.unicode) {
        const part = parts.get(run.fontKey) ?? {
          family: familyOf(model, run),
          font: pointer,
          counts: new Map<string, Map<number, number>>(),
        };
        parts.set(run.fontKey, part);
        const counts = part.counts.get(glyph.unicode) ?? new Map<number, number>();
        part.counts.set(glyph.unicode, counts.set(gid, (counts.get(gid) ?? 0) + 1));
      }
    });
    const read = [...wanted.values()].flatMap(one => {
      const { glyphs, font, gid, run } = one;
      const size = statedSize(run);
      const shape = shapeOf(held.get(font)!, gid, size);
      if (!shape) return [];
      const width = held.get(font)!.advanceGlyph(gid);
      const [family, style] = [familyOf(model, run), styleless(familyOf(model, run))];
      const own = [...parts.entries()]
        .map(([key, part]) => ({ ...part, rank: key === run.fontKey ? 0 : part.family === family ? 1 : 2 }))
        .filter(({ rank, family: other }) => rank < 2 || styleless(other) === style)
        .sort((a, b) => a.rank - b.rank);
      const isFi = glyphs.some(glyph => CONSONANT.test(nextOf.get(glyph) ?? ''));
      const readings = LIGATURES.flatMap(text => {
        const part = own.find(({ counts }) => [...text].every(letter => counts.has(letter)));
        if (!part || (isFi && text.endsWith('l'))) return [];
        const gids = Array.from(text, letter => best(part.counts.get(letter)!, ([, count]) => count)![0]);
        const face = held.get(part.font)!;
        const joined = shapeOf(face, gids, size);
        const advance = gids.reduce((sum, one) => sum + face.advanceGlyph(one), 0);
        return joined ? [{ ...one, text, unlikeness: difference(shape, joined) + Math.abs(advance - width) }] : [];
      });
      return readings.filter(({ text, unlikeness }) => unlikeness <= (text === 'ti' ? MOST_DIFFERENT_TI : MOST_DIFFERENT));
    });
    // A font has one glyph for each: "fi" and "fl" look nearly alike.
    const taken = new Set<string>();
    for (const { glyphs, run, text } of read.sort((a, b) => a.unlikeness - b.unlikeness)) {
      const key = `${run.fontKey} ${text}`;
      if (taken.has(key) || done.has(glyphs)) continue;
      taken.add(key);
      done.add(glyphs);
      for (const glyph of glyphs) {
        glyph.unicode = text;
        joinedLetters.add(glyph);
      }
    }
  } finally {
    for (const font of held.values()) font.destroy();
  }
  for (const { run } of groupBy(doubtful, one => one.run).map(group => group[0]!))
    run.text = run.glyphs.map(({ unicode }) => unicode).join('');
}
