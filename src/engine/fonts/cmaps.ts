// Reads character maps: from codes to text, from codes to CIDs, and how many bytes a code has. What doesn't fit is passed over.
import type { PDFObject } from 'mupdf';
import type { CodeSpace } from '../../mupdf/text/told/namedMaps';
import { withoutAlike } from '../../shared/text/alikeSigns';
import { latin } from '../base/pdfObjects';
import { BoundedMap, MAX_RANGE } from './BoundedMap';
import { utf16 } from './pdfText';

/** The PDF standard allows a code's text 512 bytes. */
const MAX_TEXT_DIGITS = 1024;
/** Every code of a shown string is tried against them all. The PDF standard allows a hundred. */
const MAX_CODE_SPACES = 256;

const HEX = String.raw`<([\da-f\s]*)>\s*`;
const DECIMAL = String.raw`(\d+)`;
const ARRAY = String.raw`\[([^[\]]*)\]`;
const pattern = (...parts: string[]) => new RegExp(parts.join(''), 'gi');

const withoutComments = (stream: PDFObject) => latin(stream).replace(/%[^\r\n]*/g, '');
const digitsOf = (hex: string) => hex.replace(/\s/g, '');
/** Not a number for a string without digits. */
const valueOf = (hex: string) => parseInt(digitsOf(hex), 16);

/** What the groups of `entry` match, in all sections between "begin<kind>" and "end<kind>". */
function* entriesOf(text: string, kind: string, entry: RegExp): Generator<string[]> {
  for (let start = text.indexOf(`begin${kind}`); start >= 0;) {
    const end = text.indexOf(`end${kind}`, start);
    if (end < 0) return;
    for (const match of text.slice(start, end).matchAll(entry)) yield match.slice(1);
    start = text.indexOf(`begin${kind}`, end);
  }
}

/** For a code that is named twice, a range wins over a single entry, and otherwise the later one. */
export function toUnicodeMap(stream: PDFObject): Map<number, string> {
  const text = withoutComments(stream);
  const map = new BoundedMap<string>(value => Math.max(1, value.length / 4));
  for (const [code, target] of entriesOf(text, 'bfchar', pattern(HEX, HEX)))
    if (valueOf(code!) >= 0) map.set(valueOf(code!), withoutAlike(utf16(targetDigits(target!))));

  for (const [low, high, target, list] of entriesOf(text, 'bfrange', pattern(HEX, HEX, `(?:${HEX}|${ARRAY})`))) {
    const first = valueOf(low!);
    const count = Math.min(valueOf(high!) - first, MAX_RANGE) + 1;
    if (list === undefined) map.setRange(first, count, countingFrom(targetDigits(target!)));
    else {
      const targets = Array.from(list.matchAll(pattern(HEX)), match => targetDigits(match[1]!));
      map.setRange(first, Math.min(count, targets.length), distance => utf16(targets[distance]!));
    }
  }
  return map.entries;
}

const targetDigits = (hex: string) => digitsOf(hex).slice(0, MAX_TEXT_DIGITS);

/** The texts of a range: its first, read as one big number, plus each code's distance. */
function countingFrom(digits: string): (distance: number) => string {
  if (!digits) return () => '';
  const first = BigInt(`0x${digits}`);
  return distance => utf16((first + BigInt(distance)).toString(16).padStart(digits.length, '0').slice(-digits.length));
}

/** Two-byte codes, as the Identity maps have, unless the stream tells otherwise. */
export function codeSpaces(stream: PDFObject): CodeSpace[] {
  const spaces: CodeSpace[] = [];
  for (const pair of entriesOf(latin(stream), 'codespacerange', pattern(HEX, HEX))) {
    const [low, high] = pair.map(digitsOf) as [string, string];
    const length = low.length / 2;
    if (low.length === high.length && [1, 2, 3, 4].includes(length))
      spaces.push({ length, first: valueOf(low), last: valueOf(high) });
    if (spaces.length === MAX_CODE_SPACES) break;
  }
  return spaces.length > 0 ? spaces : [{ length: 2, first: 0, last: 0xffff }];
}

/** Another map that this one names with "usecmap" is not followed. */
export function cidMap(stream: PDFObject): Map<number, number> {
  const text = withoutComments(stream);
  const map = new BoundedMap<number>();
  for (const [code, cid] of entriesOf(text, 'cidchar', pattern(HEX, DECIMAL)))
    if (valueOf(code!) >= 0) map.set(valueOf(code!), Number(cid));
  for (const [low, high, cid] of entriesOf(text, 'cidrange', pattern(HEX, HEX, DECIMAL))) {
    const first = valueOf(low!);
    map.setRange(first, Math.min(valueOf(high!) - first + 1, MAX_RANGE), distance => Number(cid) + distance);
  }
  return map.entries;
}
