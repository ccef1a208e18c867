// Cuts OpenType programs of the PostScript kind down with HarfBuzz. MuPDF leaves those for Chinese, Japanese and Korean whole, at 13 MB
// each.
import { readAsset } from '../base/assets';
import { readTables } from '../../shared/text/readFont';

/** Below resources/. The build puts it at the same place beside the window's files. */
const ADDRESS = '../node_modules/harfbuzzjs/dist/harfbuzz-subset.wasm';
/** As HarfBuzz numbers them. */
const MAY_WRITE = 2;
const FLAG = { noHinting: 0x1, keepGlyphIds: 0x2, noLayout: 0x200 };
/** In a font's description, the operator that says that its glyphs have character ids. It comes first. */
const HAS_CHARACTER_IDS = [12, 30];
const LONGEST_FIRST_ENTRY = 18;

type HarfBuzz = Record<string, (...values: number[]) => number> & { memory: WebAssembly.Memory };

let harfBuzz: HarfBuzz | undefined;

/** Call it when such a program arrives, since saving can't wait. */
export async function loadFontCutter(): Promise<void> {
  if (harfBuzz) return;
  const { instance } = await WebAssembly.instantiate((await readAsset(ADDRESS)) as Uint8Array<ArrayBuffer>);
  const loaded = instance.exports as unknown as HarfBuzz;
  loaded._initialize!();
  harfBuzz = loaded;
}

/** The program's "CFF" table with these glyphs, which can still be drawn by their ids. */
export function cutProgram(program: Uint8Array, glyphs: number[]): Uint8Array | undefined {
  const outlines = readTables(program)?.get('CFF ');
  if (!harfBuzz || !outlines) return undefined;
  const { malloc, free, memory, ...call } = harfBuzz as Required<HarfBuzz>;
  const address = malloc!(program.length);
  new Uint8Array(memory.buffer).set(program, address);
  const blob = call.hb_blob_create!(address, program.length, MAY_WRITE, 0, 0);
  const face = call.hb_face_create!(blob, 0);
  const input = call.hb_subset_input_create_or_fail!();
  const wanted = call.hb_subset_input_glyph_set!(input);
  for (const glyph of glyphs) call.hb_set_add!(wanted, glyph);
  // Character ids stay as they are, and lead to the glyphs wherever those are then.
  call.hb_subset_input_set_flags!(input, FLAG.noHinting | FLAG.noLayout | (hasCharacterIds(outlines) ? 0 : FLAG.keepGlyphIds));
  const cut = call.hb_subset_or_fail!(face, input);
  const result = cut && call.hb_face_reference_blob!(cut);
  try {
    if (!result) return undefined;
    const start = call.hb_blob_get_data!(result, 0);
    const bytes = new Uint8Array(memory.buffer).slice(start, start + call.hb_blob_get_length!(result));
    return readTables(bytes)?.get('CFF ')?.slice();
  } finally {
    for (const held of [result, blob]) if (held) call.hb_blob_destroy!(held);
    for (const held of [cut, face]) if (held) call.hb_face_destroy!(held);
    call.hb_subset_input_destroy!(input);
    free!(address);
  }
}

function hasCharacterIds(outlines: Uint8Array): boolean {
  const afterNames = endOfIndex(outlines, outlines[2]!);
  const first = afterNames + 3 + 2 * outlines[afterNames + 2]!; // behind the offsets of the one description
  const start = outlines.subarray(first, first + LONGEST_FIRST_ENTRY);
  return start.some((byte, at) => byte === HAS_CHARACTER_IDS[0] && start[at + 1] === HAS_CHARACTER_IDS[1]);
}

/** An index is a count, the size of an offset, one offset more than there are entries, and the entries. */
function endOfIndex(outlines: Uint8Array, start: number): number {
  const count = outlines[start]! * 256 + outlines[start + 1]!;
  if (count === 0) return start + 2;
  const size = outlines[start + 2]!;
  const last = start + 3 + count * size;
  const end = outlines.subarray(last, last + size).reduce((value, byte) => value * 256 + byte, 0);
  return last + size - 1 + end;
}
