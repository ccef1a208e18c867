// Turns a PNG into a picture for a PDF: on white, in colour or grey. Row by row, since a poster's pixels would not fit in memory.
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { createDeflate, createInflate } from 'node:zlib';
import { PNG_SIGNATURE } from '../files/bytes';

export interface Picture {
  width: number;
  height: number;
  isGray: boolean;
  /** Eight bits a channel, compressed with Flate. */
  samples: Uint8Array;
}

interface Header {
  width: number;
  height: number;
  channels: number;
}

/** By colour type: grey, colour, and both with alpha. With eight bits and no interlacing, that is all a canvas writes. */
const CHANNELS: Record<number, number> = { 0: 1, 2: 3, 4: 2, 6: 4 };
const MOST_PIXELS_A_SIDE = 2 ** 16;
const CHUNK_BYTES = 2 ** 20;

export async function readPng(png: Uint8Array, grayscale: boolean): Promise<Picture> {
  const chunks = chunksOf(Buffer.from(png.buffer, png.byteOffset, png.byteLength));
  const header = readHeader(chunks[0]!.data);
  const isGray = grayscale || header.channels < 3;
  const samples = await pipeline(
    Readable.from(chunks.filter(({ type }) => type === 'IDAT').map(({ data }) => data)),
    createInflate({ chunkSize: CHUNK_BYTES }),
    async function* (filtered: AsyncIterable<Buffer>) {
      for await (const rows of rowsOf(filtered, header)) yield Buffer.concat(rows.map(row => onWhite(row, header, isGray)));
    },
    createDeflate({ level: 3, chunkSize: CHUNK_BYTES }),
    buffer,
  );
  return { width: header.width, height: header.height, isGray, samples };
}

function chunksOf(png: Buffer): { type: string; data: Buffer }[] {
  const chunks = [];
  for (let at = PNG_SIGNATURE.length; at + 8 <= png.length;) {
    const end = at + 8 + png.readUInt32BE(at);
    chunks.push({ type: png.toString('latin1', at + 4, at + 8), data: png.subarray(at + 8, end) });
    at = end + 4; // past the checksum
  }
  return chunks;
}

function readHeader(data: Buffer): Header {
  const [width, height] = [data.readUInt32BE(0), data.readUInt32BE(4)];
  const [depth, colorType, , , interlaced] = data.subarray(8);
  const channels = CHANNELS[colorType!];
  const hasSoundSize = [width, height].every(pixels => pixels > 0 && pixels <= MOST_PIXELS_A_SIDE);
  if (depth !== 8 || interlaced || !channels || !hasSoundSize) throw new Error('This kind of PNG is not supported.');
  return { width, height, channels };
}

/** The rows of pixels, as many at a time as have arrived. */
async function* rowsOf(filtered: AsyncIterable<Buffer>, { width, height, channels }: Header): AsyncGenerator<Uint8Array[]> {
  const length = 1 + width * channels;
  let above: Uint8Array = new Uint8Array(length - 1);
  let rest = Buffer.alloc(0);
  let count = 0;
  for await (const more of filtered) {
    const rows = [];
    for (rest = Buffer.concat([rest, more]); rest.length >= length; rest = rest.subarray(length)) {
      if (++count > height) throw new Error('The PNG has too many rows.');
      above = unfilter(rest[0]!, rest.subarray(1, length), above, channels);
      rows.push(above);
    }
    yield rows;
  }
  if (count < height) throw new Error('The PNG ends early.');
}

/** A filter stores each byte as its difference from a guess, made from the pixels to the left and above. Works in place. */
function unfilter(filter: number, row: Uint8Array, above: Uint8Array, channels: number): Uint8Array {
  if (filter > 4) throw new Error('The PNG is damaged.');
  if (filter === 0) return row;
  for (let at = 0; at < row.length; at++) {
    const left = at < channels ? 0 : row[at - channels]!;
    const up = above[at]!;
    if (filter === 1) row[at]! += left;
    else if (filter === 2) row[at]! += up;
    else if (filter === 3) row[at]! += (left + up) >> 1;
    else row[at]! += paeth(left, up, at < channels ? 0 : above[at - channels]!);
  }
  return row;
}

function paeth(left: number, up: number, corner: number): number {
  const fromLeft = Math.abs(up - corner);
  const fromUp = Math.abs(left - corner);
  const fromCorner = Math.abs(left + up - 2 * corner);
  if (fromLeft <= fromUp && fromLeft <= fromCorner) return left;
  return fromUp <= fromCorner ? up : corner;
}

function onWhite(row: Uint8Array, { width, channels }: Header, isGray: boolean): Uint8Array {
  const samples = new Uint8ClampedArray(isGray ? width : width * 3);
  const hasAlpha = channels % 2 === 0;
  const step = channels < 3 ? 0 : 1;
  for (let from = 0, to = 0; from < row.length; from += channels) {
    const opacity = hasAlpha ? row[from + channels - 1]! / 255 : 1;
    const paper = 255 * (1 - opacity);
    const red = row[from]! * opacity + paper;
    const green = row[from + step]! * opacity + paper;
    const blue = row[from + 2 * step]! * opacity + paper;
    if (isGray) {
      samples[to++] = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
    } else {
      samples[to++] = red;
      samples[to++] = green;
      samples[to++] = blue;
    }
  }
  return new Uint8Array(samples.buffer);
}
