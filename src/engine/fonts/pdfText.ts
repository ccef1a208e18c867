// Text as PDF files hold it: text strings, the hex digits of character maps, Arabic presentation forms.
import { attempt } from '../../mupdf/attempt';
import { withoutRadicals } from '../../shared/text/radicals';

/** Where PDFDocEncoding differs from Latin-1. */
export const PDF_DOC_CHARACTERS: ReadonlyMap<number, string> = new Map([
  ...numbered(24, '˘ˇˆ˙˝˛˚˜'),
  ...numbered(128, '•†‡…—–ƒ⁄‹›−‰„“”‘’‚™ﬁﬂŁŒŠŸŽıłœšž'),
  ...numbered(160, '€'),
]);
const PDF_DOC_UNDEFINED = [127, 159, 173];

function numbered(first: number, characters: string): [number, string][] {
  return Array.from(characters, (character, index) => [first + index, character]);
}

export function decodePDFText(bytes: Uint8Array): string {
  const beginsWith = (...mark: number[]) => mark.every((byte, index) => bytes[index] === byte);
  if (beginsWith(0xfe, 0xff)) return bigEndianUnits(bytes.subarray(2));
  // The decoders drop the mark themselves.
  if (beginsWith(0xff, 0xfe)) return new TextDecoder('utf-16le').decode(bytes);
  if (beginsWith(0xef, 0xbb, 0xbf)) return new TextDecoder().decode(bytes);
  return Array.from(bytes, pdfDocCharacter).join('');
}

/** For what should be UTF-8 and doesn't say so: XMP, and names. */
export function decodeUnmarkedText(bytes: Uint8Array): string {
  return attempt(() => new TextDecoder('utf-8', { fatal: true }).decode(bytes)) ?? decodePDFText(bytes);
}

function pdfDocCharacter(byte: number): string {
  return PDF_DOC_UNDEFINED.includes(byte) ? '\ufffd' : (PDF_DOC_CHARACTERS.get(byte) ?? String.fromCharCode(byte));
}

/** Takes each unit as it is, an unpaired surrogate too. */
function bigEndianUnits(bytes: ArrayLike<number>): string {
  const units = [];
  for (let at = 0; at + 1 < bytes.length; at += 2) units.push(String.fromCharCode(bytes[at]! * 256 + bytes[at + 1]!));
  return units.join('');
}

/** An odd last digit is completed with 0, as in every hex string of a PDF. */
function hexBytes(hex: string): number[] {
  const bytes = [];
  for (let at = 0; at < hex.length; at += 2) bytes.push(parseInt(hex.slice(at, at + 2).padEnd(2, '0'), 16));
  return bytes;
}

/** Of a character beyond the first 65,536, where some programs tell no more. */
const HALF = /\p{Surrogate}/gu;

/** The text of a character map's hex string: UTF-16, or one character per byte when the bytes don't pair up. */
export function utf16(hex: string): string {
  const bytes = hexBytes(hex.replace(/^(?:feff)+/i, ''));
  const text = bytes.length % 2 ? bytes.map(byte => String.fromCharCode(byte)).join('') : bigEndianUnits(bytes);
  return text.replace(HALF, '\ufffd');
}

/** The signs over Arabic letters also have shapes that stand on a blank. Within a word, that would part it. */
const SIGN_ON_BLANK = /[\ufc5e-\ufc63\ufe70-\ufe7e]/g;

/** Arabic presentation forms and Chinese radicals become the letters that a person types. */
export function logicalUnicode(text: string): string {
  if (!/[\ufb50-\ufdff\ufe70-\ufeff]/.test(text)) return withoutRadicals(text);
  return text.replace(SIGN_ON_BLANK, sign => sign.normalize('NFKC').trimStart()).normalize('NFKC');
}
