// Reads the tables of a TrueType or OpenType font program.
import { HEADER_BYTES, RECORD_BYTES, viewOf } from '../../../shared/text/buildFont';
import { latinText } from '../../base/latinText';

const signatureOf = (program: Uint8Array) => latinText(program.subarray(0, 4));

export const isTrueType = (program: Uint8Array) => ['\0\x01\0\0', 'true'].includes(signatureOf(program));
const isCollection = (program: Uint8Array) => signatureOf(program) === 'ttcf';
/** Only such programs can be shaped. */
export const isOpenType = (program: Uint8Array) =>
  isTrueType(program) || isCollection(program) || signatureOf(program) === 'OTTO';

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
    tables.set(latinText(program.subarray(record, record + 4)), program.subarray(offset, offset + length));
  }
  return tables;
}

/** Of a name's records, those for Windows and Unicode have letters of 16 bits. */
const [MAC, FAMILY] = [1, 1];

/** The family that the program says it is of. */
export function programFamily(program: Uint8Array): string | undefined {
  const table = readTables(program)?.get('name');
  if (!table || table.length < 6) return undefined;
  const view = viewOf(table);
  const texts = view.getUint16(4);
  for (let record = 6; record + 12 <= Math.min(texts, table.length); record += 12) {
    if (view.getUint16(record + 6) !== FAMILY) continue;
    const start = texts + view.getUint16(record + 10);
    const bytes = table.subarray(start, start + view.getUint16(record + 8));
    const family = view.getUint16(record) === MAC ? latinText(bytes) : new TextDecoder('utf-16be').decode(bytes);
    if (family.trim()) return family.trim();
  }
  return undefined;
}

export interface ProgramStyle {
  bold: boolean;
  italic: boolean;
}

/** The style that the program says it has. */
export function programStyle(program: Uint8Array, { bold, italic }: ProgramStyle): ProgramStyle {
  const table = readTables(program)?.get('OS/2');
  if (!table || table.length < 64) return { bold, italic };
  const selection = viewOf(table).getUint16(62);
  return { bold: Boolean(selection & 32) || viewOf(table).getUint16(4) >= 700, italic: Boolean(selection & 1) };
}

/** How far letters reach above and below the baseline, in text sizes. */
export function letterHeights(program: Uint8Array): { ascent: number; descent: number } {
  const usual = { ascent: 0.8, descent: 0.2 };
  const tables = readTables(program);
  const [head, hhea] = [tables?.get('head'), tables?.get('hhea')];
  if (!head || !hhea || head.length < 20 || hhea.length < 8) return usual;
  const unitsPerEm = viewOf(head).getUint16(18);
  const ascent = viewOf(hhea).getInt16(4) / unitsPerEm;
  const descent = -viewOf(hhea).getInt16(6) / unitsPerEm;
  return ascent > 0 && descent >= 0 && ascent + descent <= 3 ? { ascent, descent } : usual;
}
