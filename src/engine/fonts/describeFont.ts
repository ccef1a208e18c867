// What a font's dictionaries say about it: names, style, heights, encoding and font program.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { attempt } from '../../mupdf/attempt';
import { latinBytes } from '../base/latinText';
import { entries, exactName, get, isPresent, latin, n, numbers, objectId, s, streamBytes } from '../base/pdfObjects';
import { standardMetrics } from './standardFonts';
import type { FontFile, FontInfo } from './types';

export const FLAGS = { fixedPitch: 1, serif: 2, symbolic: 4, italic: 64, forceBold: 262144 };
export const SUBSET_PREFIX = /^[A-Z]{6}\+/;
const DEFAULT_BOX = [0, -200, 1000, 800];
/** The lower and the upper edge that a Type3 font's glyph states before it is drawn. */
const GLYPH_EDGES = /^\s*(?:\S+\s+){3}(\S+)\s+\S+\s+(\S+)\s+d1\b/;

export interface FontDictionaries {
  font: PDFObject;
  subtype: string;
  /** Of a Type0 font; any other is its own. */
  descendant: PDFObject;
  descriptor: PDFObject;
  flags: number;
  /** A name, a dictionary or a CMap stream; and the text of the last. */
  encoding: PDFObject;
  cmapText: string;
  /** From the font's glyph space to thousandths of its size. Only a Type3 font has a glyph space of its own. */
  scale: { x: number; y: number };
}

export function fontDictionaries(font: PDFObject): FontDictionaries {
  const subtype = s(get(font, 'Subtype')) || 'Type1';
  const descendants = get(font, 'DescendantFonts');
  const descendant = subtype === 'Type0' && descendants.isArray() ? descendants.get(0) : font;
  const descriptor = get(isPresent(get(font, 'FontDescriptor')) ? font : descendant, 'FontDescriptor');
  const encoding = get(font, 'Encoding');
  const matrix = get(font, 'FontMatrix');
  const scaleAt = (index: number) => (subtype === 'Type3' && matrix.isArray() ? n(matrix.get(index), 0.001) * 1000 : 1);
  return {
    font,
    subtype,
    descendant,
    descriptor,
    flags: n(get(descriptor, 'Flags')),
    encoding,
    cmapText: latin(encoding),
    scale: { x: scaleAt(0), y: scaleAt(3) },
  };
}

const FEWEST_UNREAD = 3;

/** Some programs write names in the encoding of their system, where "ＭＳ明朝" isn't UTF-8. */
function fontName(object: PDFObject): string {
  const name = s(object);
  // An accent or two may be those of any encoding.
  if (name.split('\ufffd').length <= FEWEST_UNREAD) return name;
  const bytes = latinBytes(exactName(object));
  const readings = ['shift_jis', 'gbk', 'euc-kr'].map(encoding =>
    attempt(() => new TextDecoder(encoding, { fatal: true }).decode(bytes)),
  );
  // What is Chinese reads as these in Japanese.
  return readings.find(reading => reading && !/[\uff61-\uff9f]/.test(reading)) ?? name;
}

export function describeFont(dictionaries: FontDictionaries, key: string, resName: string): FontInfo {
  const { font, subtype, descendant, descriptor, flags, cmapText } = dictionaries;
  // A Type3 font, as browsers write for web fonts, is named only by its descriptor.
  const fullName =
    fontName(get(font, 'BaseFont')) || fontName(get(descendant, 'BaseFont')) || fontName(get(descriptor, 'FontName'));
  const baseName = fullName.replace(SUBSET_PREFIX, '') || 'Unknown';
  const program = fontFile(descriptor);
  const encoding = encodingName(dictionaries);
  return {
    key,
    objNum: objectId(font),
    resNames: [resName],
    baseName,
    subset: SUBSET_PREFIX.test(fullName),
    subtype,
    ...(subtype === 'Type0' && { cidSubtype: s(get(descendant, 'Subtype')) }),
    embedded: program !== undefined,
    ...(program && { fontFile: program }),
    bold: Boolean(flags & FLAGS.forceBold) || /bold/i.test(baseName),
    italic: Boolean(flags & FLAGS.italic) || /italic|oblique/i.test(baseName),
    serif: Boolean(flags & FLAGS.serif) || baseName.startsWith('Times'),
    fixedPitch: Boolean(flags & FLAGS.fixedPitch) || baseName.startsWith('Courier'),
    ...heights(dictionaries, baseName),
    ...(standardMetrics(baseName) && { standard14: baseName }),
    wmode: /(^|-)V$/.test(encoding) || /\/WMode\s+1(?!\d)/.test(cmapText) ? 1 : 0,
    encoding,
    hasToUnicode: get(font, 'ToUnicode').isStream(),
  };
}

