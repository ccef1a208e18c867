// The type of the module behind the package's classes: its heap and the C functions that it exports.
import type createModule from '../../../node_modules/mupdf/dist/mupdf-wasm.js'; // the package's `exports` hide this file
import type { EXPORTED_FUNCTIONS } from './repair';

type Module = Awaited<ReturnType<typeof createModule>>;

/** The package brands pointers by what they point to, but has no null pointer and brands some counts as well. */
type Plain<Value> = Value extends number ? number : Value;
type PlainList<Values extends unknown[]> = { [Index in keyof Values]: Plain<Values[Index]> };

export type Lib = {
  [Name in keyof Module]: Module[Name] extends (...args: infer Args) => infer Result
    ? (...args: PlainList<Args>) => Plain<Result>
    : Module[Name];
} & Record<(typeof EXPORTED_FUNCTIONS)[number], (...args: number[]) => number>;
