// The repaired PDF library of this thread: started once from its compiled module, then used through `mupdf` and `lib`.
// Import MuPDF through this module only; never write `import ... from "mupdf"` for values elsewhere.
import type * as MuPDF from 'mupdf';

const MiB = 2 ** 20;
export type Lib = Record<string, any>; // the emscripten module: every _wasm_* function, HEAPU8, HEAPF32, UTF8ToString ...

/** The package's classes, and the module behind them. Both exist once `startMuPDF` has answered: use neither while a module loads. */
export let mupdf: typeof MuPDF;
export let lib: Lib;
let memory: WebAssembly.Memory | undefined;

/** Fills MuPDF's random bytes: file ids, encryption keys, salts. They come from the system, never from a call's seed. */
export const keySource = { fill: (into: Uint8Array<ArrayBuffer>): void => void crypto.getRandomValues(into) };

/** The size of MuPDF's heap, which grows and never shrinks. */
export const heapBytes = (): number => memory?.buffer.byteLength ?? 0;

/** The text that a C pointer names. */
export const textAt = (pointer: number): string => (pointer ? lib.UTF8ToString(pointer) : '');

/** A compiled library, ready to be posted to a worker. */
export interface CompiledMuPDF {
  module: WebAssembly.Module;
  randomImport: number;
}

export async function startMuPDF(
  { module, randomImport }: CompiledMuPDF,
  { stackBytes = 4 * MiB, heapLimit = 2048 * MiB } = {},
): Promise<void> {
  let sp!: WebAssembly.Global;
  lib = {
    instantiateWasm(imports: Record<string, Record<string, unknown>>, done: (instance: unknown, module: unknown) => void) {
      const spare = WebAssembly.Module.imports(module)[randomImport]!;
      imports[spare.module]![spare.name] = (_ctx: number, data: number, length: number) => {
        keySource.fill(new Uint8Array(memory!.buffer, data, length));
        return 0;
      };
      const instance = new WebAssembly.Instance(module, imports as WebAssembly.Imports),
        exports: Record<string, unknown> = {};
      for (const [name, f] of Object.entries(instance.exports)) {
        if (f instanceof WebAssembly.Memory) {
          memory = f;
          exports[name] = {
            get buffer() {
              return f.buffer;
            },
            grow(pages: number) {
              if (f.buffer.byteLength + pages * 65536 > heapLimit) throw new RangeError('heap limit');
              return f.grow(pages);
            },
          };
        } else if (f instanceof WebAssembly.Global) sp = f;
        else if (typeof f === 'function')
          exports[name] = (...a: unknown[]) => {
            const s = sp.value;
            try {
              return f(...a);
            } catch (e) {
              sp.value = s;
              throw e;
            }
          };
      }
      done({ exports }, module);
      return {};
    },
  };
  (globalThis as any).$libmupdf_wasm_Module = lib;
  mupdf = await import('mupdf');
  sp.value = (lib._wasm_malloc(stackBytes) + stackBytes) & ~15; // the C stack: 64 KiB beside the static data -> its own block
  // PDFObject's constructor takes a reference of its own; these two methods of the package take one too many
  const P = mupdf.PDFDocument.prototype,
    O = mupdf.PDFObject;
  P._fromPDFObjectNew = function (ptr) {
    if (!ptr) return O.Null;
    const o = new O(this, ptr);
    lib._wasm_pdf_drop_obj(ptr);
    return o;
  };
  P._fromPDFObjectKeep = function (ptr) {
    return ptr ? new O(this, ptr) : O.Null;
  };
}

/** After such a failure nothing of this module instance can be trusted: end the worker. */
export function trapped(e: unknown): boolean {
  return (
    e instanceof WebAssembly.RuntimeError ||
    (e instanceof RangeError && /call stack/i.test(e.message)) ||
    (e as { name?: string } | null)?.name === 'ExitStatus'
  );
}
