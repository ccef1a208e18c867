// Repairs the binary of the npm package "mupdf" 1.28.1; the build does it once.
import { joinBytes } from '../../shared/joinBytes';
import { encodeNumber, functionNumbers, readSections, SECTION, WasmReader, writeSections } from './wasmBinary';

/** The name under which the repaired binary exports its C stack pointer. */
export const STACK_POINTER = 'sp';
/** C functions that it exports besides, with the parameters that this build has left them. See `namedMaps.ts`. */
export const EXPORTED_FUNCTIONS = ['pdf_load_builtin_cmap', 'pdf_lookup_cmap', 'pdf_lookup_cmap_full'] as const;

const EXPORTED = { function: 0, global: 3 };
const INSTRUCTION = { localGet: 0x20, number: 0x41, call: 0x10, drop: 0x1a, end: 0x0b };
/** i32.eqz, if */
const UNLESS = [0x45, 0x04, 0x40];
const UNKNOWN_BUILD = 'Unknown build of mupdf-wasm.wasm';
/** That of the package's binary. For another one, look through all that writes to places in its memory, beginning here. */
const KNOWN_CHECKSUM = 0xb54ef6eb;

/**
 * i32.const 200, i32.mul: a stream may unpack to 200 times its length. In 32 bits that product overflows, and can come out below
 * the length itself.
 */
const TIMES_200 = [0x41, 0xc8, 0x01, 0x6c];
/** f64.convert_i32_u, f64.const 200, f64.mul, i32.trunc_sat_f64_u */
const TIMES_200_WITHOUT_OVERFLOW = [0xb8, 0x44, 0, 0, 0, 0, 0, 0, 0x69, 0x40, 0xa2, 0xfc, 0x03];

/** i32.const: the name /Usage, and in as many bytes a name that no layer has. */
const NAME_USAGE = [0x41, 0xb7, 0x04];
const NAME_OF_NOTHING = [0x41, 0x83, 0x00];

/** br_table: where each kind of word leads to by which a packed object can begin; up to those that MuPDF doesn't know, and these. */
const WORDS_OF_PACKED_OBJECTS = [0x0e, 15, 8, 7, 0, 7, 7, 7, 1, 6, 2, 3];
const [FAILS, IS_NULL] = [7, 5];

/**
 * Where a packed object was null, and its entry in the table has been freed (i32.store8, end): unless the file was repaired before
 * (local.get 10, i32.load, br_if 1), it would be now. br 6 goes on with null.
 */
const FREED = [0x3a, 0, 0, 0x0b];
const [REPAIR, GO_ON] = [
  [0x20, 10, 0x28, 2, 0, 0x0d, 1],
  [0x0c, 6],
];

/** The kind of a word that stands where a dictionary's next key should: local.get 15, i32.const 12, i32.ne, br_if 0 */
const WORD_FOR_KEY = [0x20, 15, 0x41, 12, 0x47, 0x0d, 0];
/** Goes on to the next word after "stream" (19) and "endstream": local.get 15, i32.const 19, i32.sub, i32.const 2, i32.lt_u, br_if 7 */
const PASS_OVER_STREAM = [0x20, 15, 0x41, 19, 0x6b, 0x41, 2, 0x49, 0x0d, 7];

/** i32.const 8, i32.and: whether the flag NoZoom is set, and in as many bytes that no flag is. */
const [HAS_NO_ZOOM, HAS_NOTHING] = [
  [0x41, 8, 0x71],
  [0x41, 0, 0x71],
];

/** i32.const: where the text "View" lies, and where it ends. */
const VIEW = [0x41, 0xf1, 0xff, 0];
const EMPTY = [0x41, 0xf5, 0xff, 0];

/** The positions of the imports through which the repaired functions ask for help. */
export interface RepairImports {
  random: number;
  output: number;
  font: number;
}

