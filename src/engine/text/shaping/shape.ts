// Turns text into positioned glyphs with HarfBuzz, which is loaded at the first use.
import type * as HarfBuzz from 'harfbuzzjs';
import type { TextDirection } from '../../../shared/text/paragraphs';
import { ARABIC, ARABIC_OR_HEBREW } from '../../base/scripts';
import { LIGATURES } from '../../resources/nameGlyphs';
import { isOpenType } from '../../../shared/text/readFont';

/** Lengths are points. */
export interface ShapedGlyph {
  /** 0 for a letter that the font lacks. */
  gid: number;
  /** Where in the text the characters that it draws begin, in UTF-16 units. */
  cluster: number;
  advance: number;
  dx: number;
  dy: number;
  /** The characters that it stands for by itself. None where only several glyphs together, or several characters, make sense. */
  reads?: string;
}

export interface ShapedText {
  /** From left to right. */
  glyphs: ShapedGlyph[];
  width: number;
}

interface Face {
  font: HarfBuzz.Font;
  unitsPerEm: number;
}

const FACES_KEPT = 12;
const NAMED_LIGATURES = [0xfb00, 0xfb01, 0xfb02, 0xfb03, 0xfb04];
/** Such as the half-space of Persian. */
const JOINER = /^[\u200c\u200d]$/;
const MARK = /^\p{M}/u;
const NON_PAINTING = /[\n\r\t\u200b-\u200f\u202a-\u202e\u2060\u2066-\u2069\ufeff]/g;

/** Many fonts have no hyphen but the keyboard's, and a soft one that a page shows would be shaped as nothing. */
const asDrawn = (text: string) => text.replaceAll('\t', ' ').replace(/[\u00ad\u2010\u2011]/g, '-');

export const widthOf = (glyphs: readonly ShapedGlyph[]) => glyphs.reduce((sum, glyph) => sum + glyph.advance, 0);

export class Shaper {
  /** By the program's array, not by its bytes; the least recently used first. Only the garbage collector can free a face. */
  private readonly faces = new Map<Uint8Array, Face>();
  private readonly buffer: HarfBuzz.Buffer;

  constructor(private readonly harfBuzz: typeof HarfBuzz) {
    this.buffer = new harfBuzz.Buffer();
  }

  /** `charSpacing` is added once to each cluster. */
  shape(program: Uint8Array, text: string, size: number, direction: TextDirection, charSpacing = 0): ShapedText {
    const face = this.faceFor(program);
    const drawn = asDrawn(text);
    this.shapeIntoBuffer(face, drawn, direction);
    if (this.hasNamelessLigature(face, drawn)) this.shapeIntoBuffer(face, drawn, direction, ['-liga', '-dlig']);

    const scale = size / face.unitsPerEm;
    const infos = this.buffer.getGlyphInfos();
    const reads = lettersOfGlyphs(face, text, infos, direction);
    const glyphs = this.buffer.getGlyphPositions().map(({ xAdvance, xOffset, yOffset }, index) => {
      const { codepoint, cluster } = infos[index]!;
      const spacing = infos[index + 1]?.cluster === cluster ? 0 : charSpacing;
      const place = { advance: xAdvance * scale + spacing, dx: xOffset * scale, dy: yOffset * scale };
      if (!JOINER.test(reads[index] ?? '')) return { gid: codepoint, cluster, ...place, reads: reads[index] };
      // HarfBuzz takes the glyph of the space, and as that readers would read it.
      const own = emptyGlyph(face);
      return { gid: own ?? codepoint, cluster, ...place, reads: own === undefined ? undefined : reads[index] };
    });
    return { glyphs, width: widthOf(glyphs) };
  }

  /** Whether the program can draw every letter of the text. */
  supports(program: Uint8Array, text: string): boolean {
    if (!isOpenType(program)) return false;
    const { font } = this.faceFor(program);
    const painted = asDrawn(text.replace(NON_PAINTING, ''));
    // For a space of any kind that the font lacks, HarfBuzz takes the plain one and gives it the right width.
    const needed = new Set(painted.replace(/\p{Zs}/gu, ' '));
    if (![...needed].every(character => font.nominalGlyph(character.codePointAt(0)!))) return false;
    return this.shape(program, painted, 12, ARABIC_OR_HEBREW.test(text) ? 'rtl' : 'ltr').glyphs.every(({ gid }) => gid !== 0);
  }

