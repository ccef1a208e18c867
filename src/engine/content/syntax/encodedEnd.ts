// Finds where the data of an inline image ends, filter by filter, without decoding more than that takes.
import { Z_NO_FLUSH, Z_OK, Z_STREAM_END, zlibInflate, zlibInflateInit, ZStream } from 'pako';
import { latinBytes } from '../../base/latinText';
import type { PageBudget } from '../PageBudget';
import { hasType, name, type Operand } from './operands';
import { fullInlineName } from './vocabulary';

/** Its keys are written in full; its values stand as they were read. */
export type InlineDict = Map<string, Operand>;

/** `end` is the offset just behind the data, or -1 when the filter has no rule for it. */
export type EncodedEnd = { end: number; trusted: true } | { end: -1; trusted: false; reason: string };

const MAX_INFLATED_BYTES = 64 * 2 ** 20;
const COMPONENTS = new Map(Object.entries({ DeviceGray: 1, Indexed: 1, DeviceRGB: 3, DeviceCMYK: 4 }));

/** Answers nothing when the data is broken, or the content ends first. */
export function encodedEnd(bytes: Uint8Array, start: number, dict: InlineDict, budget?: PageBudget): EncodedEnd | undefined {
  const trusted = (end: number | undefined) =>
    end !== undefined && end <= bytes.length ? { end, trusted: true as const } : undefined;
  const length = dict.get('Length');
  if (isWhole(length, 0, bytes.length - start)) return trusted(start + length);
  const filter = filterName(dict);
  switch (filter) {
    case '':
      return trusted(start + (rawLength(dict) ?? Infinity));
    case 'ASCIIHexDecode':
      return trusted(markerEnd(bytes, start, '>'));
    case 'ASCII85Decode':
      return trusted(markerEnd(bytes, start, '~>'));
    case 'DCTDecode':
      return trusted(jpegEnd(bytes, start));
    case 'RunLengthDecode':
      return trusted(runLengthEnd(bytes, start));
    case 'LZWDecode':
      return trusted(lzwEnd(bytes, start, earlyChange(dict)));
    case 'FlateDecode':
      return trusted(flateEnd(bytes, start, budget));
    default:
      return { end: -1, trusted: false, reason: `Unknown inline image filter ${filter}` };
  }
}

/** The full name of the first filter, "" without one. */
function filterName(dict: InlineDict): string {
  return fullInlineName(name(firstOf(dict.get('Filter'))));
}

/** The size of unfiltered data. Unknown for a colour space that is named in the page's resources. */
function rawLength(dict: InlineDict): number | undefined {
  if (dict.has('Filter')) return undefined;
  const isMask = dict.get('ImageMask') === true;
  const width = dict.get('Width');
  const height = dict.get('Height');
  const bits = dict.get('BitsPerComponent') ?? (isMask ? 1 : 8);
  const space = name(firstOf(dict.get('ColorSpace')));
  const components = isMask ? 1 : COMPONENTS.get(space === 'I' ? 'Indexed' : fullInlineName(space));
  if (!components || !isWhole(width, 1, 100_000) || !isWhole(height, 1, 100_000) || !isWhole(bits, 1, 16)) return undefined;
  return Math.ceil((width * components * bits) / 8) * height;
}

function firstOf(value: Operand | undefined): Operand | undefined {
  return Array.isArray(value) ? value[0] : value;
}

function isWhole(value: Operand | undefined, least: number, most: number): value is number {
  return typeof value === 'number' && Number.isInteger(value) && value >= least && value <= most;
}

function markerEnd(bytes: Uint8Array, start: number, marker: string): number | undefined {
  const wanted = latinBytes(marker);
  for (let at = bytes.indexOf(wanted[0]!, start); at >= 0; at = bytes.indexOf(wanted[0]!, at + 1))
    if (wanted.every((byte, index) => bytes[at + index] === byte)) return at + wanted.length;
  return undefined;
}

