// The accents that a page draws by themselves over its letters, as TeX does where its fonts have no whole "ä".
import type { Point } from '../../base/geometry';
import { clustersAsRead } from '../../paragraphs/lineText';
import type { PageParagraph } from '../../paragraphs/runs';

export interface DrawnAccent {
  code: number;
  /** The code of the letter below it. */
  under: number;
  /** From the letter's origin, in text sizes. */
  shift: Point;
}

/** By the key of `accented`. */
export type DrawnAccents = ReadonlyMap<string, DrawnAccent>;

const HAS_ACCENT = /[\u00c0-\u024f]/;
/** An accent takes the place of their dot. */
const DOTTED = /^[ij]$/;

/** The letter without its accent. Over capitals the same accent stands higher. */
export function accented(fontKey: string, letter: string): { plain: string; key: string } | undefined {
  const [plain = '', accent, more] = letter.normalize('NFD');
  if (!accent || more || DOTTED.test(plain)) return undefined;
  return { plain, key: `${fontKey} ${accent} ${/\p{Lu}/u.test(plain)}` };
}

export function drawnAccents(paragraphs: readonly PageParagraph[]): DrawnAccents {
  const accents = new Map<string, DrawnAccent>();
  // What runs at an angle is never retyped, nor does it tell how others are drawn.
  for (const { runs, direction, text } of paragraphs.flatMap(({ lines, turned }) => (turned ? [] : lines))) {
    if (!HAS_ACCENT.test(text)) continue;
    for (const { text: letter, run, glyphs } of clustersAsRead(runs, direction)) {
      const [under, over] = glyphs;
      const { plain, key } = accented(run.fontKey, letter) ?? {};
      if (!key || !over || glyphs.length > 2 || under!.glyph.unicode !== plain) continue;
      if (over.run.fontKey !== run.fontKey || over.run.userSize !== run.userSize) continue;
      const [from, to] = [under!.glyph.origin, over.glyph.origin];
      const shift: Point = [(to[0] - from[0]) / run.userSize, (to[1] - from[1]) / run.userSize];
      accents.set(key, { code: over.glyph.code, under: under!.glyph.code, shift });
    }
  }
  return accents;
}
