// Takes a TrueType or OpenType font program apart.
import { HEADER_BYTES, RECORD_BYTES, viewOf } from './buildFont';

const wordAt = (program: Uint8Array, at: number) => String.fromCharCode(...program.subarray(at, at + 4));

export const isTrueType = (program: Uint8Array) => ['\0\x01\0\0', 'true'].includes(wordAt(program, 0));
const isCollection = (program: Uint8Array) => wordAt(program, 0) === 'ttcf';
/** Only such programs can be shaped. */
export const isOpenType = (program: Uint8Array) => isTrueType(program) || isCollection(program) || wordAt(program, 0) === 'OTTO';

/** By tag; of a collection, those of its first font. Nothing when the directory or a table lies outside the program. */
export function readTables(program: Uint8Array): Map<string, Uint8Array> | undefined {
  if (program.length < HEADER_BYTES + 4 || !isOpenType(program)) return undefined;
  const view = viewOf(program);
  const header = isCollection(program) ? view.getUint32(12) : 0;
  const first = header + HEADER_BYTES;
  if (first > program.length) return undefined;
  const end = first + RECORD_BYTES * view.getUint16(header + 4);
  if (end > program.length) return undefined;

  const tables = new Map<string, Uint8Array>();
  for (let record = first; record < end; record += RECORD_BYTES) {
    const offset = view.getUint32(record + 8);
    const length = view.getUint32(record + 12);
    if (offset + length > program.length) return undefined;
    tables.set(wordAt(program, record), program.subarray(offset, offset + length));
  }
  return tables;
}
