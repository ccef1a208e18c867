// The character maps that the PDF standard names for Chinese, Japanese and Korean. Files only tell their names; MuPDF brings them along.
import { lib, textAt } from '../../library';

/** In bytes, in the C structure of mupdf 1.28.1. A test of text in such a font fails when an update moves them. */
const OFFSET = { nameOfNext: 44, spaceCount: 84, spaces: 88 };
/** Of the list's entries: the codes' length in bytes, then the first and the last code. */
const SPACE_BYTES = 12;
/** A character's text may be several, as that of ㍻ is. */
const MOST_CHARACTERS = 32;

/** The codes of `length` bytes whose values lie from `first` to `last`. */
export interface CodeSpace {
  length: number;
  first: number;
  last: number;
}

export interface NamedMap {
  /** In the order in which they are tried. */
  spaces: CodeSpace[];
  /** 0 for a code that it doesn't know. */
  cidOf(code: number): number;
}

let characters = 0;

/** MuPDF keeps it as long as it runs. 0 for an unknown name. */
function pointerTo(name: string): number {
  const bytes = new TextEncoder().encode(`${name}\0`);
  const address = lib._wasm_malloc(bytes.length);
  lib.HEAPU8.set(bytes, address);
  const pointer = lib.pdf_load_builtin_cmap(address);
  lib._wasm_free(address);
  return pointer;
}

export function namedMap(name: string): NamedMap | undefined {
  /** A map may only tell in what it differs from another one. */
  const chain: number[] = [];
  for (let next = name, pointer; next && (pointer = pointerTo(next)); next = textAt(pointer + OFFSET.nameOfNext))
    chain.push(pointer);
  if (!chain.length) return undefined;
  const wordAt = (address: number) => lib.HEAPU32[address >>> 2]!;
  const spaces = chain.map(pointer =>
    Array.from({ length: wordAt(pointer + OFFSET.spaceCount) }, (_, index) => {
      const start = pointer + OFFSET.spaces + index * SPACE_BYTES;
      return { length: wordAt(start), first: wordAt(start + 4), last: wordAt(start + 8) };
    }),
  );
  return {
    spaces: spaces.find(({ length }) => length > 0) ?? [],
    cidOf(code) {
      for (const pointer of chain) {
        const cid = lib.pdf_lookup_cmap(pointer, code);
        if (cid >= 0) return cid;
      }
      return 0;
    },
  };
}

/** What the letters of a collection such as "Japan1" mean, by their CIDs. */
export function textsOfCollection(ordering: string): ((cid: number) => string) | undefined {
  const pointer = pointerTo(`Adobe-${ordering}-UCS2`);
  if (!pointer) return undefined;
  characters ||= lib._wasm_malloc(4 * MOST_CHARACTERS);
  return cid => {
    const count = lib.pdf_lookup_cmap_full(pointer, cid, characters);
    return String.fromCodePoint(...lib.HEAPU32.subarray(characters >>> 2, (characters >>> 2) + count));
  };
}
