// Shapes any stretch of an edit's text into runs of glyphs, and fits them to a width.
import type { TextDirection, TextStyle } from '../../../shared/text/paragraphs';
import type { FontChoice } from '../fonts/chooseFont';
import { widthOf, type ShapedGlyph, type ShapedText, type Shaper } from '../shaping/shape';
import type { Segment } from './segments';

export interface ShapedRun extends ShapedText {
  text: string;
  /** Where it begins in the whole text. */
  start: number;
  style: TextStyle;
  font: FontChoice;
  direction: TextDirection;
  /** Below 1 when its letters are drawn narrower. Its glyphs' measures have that in them. */
  widthScale: number;
}

export const widthOfRuns = (runs: readonly ShapedRun[]) => runs.reduce((sum, run) => sum + run.width, 0);

/** Answers the runs of a range, in logical order. */
export function rangeShaper(shaper: Shaper, segments: readonly Segment[]): (start: number, end: number) => ShapedRun[] {
  const shaped = new Map<string, ShapedRun>();
  function shapePart({ text: whole, start: offset, style, font, level }: Segment, start: number, end: number): ShapedRun {
    const text = whole.slice(start - offset, end - offset);
    const direction = level % 2 ? 'rtl' : 'ltr';
    const { glyphs, width } = shaper.shape(font.program, text, style.size, direction, style.charSpacing);
    if (glyphs.some(glyph => glyph.gid === 0))
      throw new Error(`The chosen font does not have all the letters of "${text}". Choose another font.`);
    return { text, start, style, font, direction, glyphs, width, widthScale: 1 };
  }
  return (from, to) =>
    segments.flatMap(segment => {
      const start = Math.max(from, segment.start);
      const end = Math.min(to, segment.start + segment.text.length);
      if (start >= end) return [];
      const key = `${start}-${end}`;
      if (!shaped.has(key)) shaped.set(key, shapePart(segment, start, end));
      return shaped.get(key)!;
    });
}

/** `extraAt` is asked for each space, by its offset in the whole text. */
export function withSpacesWidened(runs: readonly ShapedRun[], extraAt: (offset: number) => number): ShapedRun[] {
  return runs.map(run => {
    const glyphs = run.glyphs.map(glyph =>
      run.text[glyph.cluster] === ' ' ? { ...glyph, advance: glyph.advance + extraAt(run.start + glyph.cluster) } : glyph,
    );
    return { ...run, glyphs, width: widthOf(glyphs) };
  });
}

export function condensed(runs: readonly ShapedRun[], widthScale: number): ShapedRun[] {
  return runs.map(run => ({ ...run, widthScale, width: run.width * widthScale, glyphs: scaledGlyphs(run.glyphs, widthScale) }));
}

export function scaledGlyphs(glyphs: readonly ShapedGlyph[], factor: number): ShapedGlyph[] {
  return glyphs.map(glyph => ({ ...glyph, dx: glyph.dx * factor, advance: glyph.advance * factor }));
}
