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

export const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
const bytesOf = (tag: string) => Array.from(tag, letter => letter.charCodeAt(0));

/** `version` is the four characters with which the face's header begins. */
export function buildFont(version: string, tables: FontTable[]): Uint8Array<ArrayBuffer> {
  let offset = HEADER_BYTES + RECORD_BYTES * tables.length;
  const font = new Uint8Array(tables.reduce((size, { data }) => size + padded(data.length), offset));
  const view = viewOf(font);
  font.set(bytesOf(version));
  writeTableCount(view, tables.length);

  let adjustmentAt: number | undefined;
  for (const [index, { tag, data }] of tables.toSorted((a, b) => (a.tag < b.tag ? -1 : 1)).entries()) {
    font.set(data, offset);
    if (tag === 'head' && data.length >= ADJUSTMENT_AT + 4) {
      adjustmentAt = offset + ADJUSTMENT_AT;
      view.setUint32(adjustmentAt, 0);
    }
    const record = HEADER_BYTES + RECORD_BYTES * index;
    font.set(bytesOf(tag), record);
    view.setUint32(record + 4, checksum(font.subarray(offset, offset + data.length)));
    view.setUint32(record + 8, offset);
    view.setUint32(record + 12, data.length);
    offset += padded(data.length);
  }
  if (adjustmentAt !== undefined) view.setUint32(adjustmentAt, FONT_CHECKSUM - checksum(font));
  return font;
}

/** With the three figures that speed up a search among the records. */
function writeTableCount(header: DataView, tableCount: number): void {
  header.setUint16(4, tableCount);
  if (!tableCount) return;
  const entrySelector = Math.floor(Math.log2(tableCount));
  const searchRange = RECORD_BYTES * 2 ** entrySelector;
  header.setUint16(6, searchRange);
  header.setUint16(8, entrySelector);
  header.setUint16(10, RECORD_BYTES * tableCount - searchRange);
}