const JPEG = { marker: 0xff, stuffing: 0x00, temporary: 0x01, startOfImage: 0xd8, endOfImage: 0xd9, startOfScan: 0xda };

/** The offset behind a JPEG's end marker. Segments are jumped over: a thumbnail in one has an end marker of its own. */
function jpegEnd(bytes: Uint8Array, start: number): number | undefined {
  if (bytes[start] !== JPEG.marker || bytes[start + 1] !== JPEG.startOfImage) return undefined;
  let inScan = false;
  let at = start + 2;
  while (at < bytes.length) {
    if (bytes[at++] !== JPEG.marker) {
      if (inScan) continue;
      return undefined;
    }
    while (bytes[at] === JPEG.marker) at++;
    const marker = bytes[at++];
    if (marker === undefined) return undefined;
    if (marker === JPEG.endOfImage) return at;
    const isRestart = marker >= 0xd0 && marker <= 0xd7;
    if (isRestart || (inScan && marker === JPEG.stuffing)) continue;
    if (marker === JPEG.startOfImage || marker === JPEG.temporary) {
      if (inScan) return undefined;
      continue;
    }
    const segmentLength = (bytes[at] ?? 0) * 256 + (bytes[at + 1] ?? 0);
    if (segmentLength < 2) return undefined;
    at += segmentLength;
    inScan = marker === JPEG.startOfScan;
  }
  return undefined;
}

function runLengthEnd(bytes: Uint8Array, start: number): number | undefined {
  for (let at = start; at < bytes.length;) {
    const length = bytes[at++]!;
    if (length === 128) return at;
    at += length < 128 ? length + 1 : 1;
  }
  return undefined;
}

export const LZW = { clear: 256, end: 257, firstFree: 258, tableSize: 4096, leastWidth: 9, mostWidth: 12 };

function earlyChange(dict: InlineDict): 0 | 1 {
  const parameters = firstOf(dict.get('DecodeParms'));
  return hasType(parameters, 'dict') && parameters.entries.get('EarlyChange') === 0 ? 0 : 1;
}

/**
 * Only counts the table's entries: their number alone decides how wide the next code is.
 * `onCode` hears each code before the last, with the number of the table's next entry.
 */
export function lzwEnd(
  bytes: Uint8Array,
  start: number,
  early: 0 | 1,
  onCode?: (code: number, free: number) => void,
): number | undefined {
  let width = LZW.leastWidth;
  let free = LZW.firstFree;
  let hasPrevious = false;
  let held = 0;
  let heldBits = 0;
  for (let at = start; at < bytes.length;) {
    held = (held << 8) | bytes[at++]!;
    heldBits += 8;
    if (heldBits < width) continue;
    heldBits -= width;
    const code = held >> heldBits;
    held &= (1 << heldBits) - 1;
    if (code === LZW.end) return at;
    onCode?.(code, free);
    if (code === LZW.clear) {
      width = LZW.leastWidth;
      free = LZW.firstFree;
    } else if (code > free || (code === free && !hasPrevious)) return undefined;
    else if (hasPrevious && free < LZW.tableSize) {
      free++;
      if (free + early === 1 << width && width < LZW.mostWidth) width++;
    }
    hasPrevious = code !== LZW.clear;
  }
  return undefined;
}

/** The inflater takes no byte beyond its stream, so its position is the end. What it unpacks is only counted. */
function flateEnd(bytes: Uint8Array, start: number, budget?: PageBudget): number | undefined {
  const stream = new ZStream();
  zlibInflateInit(stream);
  stream.input = bytes.subarray(start);
  stream.avail_in = stream.input.length;
  stream.output = new Uint8Array(16 * 1024);
  for (;;) {
    stream.next_out = 0;
    stream.avail_out = stream.output.length;
    const status = zlibInflate(stream, Z_NO_FLUSH);
    budget?.spend('bytes', stream.next_out);
    if (stream.total_out > MAX_INFLATED_BYTES) return undefined;
    if (status === Z_STREAM_END) return start + stream.next_in;
    if (status !== Z_OK) return undefined;
  }
}
