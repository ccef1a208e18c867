// Writes tables as a standalone OpenType font.

export interface FontTable {
  /** Four characters, one per byte. */
  tag: string;
  data: Uint8Array;
}

export const HEADER_BYTES = 12;
export const RECORD_BYTES = 16;
/** What the checksum of a whole font must come to. */
const FONT_CHECKSUM = 0xb1b0afba;
/** Where the table "head" holds the number that brings it there. */
const ADJUSTMENT_AT = 8;

const padded = (length: number) => Math.ceil(length / 4) * 4;

/** The sum of the big-endian 32-bit words; a last, incomplete one is filled with zeros. */
export function checksum(bytes: Uint8Array): number {
  let sum = 0;
  for (let at = 0; at < bytes.length; at++) sum = (sum + (bytes[at]! << (24 - 8 * (at % 4)))) >>> 0;
  return sum;
}

/** `version` is the four characters with which the face's header begins. */
export function buildFont(version: string, tables: FontTable[]): Buffer {
  let offset = HEADER_BYTES + RECORD_BYTES * tables.length;
  const font = Buffer.alloc(tables.reduce((size, { data }) => size + padded(data.length), offset));
  writeHeader(font, version, tables.length);

  let adjustmentAt: number | undefined;
  for (const [index, { tag, data }] of tables.toSorted((a, b) => (a.tag < b.tag ? -1 : 1)).entries()) {
    font.set(data, offset);
    if (tag === 'head' && data.length >= ADJUSTMENT_AT + 4) {
      adjustmentAt = offset + ADJUSTMENT_AT;
      font.writeUInt32BE(0, adjustmentAt);
    }
    const record = HEADER_BYTES + RECORD_BYTES * index;
    font.write(tag, record, 'latin1');
    font.writeUInt32BE(checksum(font.subarray(offset, offset + data.length)), record + 4);
    font.writeUInt32BE(offset, record + 8);
    font.writeUInt32BE(data.length, record + 12);
    offset += padded(data.length);
  }
  if (adjustmentAt !== undefined) font.writeUInt32BE((FONT_CHECKSUM - checksum(font)) >>> 0, adjustmentAt);
  return font;
}

function writeHeader(font: Buffer, version: string, tableCount: number): void {
  font.write(version, 0, 'latin1');
  font.writeUInt16BE(tableCount, 4);
  if (!tableCount) return;
  const entrySelector = Math.floor(Math.log2(tableCount));
  const searchRange = RECORD_BYTES * 2 ** entrySelector;
  font.writeUInt16BE(searchRange, 6);
  font.writeUInt16BE(entrySelector, 8);
  font.writeUInt16BE(RECORD_BYTES * tableCount - searchRange, 10);
}