  /** False when a letter has no outline, or doesn't join, as in a subset that kept the whole font's character map. */
  drawsEveryLetter(program: Uint8Array, text: string): boolean {
    const { font } = this.faceFor(program);
    const [last, first] = ARABIC.test(text) ? this.shape(program, '\u0628\u0628', 12, 'rtl').glyphs : [];
    if (first && first.gid === last!.gid) return false;
    return [...new Set(asDrawn(text).match(/[\p{L}\p{N}\p{P}\p{S}]/gu))].every(character => {
      const gid = font.nominalGlyph(character.codePointAt(0)!);
      return gid !== undefined && Boolean(font.glyphExtents(gid)?.width);
    });
  }

  /** How far the glyph's ink reaches below and above the baseline, in font sizes. */
  reach(program: Uint8Array, glyph: number): [below: number, above: number] {
    const { font, unitsPerEm } = this.faceFor(program);
    const { yBearing = 0, height = 0 } = font.glyphExtents(glyph) ?? {};
    return [-(yBearing + height) / unitsPerEm, yBearing / unitsPerEm];
  }

  private shapeIntoBuffer({ font }: Face, text: string, direction: TextDirection, features: string[] = []): void {
    const { buffer, harfBuzz } = this;
    buffer.reset();
    buffer.addText(text);
    buffer.guessSegmentProperties();
    buffer.setDirection(direction === 'rtl' ? harfBuzz.Direction.RTL : harfBuzz.Direction.LTR);
    harfBuzz.shape(
      font,
      buffer,
      // Nobody tells the text's language, and readers could not name the forms that are special to one.
      ['-locl', ...features].map(feature => harfBuzz.Feature.fromString(feature)!),
    );
  }

  /** Such as "ti", which has no character. Readers that go by a glyph's character would lose both its letters. */
  private hasNamelessLigature({ font }: Face, text: string): boolean {
    if (this.buffer.getLength() >= text.length) return false;
    const named = NAMED_LIGATURES.map(codePoint => font.nominalGlyph(codePoint));
    return this.buffer
      .getGlyphInfos()
      .some(
        ({ codepoint: gid, cluster }, index, infos) =>
          /^[a-z]{2}/i.test(text.slice(cluster, infos[index + 1]?.cluster)) && !named.includes(gid),
      );
  }

  private faceFor(program: Uint8Array): Face {
    const face = this.faces.get(program) ?? this.openFace(program);
    this.faces.delete(program);
    this.faces.set(program, face);
    if (this.faces.size > FACES_KEPT) this.faces.delete(this.faces.keys().next().value!);
    return face;
  }

  private openFace(program: Uint8Array): Face {
    const face = new this.harfBuzz.Face(new this.harfBuzz.Blob(program), 0);
    return { font: new this.harfBuzz.Font(face), unitsPerEm: face.upem };
  }
}

/** That of the zero-width space, which nobody types. Many fonts draw a stroke for a joiner itself. */
function emptyGlyph({ font }: Face): number | undefined {
  const glyph = font.nominalGlyph(0x200b);
  return glyph && !font.glyphExtents(glyph)?.width ? glyph : undefined;
}

/** By glyph: a letter and its vowel signs are one cluster, and so are the letters of a ligature. */
function lettersOfGlyphs(
  { font }: Face,
  text: string,
  infos: HarfBuzz.GlyphInfo[],
  direction: TextDirection,
): (string | undefined)[] {
  const starts = [...new Set(infos.map(({ cluster }) => cluster)), text.length].sort((a, b) => a - b);
  const reads: (string | undefined)[] = [];
  for (let from = 0, to; from < infos.length; from = to) {
    const { cluster } = infos[from]!;
    for (to = from + 1; infos[to]?.cluster === cluster;) to++;
    const letters = [...text.slice(cluster, starts[starts.indexOf(cluster) + 1])];
    const nameless: number[] = [];
    for (let at = from; at < to; at++) {
      const own = letters.findIndex(letter => font.nominalGlyph(letter.codePointAt(0)!) === infos[at]!.codepoint);
      if (own < 0) nameless.push(at);
      else reads[at] = letters.splice(own, 1)[0];
    }
    // The others have taken a shape, or are drawn as one.
    const joined = [letters.filter(letter => !MARK.test(letter)), letters.filter(letter => MARK.test(letter))]
      .map(part => part.join(''))
      .filter(part => part);
    const parts = nameless.length === letters.length ? letters : joined;
    if (parts.length !== nameless.length) continue;
    if (direction === 'rtl') nameless.reverse();
    parts.forEach((part, index) => {
      reads[nameless[index]!] = LIGATURES.has(part) || [...part].length === 1 || MARK.test(part) ? part : undefined;
    });
  }
  return reads;
}

let shaper: Shaper | undefined;

/** One for the worker. */
export async function loadShaper(): Promise<Shaper> {
  const harfBuzz = await import('harfbuzzjs').catch(cause => {
    throw new Error('A font that comes with this app could not be loaded.', { cause });
  });
  return (shaper ??= new Shaper(harfBuzz));
}
