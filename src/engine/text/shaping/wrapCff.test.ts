import { create, type Font } from 'fontkit';
import { expect, test } from 'vitest';
import { latinBytes, latinText } from '../../base/latinText';
import { readTables } from '../../../shared/text/readFont';
import { wrapCff } from './wrapCff';

const longInteger = (value: number) => [29, value >> 24, (value >> 16) & 255, (value >> 8) & 255, value & 255];

function index(...objects: number[][]): number[] {
  if (objects.length === 0) return [0, 0];
  let end = 1;
  return [0, objects.length, 1, 1, ...objects.map(object => (end += object.length)), ...objects.flat()];
}

/** Its three glyphs are empty. `keyed` gives the last two the CIDs 5 and 9. */
function bareCff(keyed: boolean): Uint8Array {
  const names = index([...latinBytes('A (B)')]);
  const top = (charset: number, charStrings: number) => [
    ...(keyed ? [139, 139, 139, 12, 30] : []),
    ...longInteger(charset),
    15,
    ...longInteger(charStrings),
    17,
  ];
  const start = 4 + names.length + index(top(0, 0)).length + 2 * index().length;
  const charset = [0, 0, 5, 0, 9];
  return Uint8Array.from([
    ...[1, 0, 4, 1],
    ...names,
    ...index(top(start, start + charset.length)),
    ...index(),
    ...index(),
    ...charset,
    ...index([14], [14], [14]),
  ]);
}

test.each([
  { why: 'glyphs are named by their place', keyed: false, id: 2 },
  { why: 'those of a CID-keyed font by their CID', keyed: true, id: 9 },
])('$why', ({ keyed, id }) => {
  const wrapped = wrapCff(bareCff(keyed), new Map([[0x61, { id, width: 480 }]]), { bold: false, italic: false })!;
  const font = create(Buffer.from(wrapped)) as Font;
  expect([font.glyphForCodePoint(0x61).id, font.unitsPerEm]).toEqual([2, 1000]);
  const tables = readTables(wrapped)!;
  expect([...tables.get('hmtx')!]).toEqual([0, 0, 0, 0, 0, 0, 0, 0, 480 >> 8, 480 & 255, 0, 0]);
  expect(latinText(tables.get('CFF ')!)).toContain('A--B-');
});
