// Lays out one line of a stamp or a form field: fonts, the order of mixed directions, and the place of every glyph.
import type { Font } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import { standardCode, UNSEEN_LETTER } from '../../../shared/standardLetters';
import { WITH_SIGNS_AROUND } from '../../../shared/text/indic';
import type { TextDirection } from '../../../shared/text/paragraphs';
import type { Bidi } from './bidi';
import type { ShapedGlyph, Shaper } from './shape';

/** In text sizes, from the baseline to the top of a capital and to the bottom of a "g"; Arabic has marks above and below. */
const LATIN_HEIGHTS = { ascent: 0.75, descent: 0.22 };
const ARABIC_HEIGHTS = { ascent: 0.9, descent: 0.45 };
const EMPTY_HEIGHTS = { ascent: 0.8, descent: 0.25 };
/** Word's, at which no line ends. Many fonts lack them, and some draw them as another sign. */
const UNUSUAL_HYPHEN = /[\u2010\u2011]/;
const LETTER = /\p{L}/u;
/** Letters that change with their neighbours, or stand on them. Others are written in one piece, which every reader can search. */
export const NEEDS_SHAPING = /[\p{M}\p{Script=Arabic}\p{Script=Hebrew}]/u;

/** Nothing for what only guides lines and directions. */
export function drawnAs(character: string): string {
  if (UNSEEN_LETTER.test(character)) return '';
  return UNUSUAL_HYPHEN.test(character) ? '-' : character;
}

export interface FontUse {
  /** Written into the font's object, to find it again. */
  tag: string;
  /** Its codes: Latin characters of one byte, glyph ids, or UTF-16 units. */
  kind: 'simple' | 'cid' | 'unicode';
  font: Font;
  /** Only for a font program. The glyphs come from left to right. */
  shape?: (text: string, size: number, direction: TextDirection) => ShapedGlyph[];
  /** How far a glyph reaches below and above the baseline, in font sizes. Only for a font program. */
  reach?: (glyph: number) => [below: number, above: number];
  /** Where they are others than those of Latin letters. */
  heights?: typeof ARABIC_HEIGHTS;
}

export interface LineFonts {
  bidi: Bidi;
  fontFor(character: string): FontUse;
}

export interface LineStyle {
  size: number;
  direction?: TextDirection | 'auto';
}

export interface PlacedGlyph {
  /** What its font's `kind` takes. */
  code: number;
  /** From the start of the line's baseline. */
  x: number;
  y: number;
  /** What a shaped glyph stands for: empty for the further glyphs of one letter. */
  text?: string;
  /** What it draws of that, where this can be told. */
  reads?: string;
}

export interface GlyphRun {
  font: FontUse;
  rtl: boolean;
  /** From left to right. */
  glyphs: PlacedGlyph[];
}

/** Lengths are points. */
export interface LineLayout {
  runs: GlyphRun[];
  size: number;
  width: number;
  ascent: number;
  descent: number;
}

/** Neighbours of one font and direction, from left to right. */
type Group = Omit<GlyphRun, 'glyphs'> & { characters: string[] };

/** The caller destroys its `font`. */
export function shapedFont(tag: string, family: string, program: Uint8Array, shaper: Shaper): FontUse {
  return {
    tag,
    kind: 'cid',
    font: destroyAfter(new mupdf.Buffer(program), buffer => new mupdf.Font(family, buffer)),
    shape: (text, size, direction) => shaper.shape(program, text, size, direction).glyphs,
    reach: glyph => shaper.reach(program, glyph),
    heights: ARABIC_HEIGHTS,
  };
}

export function layoutLine(fonts: LineFonts, text: string, style: LineStyle): LineLayout {
  const { size } = style;
  let pen = 0;
  const runs = groupsOf(fonts, text, style).map((group): GlyphRun => {
    const glyphs = glyphsOf(fonts.bidi, group, size).map(({ code, dx, dy, advance, text: own, reads }) => {
      const x = pen + dx;
      pen += advance;
      return { code, x, y: dy, text: own, reads };
    });
    return { font: group.font, rtl: group.rtl, glyphs };
  });
  const usual = text ? LATIN_HEIGHTS : EMPTY_HEIGHTS;
  const { ascent, descent } = runs.find(run => run.font.heights)?.font.heights ?? usual;
  return { runs, size, width: pen, ascent: ascent * size, descent: descent * size };
}

function groupsOf(fonts: LineFonts, text: string, style: LineStyle): Group[] {
  if (!text) return [];
  const { levels, visualOrder } = fonts.bidi.analyse(text, style.direction === 'auto' ? undefined : style.direction);
  const characters = new Map([...text.matchAll(/./gsu)].map(match => [match.index, match[0]]));
  const groups: Group[] = [];
  /** A run is shaped as the script of its first letter asks. */
  let lastScript: boolean | undefined;
  for (const position of visualOrder(0, text.length)) {
    const shown = drawnAs(characters.get(position) ?? '');
    if (!shown) continue;
    const rtl = levels[position]! % 2 === 1;
    const font = (rtl && sameFontFor(shown, groups.at(-1))) || fonts.fontFor(shown);
    const script: boolean | undefined = LETTER.test(shown) ? WITH_SIGNS_AROUND.test(shown) : lastScript;
    const isOfOneScript = lastScript === undefined || script === lastScript;
    lastScript = script;
    if (groups.at(-1)?.font !== font || groups.at(-1)?.rtl !== rtl || !isOfOneScript) groups.push({ font, rtl, characters: [] });
    groups.at(-1)!.characters.push(shown);
  }
  return groups;
}

/** Of Arabic words with blanks or stops of another font between them, other readers turn the order around. */
function sameFontFor(character: string, left: Group | undefined): FontUse | undefined {
  const isBetweenWords = left?.rtl && !/[\p{L}\p{M}]/u.test(character);
  return isBetweenWords && left.font.font.encodeCharacter(character.codePointAt(0)!) > 0 ? left.font : undefined;
}

function glyphsOf(bidi: Bidi, { font: { font, kind, shape }, rtl, characters }: Group, size: number) {
  if (shape) {
    const text = (rtl ? characters.toReversed() : characters).join('');
    const glyphs = shape(text, size, rtl ? 'rtl' : 'ltr');
    const starts = [...new Set(glyphs.map(({ cluster }) => cluster)), text.length].sort((a, b) => a - b);
    return glyphs.map((glyph, index) => {
      const ofLetter = glyphs.filter(({ cluster }) => cluster === glyph.cluster);
      const whole = text.slice(glyph.cluster, starts[starts.indexOf(glyph.cluster) + 1]);
      // Of several letters that became one shape, that tells what the other glyphs don't.
      const untold = ofLetter.reduce((left, { reads = '' }) => left.replace(reads, ''), whole);
      const reads = glyph.reads ?? (ofLetter.find(other => !other.reads) === glyph ? untold : undefined);
      return { ...glyph, code: glyph.gid, text: ofLetter[0] === glyph ? whole : '', reads };
    });
  }
  return characters.map(character => {
    const codePoint = (rtl ? bidi.mirror(character) : character).codePointAt(0)!;
    const gid = font.encodeCharacter(codePoint);
    const code = { cid: gid, simple: standardCode(codePoint), unicode: codePoint }[kind];
    return { code, dx: 0, dy: 0, text: undefined, reads: undefined, advance: font.advanceGlyph(gid) * size };
  });
}
