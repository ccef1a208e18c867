// The glyphs that a font draws for letters beside others, which have no code: its table of substitutions tells what they stand for.
import { viewOf } from '../../shared/text/buildFont';

/** A damaged table may name the same places for ever. */
const MOST_STEPS = 200_000;
const [SINGLE, LIGATURE, FURTHER_ON] = [1, 4, 7];
/** One for another, such as the middle one of a word, and then some of these for a ligature. */
const ROUNDS = 3;

/** Adds what they read as to the `letters` of the other glyphs, unless they stand for several. */
export function addShapesInWords(
  table: Uint8Array,
  letters: Map<number, string>,
  { isSame, likeliest }: { isSame(one: string, other: string): boolean; likeliest(texts: string[]): string },
) {
  // A letter with its signs may also stand for itself.
  const fewestFirst = [...substitutionsIn(table)].sort((a, b) => a.glyphs.length - b.glyphs.length);
  for (let round = 0; round < ROUNDS; round++) {
    const read = new Map<number, { texts: string[]; count: number }>();
    for (const { glyphs, drawn } of fewestFirst) {
      if (letters.has(drawn) || !glyphs.every(glyph => letters.has(glyph))) continue;
      const text = glyphs.map(glyph => letters.get(glyph)).join('');
      const other = read.get(drawn);
      if (!other) read.set(drawn, { texts: [text], count: glyphs.length });
      else if (other.count === glyphs.length) other.texts.push(text);
    }
    for (const [glyph, { texts }] of read) if (texts.every(text => isSame(text, texts[0]!))) letters.set(glyph, likeliest(texts));
  }
}

interface Substitution {
  glyphs: number[];
  drawn: number;
}

function* substitutionsIn(table: Uint8Array): Generator<Substitution> {
  const view = viewOf(table);
  let steps = 0;
  const numbersAt = (at: number, count = view.getUint16(at - 2)) => {
    steps += count + 1;
    if (steps > MOST_STEPS) throw new Error('The font names too many glyphs.');
    return Array.from({ length: count }, (_, index) => view.getUint16(at + 2 * index));
  };
  /** The first glyphs of a table's entries. */
  const covered = (at: number) => {
    if (view.getUint16(at) === 1) return numbersAt(at + 4);
    const ranges = numbersAt(at + 4, 3 * view.getUint16(at + 2));
    return ranges.flatMap((first, index) => {
      if (index % 3) return [];
      const count = Math.max(0, ranges[index + 1]! - first + 1);
      steps += count;
      return steps > MOST_STEPS ? [] : Array.from({ length: count }, (_, distance) => first + distance);
    });
  };
  const lookups = view.getUint16(8);
  for (const lookup of numbersAt(lookups + 2).map(offset => lookups + offset)) {
    for (const offset of numbersAt(lookup + 6)) {
      let [at, kind] = [lookup + offset, view.getUint16(lookup)];
      if (kind === FURTHER_ON) [at, kind] = [at + view.getUint32(at + 4), view.getUint16(at + 2)];
      if (kind !== SINGLE && kind !== LIGATURE) continue;
      const first = covered(at + view.getUint16(at + 2));
      if (kind === SINGLE) {
        const drawn =
          view.getUint16(at) === 1 ? first.map(glyph => (glyph + view.getUint16(at + 4)) % 0x10000) : numbersAt(at + 6);
        for (const [index, glyph] of first.slice(0, drawn.length).entries()) yield { glyphs: [glyph], drawn: drawn[index]! };
        continue;
      }
      const sets = numbersAt(at + 6);
      for (const [index, glyph] of first.slice(0, sets.length).entries()) {
        const set = at + sets[index]!;
        for (const ligature of numbersAt(set + 2).map(own => set + own)) {
          const others = numbersAt(ligature + 4, view.getUint16(ligature + 2) - 1);
          yield { glyphs: [glyph, ...others], drawn: view.getUint16(ligature) };
        }
      }
    }
  }
}
