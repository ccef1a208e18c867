// Fonts whose codes are one byte: Type1, TrueType and Type3.
import { get, isPresent, n, numbers } from '../base/pdfObjects';
import { FLAGS, type FontDictionaries } from './describeFont';
import { logicalUnicode } from './pdfText';
import { areNumbered, isKnownEncoding, simpleEncoding, standardWidths, type SimpleEncoding } from './simpleEncodings';
import { standardMetrics } from './standardFonts';
import { firstCodes, ToUnicode } from './ToUnicode';
import { DEFAULT_VERTICAL, type DecodedCode, type FontInfo, type ResolvedFont } from './types';

const DEFAULT_WIDTH = 500;

/** TeX's bitmap fonts name each glyph after its code. All its encodings have the letters and digits where ASCII has them. */
function readNumberedNames({ names, unicode }: SimpleEncoding): void {
  for (const [code, name] of names) {
    const character = String.fromCharCode(code);
    if (name === `a${code}` && /[0-9A-Za-z]/.test(character)) unicode.set(code, character);
  }
}

export function simpleFont({ font, descriptor, flags, encoding: entry, scale }: FontDictionaries, info: FontInfo): ResolvedFont {
  const metrics = standardMetrics(info.baseName);
  const base = info.standard14 === 'Symbol' || info.standard14 === 'ZapfDingbats' ? info.standard14 : info.encoding;
  const encoding = simpleEncoding(base, entry, metrics);
  if (info.subtype === 'Type3') readNumberedNames(encoding);
  const toUnicode = new ToUnicode(get(font, 'ToUnicode'));
  const hasTexts = toUnicode.texts.size > 0;
  const isKnown = isKnownEncoding(info.encoding);
  // What the codes of such a font mean is written only inside its font program.
  const symbolicWithoutMap = Boolean(flags & FLAGS.symbolic) && !hasTexts && (!isKnown || (!isPresent(entry) && !metrics));
  // An encoding for all fonts says nothing of this one's: Pages draws a blank without a character before a page's number.
  const namesOwn = entry.isDictionary();
  const isUntold = !hasTexts && areNumbered(entry);
  function textOf(code: number): string {
    if (isUntold) return '\ufffd';
    const told = toUnicode.texts.get(code);
    const named = encoding.unicode.get(code);
    // Some programs map a ligature to nothing, and still name its glyph.
    return told !== undefined && (told !== '\0' || !named || !namesOwn) ? told : symbolicWithoutMap ? '' : (named ?? '');
  }

  const firstChar = n(get(font, 'FirstChar'));
  const statedWidths = new Map(numbers(get(font, 'Widths')).map((width, index) => [firstChar + index, width * scale.x]));
  // Where a font states widths, readers know no others.
  const builtInWidths = metrics && !statedWidths.size ? standardWidths(base, encoding, metrics) : undefined;
  const missing = (width: number) => n(get(descriptor, 'MissingWidth'), statedWidths.size ? 0 : width);
  const missingWidth = missing(DEFAULT_WIDTH);
  // A code without a glyph, such as a tab, takes as much room as a blank.
  const unnamedWidth = missing((builtInWidths && metrics?.widths.get('space')) ?? DEFAULT_WIDTH);
  const width = (code: number) =>
    statedWidths.get(code) ?? builtInWidths?.get(code) ?? (encoding.names.has(code) ? missingWidth : unnamedWidth);

  function writableCodes(): Map<string, number> {
    const mayHaveGlyph = (code: number) => !info.subset || (statedWidths.has(code) && encoding.names.has(code));
    const entries = hasTexts ? [...toUnicode.spellings()] : [...encoding.unicode].filter(([code]) => mayHaveGlyph(code));
    // A map may name codes that no byte holds. Their low byte would draw another glyph.
    return firstCodes(entries.filter(([code]) => code === (code & 0xff)));
  }
  const known: DecodedCode[] = [];
  const decodeOne = (code: number) => (known[code] ??= { code, cid: code, unicode: logicalUnicode(textOf(code)), byteLength: 1 });
  /** Pages have thousands of letters, and `Array.from` takes ten times as long. */
  function decode(bytes: Uint8Array): DecodedCode[] {
    const decoded: DecodedCode[] = [];
    for (let at = 0; at < bytes.length; at++) decoded.push(decodeOne(bytes[at]!));
    return decoded;
  }
  let reverse: Map<string, number> | undefined;

  return {
    info,
    editable: info.subtype !== 'Type3' && !isUntold && (hasTexts || (isKnown && !symbolicWithoutMap)),
    entryCount: toUnicode.texts.size + encoding.unicode.size + statedWidths.size,
    decode,
    width,
    vertical: code => ({ ...DEFAULT_VERTICAL, x: width(code) / 2 }),
    codeBytes: code => Uint8Array.of(code),
    oneToOne: code => toUnicode.oneToOne(code),
    reverse: () => (reverse ??= writableCodes()),
  };
}
