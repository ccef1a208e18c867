// Writes a line that has been laid out as content.
import { WITH_SIGNS_AROUND } from '../../../shared/text/indic';
import { fmt } from '../../content/syntax/numberText';
import type { FontUse, GlyphRun, LineLayout, PlacedGlyph } from './layoutLine';

/**
 * (x, y) is where the baseline begins. The glyphs are written from left to right, as most programs do, and the font has to tell their
 * letters: of a whole line that says how it reads, other readers turn the Arabic words around.
 */
export function drawLine({ runs, size }: LineLayout, x: number, y: number, fontName: (use: FontUse) => string): string {
  if (runs.length === 0) return '';
  const shown = runs.map(run => `/${fontName(run.font)} ${fmt(size)} Tf\n${showRun(run, x, y)}`);
  return `BT\n${shown.join('')}ET\n`;
}

/** Its glyphs may draw parts of several letters, and in another order: each word says how it reads. */
const isSyllable = ({ text }: PlacedGlyph) => text !== undefined && WITH_SIGNS_AROUND.test(text);

function showRun({ font, rtl, glyphs }: GlyphRun, x: number, y: number): string {
  const show = (glyph: PlacedGlyph, codes: string) => `1 0 0 1 ${fmt(x + glyph.x)} ${fmt(y + glyph.y)} Tm ${codes} Tj\n`;
  const isSimple = font.kind === 'simple';
  const codesOf = (shown: PlacedGlyph[]) =>
    isSimple ? literalString(shown) : `<${shown.map(({ code }) => fourDigits(code)).join('')}>`;
  if (font.kind !== 'unicode' && !font.shape && !rtl) return show(glyphs[0]!, codesOf(glyphs));
  if (glyphs.some(isSyllable)) {
    const spans = wordsIn(glyphs).map(word => {
      const shown = word.map(glyph => show(glyph, codesOf([glyph])));
      return `/Span <</ActualText ${unicodeString(word.map(({ text }) => text).join(''))}>> BDC\n${shown.join('')}EMC\n`;
    });
    return spans.join('');
  }
  return glyphs.map(glyph => show(glyph, codesOf([glyph]))).join('');
}

/** Readers see a blank behind a syllable whose last glyph is a sign without width. */
function wordsIn(glyphs: PlacedGlyph[]): PlacedGlyph[][] {
  const words: PlacedGlyph[][] = [];
  let isBlank: boolean | undefined;
  for (const glyph of glyphs) {
    const wasBlank = isBlank;
    if (glyph.text) isBlank = !glyph.text.trim();
    if (isBlank !== wasBlank) words.push([]);
    words.at(-1)!.push(glyph);
  }
  return words;
}

function literalString(glyphs: PlacedGlyph[]): string {
  const characters = glyphs.map(({ code }) =>
    code >= 32 && code <= 126 ? String.fromCharCode(code).replace(/[()\\]/, '\\$&') : `\\${code.toString(8).padStart(3, '0')}`,
  );
  return `(${characters.join('')})`;
}

function unicodeString(text: string): string {
  const units = text.split('').map(unit => fourDigits(unit.charCodeAt(0)));
  return `<FEFF${units.join('').toUpperCase()}>`;
}

const fourDigits = (value: number) => value.toString(16).padStart(4, '0');
