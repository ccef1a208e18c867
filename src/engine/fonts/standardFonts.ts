// The metrics and encodings of the fourteen standard fonts, each unpacked when it is first needed.
// The package's data is read directly: its own code unpacks at import, with a second inflater, in every worker's start.
import packedEncodings from '@pdf-lib/standard-fonts/es/all-encodings.compressed.json';
import courier from '@pdf-lib/standard-fonts/es/Courier.compressed.json';
import courierBold from '@pdf-lib/standard-fonts/es/Courier-Bold.compressed.json';
import courierBoldOblique from '@pdf-lib/standard-fonts/es/Courier-BoldOblique.compressed.json';
import courierOblique from '@pdf-lib/standard-fonts/es/Courier-Oblique.compressed.json';
import helvetica from '@pdf-lib/standard-fonts/es/Helvetica.compressed.json';
import helveticaBold from '@pdf-lib/standard-fonts/es/Helvetica-Bold.compressed.json';
import helveticaBoldOblique from '@pdf-lib/standard-fonts/es/Helvetica-BoldOblique.compressed.json';
import helveticaOblique from '@pdf-lib/standard-fonts/es/Helvetica-Oblique.compressed.json';
import symbol from '@pdf-lib/standard-fonts/es/Symbol.compressed.json';
import timesBold from '@pdf-lib/standard-fonts/es/Times-Bold.compressed.json';
import timesBoldItalic from '@pdf-lib/standard-fonts/es/Times-BoldItalic.compressed.json';
import timesItalic from '@pdf-lib/standard-fonts/es/Times-Italic.compressed.json';
import timesRoman from '@pdf-lib/standard-fonts/es/Times-Roman.compressed.json';
import zapfDingbats from '@pdf-lib/standard-fonts/es/ZapfDingbats.compressed.json';
import { inflate } from 'pako';
import { latinBytes } from '../base/latinText';

const PACKED_METRICS = new Map([
  ['Courier', courier],
  ['Courier-Bold', courierBold],
  ['Courier-BoldOblique', courierBoldOblique],
  ['Courier-Oblique', courierOblique],
  ['Helvetica', helvetica],
  ['Helvetica-Bold', helveticaBold],
  ['Helvetica-BoldOblique', helveticaBoldOblique],
  ['Helvetica-Oblique', helveticaOblique],
  ['Symbol', symbol],
  ['Times-Bold', timesBold],
  ['Times-BoldItalic', timesBoldItalic],
  ['Times-Italic', timesItalic],
  ['Times-Roman', timesRoman],
  ['ZapfDingbats', zapfDingbats],
]);

export interface StandardMetrics {
  /** Symbol and ZapfDingbats state neither. */
  ascender?: number;
  descender?: number;
  /** By glyph name, in the font's own order: first the glyphs that its built-in encoding has, by their codes. */
  widths: ReadonlyMap<string, number>;
}

export interface EncodedGlyph {
  code: number;
  name: string;
  text: string;
}

interface PackedMetrics {
  Ascender?: number;
  Descender?: number;
  CharMetrics: { N: string; WX: number }[];
}

const ENCODING_KEYS = { WinAnsiEncoding: 'win1252', Symbol: 'symbol', ZapfDingbats: 'zapfdingbats' } as const;
export type TabledEncoding = keyof typeof ENCODING_KEYS;
/** By code point. */
type PackedEncodings = Record<(typeof ENCODING_KEYS)[TabledEncoding], Record<number, [code: number, name: string]>>;

const unpackedMetrics = new Map<string, StandardMetrics>();
let unpackedEncodings: PackedEncodings | undefined;

function unpack<Data>(base64: string): Data {
  return JSON.parse(inflate(latinBytes(atob(base64)), { toText: true })) as Data;
}

/** Nothing for a font that is not one of the fourteen. */
export function standardMetrics(baseName: string): StandardMetrics | undefined {
  const packed = PACKED_METRICS.get(baseName);
  if (packed && !unpackedMetrics.has(baseName)) {
    const { Ascender, Descender, CharMetrics } = unpack<PackedMetrics>(packed);
    const widths = new Map(CharMetrics.map(glyph => [glyph.N, glyph.WX]));
    unpackedMetrics.set(baseName, { ascender: Ascender, descender: Descender, widths });
  }
  return unpackedMetrics.get(baseName);
}

export function isTabledEncoding(encoding: string): encoding is TabledEncoding {
  return Object.hasOwn(ENCODING_KEYS, encoding);
}

/** In the order of their characters. A few codes have two: Symbol's 32 is the space and the no-break space. */
export function encodedGlyphs(encoding: TabledEncoding): EncodedGlyph[] {
  unpackedEncodings ??= unpack<PackedEncodings>(packedEncodings);
  return Object.entries(unpackedEncodings[ENCODING_KEYS[encoding]]).map(([codePoint, [code, name]]) => {
    const text = String.fromCodePoint(Number(codePoint));
    // The package gives the capital the name of the small letter, which is narrower.
    return { code, name: text === 'Ÿ' ? 'Ydieresis' : name, text };
  });
}
