// Writes a line that has been laid out as content.
import { INDIC } from '../../../shared/text/indic';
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

/** Its glyph may draw parts of other letters too, so that the font can't tell them: each syllable says how it reads. */
export const isIndic = ({ text }: PlacedGlyph) => text !== undefined && INDIC.test(text);

function showRun({ font, rtl, glyphs }: GlyphRun, x: number, y: number): string {
  const show = (glyph: PlacedGlyph, codes: string) => `1 0 0 1 ${fmt(x + glyph.x)} ${fmt(y + glyph.y)} Tm ${codes} Tj\n`;
  const isSimple = font.kind === 'simple';
  const codesOf = (shown: PlacedGlyph[]) =>
    isSimple ? literalString(shown) : `<${shown.map(({ code }) => fourDigits(code)).join('')}>`;
  if (font.kind !== 'unicode' && !font.shape && !rtl) return show(glyphs[0]!, codesOf(glyphs));
  if (glyphs.some(isIndic)) {
    const shown = glyphs.map((glyph, at) => {
      const start = glyph.text ? `${at ? 'EMC\n' : ''}/Span <</ActualText ${unicodeString(glyph.text)}>> BDC\n` : '';
      return start + show(glyph, codesOf([glyph]));
    });
    return `${shown.join('')}EMC\n`;
  }
  return glyphs.map(glyph => show(glyph, codesOf([glyph]))).join('');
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
