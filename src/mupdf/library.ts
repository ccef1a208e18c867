// The repaired PDF library of this thread: started once from its compiled module, then used through `mupdf` and `lib`.
// Import MuPDF through this module only; never write `import ... from "mupdf"` for values elsewhere.
import type * as MuPDF from 'mupdf';
import { messageOf } from '../shared/errorCodes';
import type { Lib } from './repair/lowLevel';
import { EXPORTED_FUNCTIONS, STACK_POINTER, type RepairImports } from './repair/repair';

/** The package's classes, and the module behind them. Both exist once `startMuPDF` has answered: use neither while a module loads. */
export let mupdf: typeof MuPDF;
export let lib: Lib;
let memory: WebAssembly.Memory | undefined;
/** Where the allocator's first block begins: right above the stack as the package has it. */
let firstBlock = 0;

/** The package has 64 KiB, right beside its static data: a text page takes half of that, twenty nested forms the rest. */
const STACK_BYTES = 4 * 2 ** 20;

const BLOCK_IS_USED = 2;

/** Fills MuPDF's random bytes: file ids, encryption keys, salts. They come from the system, never from a call's seed. */
export const keySource = { fill: (into: Uint8Array<ArrayBuffer>): void => void crypto.getRandomValues(into) };

/** Is offered all that MuPDF writes to its buffers. What it answers true for, the buffer doesn't keep. */
export const outputTaker: { take?: (buffer: number, data: Uint8Array) => boolean } = {};

/** Is shown each font of a file that MuPDF has loaded, before anything is set in it: the address of its description. */
export const fontWatcher: { see?: (description: number) => void } = {};

/** The size of MuPDF's heap, which grows and never shrinks. */
export const heapBytes = (): number => memory?.buffer.byteLength ?? 0;

/** How much of the heap is taken. It looks at each block, so a heap of millions takes some 10 ms. */
export function usedBytes(): number {
  const words = lib.HEAPU32;
  let used = 0;
  for (let at = firstBlock >>> 2, size; at < words.length && (size = words[at + 1]! & ~7); at += size >>> 2) {
    if (words[at + 1]! & BLOCK_IS_USED) used += size;
  }
  return used;
}

/** The text that a C pointer names. */
export const textAt = (pointer: number): string => (pointer ? lib.UTF8ToString(pointer) : '');

/** A compiled library, ready to be posted to a worker. */
export interface CompiledMuPDF {
  module: WebAssembly.Module;
  repairs: RepairImports;
}

/** The first half of `startMuPDF`. */
export async function loadLibrary(compiled: CompiledMuPDF): Promise<void> {
  let stackPointer!: WebAssembly.Global;
  // The package reads its settings from this object while it is imported, and turns the same object into its module.
  const settings = {
    instantiateWasm(imports: WebAssembly.Imports, done: (instance: { exports: WebAssembly.Exports }, module: unknown) => void) {
      const { exports } = new WebAssembly.Instance(compiled.module, withRepairs(imports, compiled));
      memory = Object.values(exports).find(value => value instanceof WebAssembly.Memory);
      stackPointer = exports[STACK_POINTER] as WebAssembly.Global;
      const kept = keepingTheStack(exports, stackPointer);
      for (const name of EXPORTED_FUNCTIONS) Object.assign(settings, { [name]: kept[name] });
      done({ exports: kept }, compiled.module);
      return {};
    },
  };
  Object.assign(globalThis, { $libmupdf_wasm_Module: settings });
  mupdf = await import('mupdf');
  lib = settings as unknown as Lib;
  firstBlock = stackPointer.value as number;
  stackPointer.value = (lib._wasm_malloc(STACK_BYTES) + STACK_BYTES) & ~15;
}

/** After such a failure, or one that it has caused, nothing of this thread's library can be trusted: end the worker. */
export function trapped(error: unknown): boolean {
  if (error instanceof WebAssembly.RuntimeError) return true;
  if (error instanceof RangeError && /call stack/i.test(error.message)) return true;
  if (error instanceof Error && error.cause) return trapped(error.cause);
  return (error as { name?: string } | null | undefined)?.name === 'ExitStatus';
}

/** MuPDF's heap or the thread's own had no room for a block. Unlike a trap, this leaves the library and its documents sound. */
export function lacksMemory(error: unknown): boolean {
  return /^((m|c|re)alloc\b.*|Array buffer allocation) failed/.test(messageOf(error));
}

function withRepairs(imports: WebAssembly.Imports, { module, repairs }: CompiledMuPDF): WebAssembly.Imports {
  const names = WebAssembly.Module.imports(module);
  const group = names[repairs.random]!.module;
  const fillRandom = (_context: number, address: number, length: number) => {
    keySource.fill(new Uint8Array(memory!.buffer, address, length));
    return 0;
  };
  const takeOutput = (_context: number, buffer: number, address: number, length: number) =>
    outputTaker.take?.(buffer, new Uint8Array(memory!.buffer, address, length)) ? 1 : 0;
  const showFont = (description: number) => {
    fontWatcher.see?.(description);
    return description;
  };
  const added = {
    [names[repairs.random]!.name]: fillRandom,
    [names[repairs.output]!.name]: takeOutput,
    [names[repairs.font]!.name]: showFont,
  };
  return { ...imports, [group]: { ...imports[group], ...added } };
}

/** An error leaves MuPDF's C functions without giving their stack back; a thousand errors would use all of it up. */
function keepingTheStack(exports: WebAssembly.Exports, stackPointer: WebAssembly.Global): WebAssembly.Exports {
  const kept: WebAssembly.Exports = {};
  for (const [name, exported] of Object.entries(exports)) {
    kept[name] = exported;
    if (typeof exported !== 'function') continue;
    kept[name] = (...args: unknown[]) => {
      const before = stackPointer.value;
      try {
        return exported(...args);
      } catch (error) {
        stackPointer.value = before;
        throw error;
      }
    };
  }
  return kept;
}
