// The Unicode bidirectional algorithm, which is loaded at the first use.
import type { Bidi as BidiLibrary } from 'bidi-js';
import type { TextDirection } from '../../../shared/text/paragraphs';

export interface BidiText {
  /** For each UTF-16 unit; an odd one runs from right to left. */
  levels: Uint8Array;
  /** The offsets of a line, from `start` up to but without `end`, as they are seen from left to right. */
  visualOrder(start: number, end: number): number[];
}

export interface Bidi {
  /** Without a direction, the text's first strong letter decides. */
  analyse(text: string, direction?: TextDirection): BidiText;
  /** The character's mirror image, else itself. Shaping mirrors by itself. */
  mirror(character: string): string;
}

let library: BidiLibrary | undefined;

export async function loadBidi(): Promise<Bidi> {
  const bidi = (library ??= (await import('bidi-js')).default());
  return {
    analyse(text, direction) {
      const embedding = bidi.getEmbeddingLevels(text, direction);
      return {
        levels: embedding.levels,
        visualOrder: (start, end) => reversedAt(bidi.getReorderSegments(text, embedding, start, end - 1), start, end),
      };
    },
    mirror: character => bidi.getMirroredCharacter(character) ?? character,
  };
}

function reversedAt(stretches: number[][], start: number, end: number): number[] {
  const order = Uint32Array.from({ length: end - start }, (_, index) => start + index);
  for (const [first, last] of stretches) order.subarray(first! - start, last! - start + 1).reverse();
  return [...order];
}