/**
 * The binary with fourteen changes. Its C stack pointer is exported, so that the stack can be moved and put back,
 * and functions that read character maps are, so that text is taken apart as MuPDF does it.
 * `fz_read_best` no longer takes some sound streams of over 100 MiB for compression bombs.
 * A packed object that is a meaningless word, such as "nil", is null as for other readers: it cost all those packed with it. A
 * packed null is no reason to repair the file. Elsewhere such a word may be all that damage has left of an object's beginning. Where an empty stream is written into a dictionary, `pdf_parse_dict` reads on: it cost the
 * page with such a comment.
 * `pdf_is_ocg_hidden_imp` no longer asks what a layer is meant for, or such a layer could not be switched on: we do that ourselves.
 * `pdf_annot_display_rect` asks no longer whether a comment keeps its size at every zoom: of a turned text box, it then took the box
 * of the drawing before that was turned, into which the drawing was squeezed.
 * `pdf_run_annot` draws a comment that is meant for paper only, too: who calls it knows for what it draws.
 * `pdf_signature_appearance_unsigned` draws nothing: its red flag "SIGN" would be printed with the contract, also once it is signed.
 * `send_begin_structure` does nothing: it told devices, which don't ask, of a page's tags, wrote into the document where their tree is
 * broken, and in the end freed what wasn't its own.
 * `fz_memrnd`, which makes encryption keys from the time of day, calls an import that MuPDF has no other use for.
 * And `buffer_write` first offers what it writes to another such import, and keeps it only when that answers 0.
 * `pdf_load_font` shows each font that it has loaded to a third such import, which answers the same address.
 * Any other binary is refused: an update might switch a repair off unnoticed, or move what we write in its memory.
 */
export function repairWasm(binary: Uint8Array): { bytes: Uint8Array<ArrayBuffer>; repairs: RepairImports } {
  if (checksum(binary) !== KNOWN_CHECKSUM) throw new Error(UNKNOWN_BUILD);
  const sections = readSections(binary);
  const numbers = functionNumbers(sections);
  const numberOf = (name: string) => {
    const number = numbers.get(name);
    if (number === undefined) throw new Error(UNKNOWN_BUILD);
    return number;
  };
  const repairs = {
    random: numberOf('__syscall_unlinkat'),
    output: numberOf('__syscall_openat'),
    font: numberOf('__syscall_fcntl64'),
  };
  const imports = sections.find(section => section.id === SECTION.imports);
  if (!imports) throw new Error(UNKNOWN_BUILD);

  // Imported functions are numbered first, and every import of this build is a function.
  const importCount = new WasmReader(imports.body).number();
  for (const section of sections) {
    if (section.id === SECTION.exports) section.body = withExports(section.body, numberOf);
    if (section.id !== SECTION.code) continue;
    const rewrite = (name: string, body: (old: Uint8Array) => ArrayLike<number>) =>
      (section.body = withFunctionBody(section.body, numberOf(name) - importCount, body));
    rewrite('fz_memrnd', () => forwardingTo(repairs.random));
    rewrite('fz_read_best', body => replaceBytes(body, TIMES_200, TIMES_200_WITHOUT_OVERFLOW));
    rewrite('pdf_load_obj_stm', body =>
      replaceBytes(body, [...WORDS_OF_PACKED_OBJECTS, FAILS], [...WORDS_OF_PACKED_OBJECTS, IS_NULL]),
    );
    rewrite('pdf_cache_object', body => replaceBytes(body, [...FREED, ...REPAIR], [...FREED, ...GO_ON]));
    rewrite('pdf_parse_dict', body => replaceBytes(body, WORD_FOR_KEY, [...PASS_OVER_STREAM, ...WORD_FOR_KEY]));
    rewrite('pdf_is_ocg_hidden_imp', body => replaceBytes(body, NAME_USAGE, NAME_OF_NOTHING));
    rewrite('pdf_annot_display_rect', body => replaceBytes(body, HAS_NO_ZOOM, HAS_NOTHING));
    rewrite('pdf_run_annot', body => replaceBytes(body, VIEW, EMPTY));
    rewrite('pdf_signature_appearance_unsigned', () => answerOf(numberOf('fz_new_display_list')));
    rewrite('send_begin_structure', () => [0, INSTRUCTION.number, 0, INSTRUCTION.end]);
    rewrite('pdf_load_font', body =>
      ['pdf_load_type0_font', 'pdf_load_simple_font'].reduce<Uint8Array>(
        (changed, name) => afterEachCall(changed, numberOf(name), showingTo(repairs.font)),
        body,
      ),
    );
    rewrite('buffer_write', () => offeringTo(repairs.output, numberOf('fz_append_data')));
  }
  return { bytes: writeSections(binary, sections), repairs };
}

