// Type0 fonts: codes of one to four bytes, which a CMap turns into the CIDs of a descendant font.
import { namedMap, textsOfCollection, type CodeSpace } from '../../mupdf/text/told/namedMaps';
import { get, n, s } from '../base/pdfObjects';
import { cidVertical, cidWidths } from './cidMetrics';
import { cidMap, codeSpaces } from './cmaps';
import type { FontDictionaries } from './describeFont';
import { logicalUnicode } from './pdfText';
import { firstCodes, ToUnicode } from './ToUnicode';
import { DEFAULT_VERTICAL, type DecodedCode, type FontInfo, type ResolvedFont } from './types';

const DEFAULT_WIDTH = 1000;

/**
 * Reads the tables once and returns functions that share them. Widths and vertical metrics are
 * kept by CID, so each lookup goes through `cidOf` first, while the ToUnicode map is asked by
 * code.
 */
export function compositeFont({ font, descendant, encoding, cmapText }: FontDictionaries, info: FontInfo): ResolvedFont {
  const toUnicode = new ToUnicode(get(font, 'ToUnicode'));
  const named = namedMap(s(encoding));
  // The font's own spaces are sorted longest first, because `matchedCode` takes the first one that
  // fits.
  const spaces = named?.spaces ?? codeSpaces(encoding).sort((a, b) => b.length - a.length);
  // A sorted copy, since decoding relies on the order of `spaces`.
  const shortestFirst = spaces.toSorted((a, b) => a.length - b.length);
  const cids = cidMap(encoding);
  // A code that the font's own map doesn't list is its own CID.
  const cidOf = named?.cidOf ?? ((code: number) => cids.get(code) ?? code);
  const isKnown = named !== undefined || /\/Identity-[HV]\s+usecmap/.test(cmapText);
  // Whoever reads the text goes by the font's own map alone, where it has one.
  const textOfCid = info.hasToUnicode ? undefined : textsOfCollection(s(get(get(descendant, 'CIDSystemInfo'), 'Ordering')));

  const widths = cidWidths(descendant);
  const defaultWidth = n(get(descendant, 'DW'), DEFAULT_WIDTH);
  const width = (code: number) => widths.get(cidOf(code)) ?? defaultWidth;
  const verticals = cidVertical(descendant);
  const dw2 = get(descendant, 'DW2');
  // DW2 holds the height of the origin first and the advance second, so [880 -1000] gives y 880
  // and advance -1000.
  const defaultVertical = dw2.isArray()
    ? { advance: n(dw2.get(1), DEFAULT_VERTICAL.advance), y: n(dw2.get(0), DEFAULT_VERTICAL.y) }
    : DEFAULT_VERTICAL;

  /** By their length, then by code. */
  const known: Map<number, DecodedCode>[] = [];
  // The same number may come as one byte or as two, and the result states its length, so each
  // length has its own cache. Repeated codes get the same object, which callers must not change.
  function decodeOne(code: number, byteLength: number): DecodedCode {
    const ofLength = (known[byteLength] ??= new Map<number, DecodedCode>());
    let decoded = ofLength.get(code);
    if (!decoded) {
      const cid = cidOf(code);
      const text = toUnicode.texts.get(code) ?? textOfCid?.(cid) ?? '';
      ofLength.set(code, (decoded = { code, cid, unicode: logicalUnicode(text), byteLength }));
    }
    return decoded;
  }
  function decode(bytes: Uint8Array): DecodedCode[] {
    const decoded: DecodedCode[] = [];
    // The step runs after the push, so there is a last code to measure. It is at least one byte
    // long, which ends the loop.
    for (let at = 0; at < bytes.length; at += decoded.at(-1)!.byteLength) {
      const { code, byteLength } = matchedCode(bytes, at, spaces);
      decoded.push(decodeOne(code, byteLength));
    }
    return decoded;
  }

  function codeBytes(code: number): Uint8Array {
    // A code alone doesn't tell its length, so the shortest space that holds it decides, or two
    // bytes if none does.
    const length = shortestFirst.find(space => holds(space, code))?.length ?? 2;
    // Highest byte first; the array keeps the low eight bits of each shifted value. 0x8140 in two
    // bytes becomes 0x81, 0x40.
    return Uint8Array.from({ length }, (_, index) => code >>> (8 * (length - 1 - index)));
  }
  let reverse: Map<string, number> | undefined;
  /** Every reader draws a font that isn't embedded in one of its own, which has the whole collection. */
  function* lettersOfCollection(): Generator<[code: number, text: string]> {
    if (info.embedded || !named || !textOfCid) return;
    for (const { length, first, last } of spaces) {
      // Spaces of three or four bytes are skipped, as walking through them could take thousands of
      // millions of steps.
      for (let code = first; code <= last && length <= 2; code++) {
        const cid = cidOf(code);
        if (cid) yield [code, logicalUnicode(textOfCid(cid))];
      }
    }
  }

  return {
    info,
    editable: isKnown || cids.size > 0,
    entryCount: toUnicode.texts.size + cids.size + widths.size + verticals.size,
    decode,
    width,
    // Without an entry of its own, a glyph has its origin at half its width: 500 for a width of
    // 1000.
    vertical: code => verticals.get(cidOf(code)) ?? { ...defaultVertical, x: width(code) / 2 },
    codeBytes,
    oneToOne: code => toUnicode.oneToOne(code),
    // The font's own spellings come first, and `firstCodes` keeps the first code of a text, so the
    // collection only adds texts that the font doesn't tell. Built at the first call and then
    // kept.
    reverse: () => (reverse ??= firstCodes([...toUnicode.spellings(), ...lettersOfCollection()])),
  };
}

function holds({ first, last }: CodeSpace, code: number): boolean {
  return code >= first && code <= last;
}

/** The code that begins at `start`. A byte that begins none is a code by itself. */
function matchedCode(bytes: Uint8Array, start: number, spaces: CodeSpace[]): { code: number; byteLength: number } {
  for (const space of spaces) {
    // Too few bytes are left for this space, but a shorter one may still fit.
    if (start + space.length > bytes.length) continue;
    let code = 0;
    // Multiplied rather than shifted, because a shift would make four-byte codes from 0x80000000
    // on negative.
    for (let at = start; at < start + space.length; at++) code = code * 256 + bytes[at]!;
    if (holds(space, code)) return { code, byteLength: space.length };
  }
  return { code: bytes[start]!, byteLength: 1 };
}
