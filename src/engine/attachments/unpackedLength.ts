// Counts the bytes that a compressing filter would give, without keeping them. Broken data counts as far as it goes.
import type { PDFObject } from 'mupdf';
import { Z_NO_FLUSH, Z_OK, zlibInflate, zlibInflateInit, ZStream } from 'pako';
import { n } from '../base/pdfObjects';
import { LZW, lzwEnd } from '../content/syntax/encodedEnd';
import { fullInlineName } from '../content/syntax/vocabulary';

/** None for a filter that is not counted here. A length of `enough` or more may be less than the true one. */
export function unpackedLength(data: Uint8Array, filter: string, parameters: PDFObject, enough: number): number | undefined {
  switch (fullInlineName(filter)) {
    case 'FlateDecode':
      return flateLength(data, enough);
    case 'LZWDecode':
      return lzwLength(data, n(parameters.get('EarlyChange'), 1) === 0 ? 0 : 1);
    case 'RunLengthDecode':
      return runLength(data);
    default:
      return undefined;
  }
}

function flateLength(data: Uint8Array, enough: number): number {
  const stream = new ZStream();
  zlibInflateInit(stream);
  stream.input = data;
  stream.avail_in = data.length;
  stream.output = new Uint8Array(2 ** 20);
  do {
    stream.next_out = 0;
    stream.avail_out = stream.output.length;
  } while (zlibInflate(stream, Z_NO_FLUSH) === Z_OK && stream.total_out < enough);
  return stream.total_out;
}

/** Each new entry of the table is one byte longer than what the code before it stood for. */
function lzwLength(data: Uint8Array, early: 0 | 1): number {
  const lengths = new Uint16Array(LZW.tableSize + 1).fill(1, 0, LZW.clear);
  let total = 0;
  let previous = 0;
  lzwEnd(data, 0, early, (code, free) => {
    lengths[free] = previous + 1;
    previous = lengths[code]!;
    total += previous;
  });
  return total;
}

function runLength(data: Uint8Array): number {
  const END = 128;
  let total = 0;
  for (let at = 0; at < data.length && data[at] !== END;) {
    const code = data[at]!;
    total += code < END ? code + 1 : 257 - code;
    at += code < END ? code + 2 : 2;
  }
  return total;
}