/** Over whole words, since the main process waits for it. */
function checksum(binary: Uint8Array): number {
  const words = new DataView(binary.buffer, binary.byteOffset, binary.byteLength);
  let sum = binary.length;
  for (let at = 0; at + 4 <= binary.length; at += 4) sum = Math.imul(sum ^ words.getUint32(at, true), 0x01000193);
  return sum >>> 0;
}

/** The stack pointer is the module's first global. */
function withExports(exports: Uint8Array, numberOf: (name: string) => number): Uint8Array {
  const reader = new WasmReader(exports);
  const count = reader.number();
  const added = [
    { name: STACK_POINTER, kind: EXPORTED.global, number: 0 },
    ...EXPORTED_FUNCTIONS.map(name => ({ name, kind: EXPORTED.function, number: numberOf(name) })),
  ];
  const entries = added.flatMap(({ name, kind, number }) => [
    name.length,
    ...new TextEncoder().encode(name),
    kind,
    ...encodeNumber(number),
  ]);
  return joinBytes([encodeNumber(count + added.length), exports.subarray(reader.position), entries]);
}

function withFunctionBody(code: Uint8Array, index: number, rewrite: (body: Uint8Array) => ArrayLike<number>): Uint8Array {
  const reader = new WasmReader(code);
  reader.number();
  for (let skipped = 0; skipped < index; skipped++) reader.block();
  const start = reader.position;
  const body = rewrite(reader.block());
  return joinBytes([code.subarray(0, start), encodeNumber(body.length), body, code.subarray(reader.position)]);
}

function replaceBytes(body: Uint8Array, old: number[], replacement: number[]): number[] {
  const at = body.findIndex((_, start) => old.every((byte, step) => body[start + step] === byte));
  if (at < 0) throw new Error(UNKNOWN_BUILD);
  return [...body].toSpliced(at, old.length, ...replacement);
}

function afterEachCall(body: Uint8Array, target: number, added: number[]): Uint8Array {
  const call = [INSTRUCTION.call, ...encodeNumber(target)];
  const starts = [...body.keys()].filter(start => call.every((byte, step) => body[start + step] === byte));
  if (!starts.length) throw new Error(UNKNOWN_BUILD);
  const ends = starts.map(start => start + call.length);
  return joinBytes(
    [...ends, body.length].flatMap((end, index) => [body.subarray(ends[index - 1] ?? 0, end), index < ends.length ? added : []]),
  );
}

/** Hands on what a call has just answered, with two zeros, since the import takes three arguments. */
function showingTo(target: number): number[] {
  const { number, call } = INSTRUCTION;
  return [number, 0, number, 0, call, ...encodeNumber(target)];
}

/** A function without local variables that hands its three arguments (context, address, length) on. */
function forwardingTo(target: number): number[] {
  const { localGet, call, drop, end } = INSTRUCTION;
  return [0, localGet, 0, localGet, 1, localGet, 2, call, ...encodeNumber(target), drop, end];
}

/** A function without local variables that answers what the target makes of its first two arguments (context, rectangle). */
function answerOf(target: number): number[] {
  const { localGet, call, end } = INSTRUCTION;
  return [0, localGet, 0, localGet, 1, call, ...encodeNumber(target), end];
}

/** A function that hands its four arguments (context, buffer, address, length) on, and to `otherwise` when the answer is 0. */
function offeringTo(target: number, otherwise: number): number[] {
  const { localGet, call, end } = INSTRUCTION;
  const args = [0, 1, 2, 3].flatMap(index => [localGet, index]);
  return [0, ...args, call, ...encodeNumber(target), ...UNLESS, ...args, call, ...encodeNumber(otherwise), end, end];
}