function encodingName({ encoding, cmapText }: FontDictionaries): string {
  return (
    s(encoding) ||
    s(get(encoding, 'BaseEncoding')) ||
    /\/CMapName\s*\/([^\s()<>[\]{}/%]+)/.exec(cmapText)?.[1] ||
    'StandardEncoding'
  );
}

function heights({ font, descriptor, scale }: FontDictionaries, baseName: string): { ascent: number; descent: number } {
  const metrics = standardMetrics(baseName);
  const statedBox = [descriptor, font].map(owner => get(owner, 'FontBBox')).find(box => box.isArray());
  const [, statedBottom = DEFAULT_BOX[1]!, , statedTop = DEFAULT_BOX[3]!] = statedBox ? numbers(statedBox) : DEFAULT_BOX;
  const edges = (statedBottom >= 0 && edgesOfGlyphs(font)) || [statedBottom, statedTop];
  // Browsers draw the glyphs of such fonts upside down, and turn them over by the scale.
  const [bottom, top] = edges.map(edge => edge * scale.y).sort((a, b) => a - b) as [number, number];
  // Of such fonts, they write the height of capitals with either sign.
  const stated = (key: string) => Math.abs(n(get(descriptor, key)) * scale.y);
  // Many producers write zeros for heights that they don't know. A descent of 0 is believed only beside a real ascent.
  const believesDescent = get(descriptor, 'Descent').isNumber() && (stated('Descent') !== 0 || stated('Ascent') !== 0);
  // Some browsers and office programs write it without its minus sign, and Cairo as the number of 16 bits that it then is.
  const written = Math.abs(n(get(descriptor, 'Descent')));
  const descent = 0 - (written > 0x8000 ? 0x10000 - written : written) * scale.y;
  return {
    ascent: stated('Ascent') || stated('CapHeight') || (metrics?.ascender ?? top),
    descent: believesDescent ? descent : (metrics?.descender ?? bottom),
  };
}

/** Files printed by way of PostScript give a box above the baseline to Type3 fonts whose glyphs lie below it, on lines turned over. */
function edgesOfGlyphs(font: PDFObject): [bottom: number, top: number] | undefined {
  const edges = entries(get(font, 'CharProcs')).flatMap(
    ([, glyph]) => GLYPH_EDGES.exec(latin(glyph))?.slice(1).map(Number) ?? [],
  );
  const [bottom, top] = [Math.min(...edges), Math.max(...edges)];
  return bottom < top ? [bottom, top] : undefined;
}

export function fontFile(descriptor: PDFObject): FontFile | undefined {
  for (const kind of ['FontFile', 'FontFile2', 'FontFile3'] as const) {
    const program = get(descriptor, kind);
    if (!isPresent(program)) continue;
    const subtype = s(get(program, 'Subtype'));
    return { kind, ...(subtype && { subtype }), objNum: objectId(program) ?? 0 };
  }
  return undefined;
}

/** The bytes of the embedded font program, or null. */
export function getFontProgram(doc: PDFDocument, font: FontInfo): Uint8Array<ArrayBuffer> | null {
  if (!font.fontFile?.objNum) return null;
  return destroyAfter(doc.newIndirect(font.fontFile.objNum), program => (program.isStream() ? streamBytes(program) : null));
}
