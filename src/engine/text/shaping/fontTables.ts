// What the tables of a font program say of it: its family, style and heights.
import { viewOf } from '../../../shared/text/buildFont';
import { readTables } from '../../../shared/text/readFont';
import { latinText } from '../../base/latinText';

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

/** The style that the program says it has. Those of some forms have left the newer of its two tables out. */
export function programStyle(program: Uint8Array, { bold, italic }: ProgramStyle): ProgramStyle {
  const tables = readTables(program);
  const [table, head] = [tables?.get('OS/2'), tables?.get('head')];
  if (!table || table.length < 64) {
    const style = head && head.length >= 46 ? viewOf(head).getUint16(44) : 0;
    return { bold: bold || Boolean(style & 1), italic: italic || Boolean(style & 2) };
  }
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
