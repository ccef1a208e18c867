// The letters of a paragraph as the page draws them, so that a correction can leave them as they are.
import { point, type Matrix } from '../../base/geometry';
import { clustersOf, type Cluster, type DrawnGlyph } from '../paragraphs/lineText';
import type { PageLine, PageParagraph } from '../paragraphs/runs';

/** Lengths are points in layout space. */
export interface OldLetter {
  /** What it reads as: several characters for a ligature. Never white space. */
  text: string;
  /** How many spaces are read before it in its line. */
  spaces: number;
  line: number;
  /** Its place among its line's letters. */
  place: number;
  x: number;
  /** With the spacing that its run adds to each letter. */
  width: number;
  /** Of its first glyph, above the line's baseline. */
  rise: number;
  /** All that it is drawn with. The first one's run is the letter's own. */
  glyphs: DrawnGlyph[];
  /** The spaces that are drawn behind it, or before the first letter of a line. */
  blanks: DrawnGlyph[];
}

export interface OldLine {
  letters: OldLetter[];
  baseline: number;
  left: number;
  right: number;
}

/** Nothing where a line doesn't read from left to right. */
export function oldLines({ lines }: PageParagraph, userToLayout: Matrix): OldLine[] | undefined {
  const read = lines.map((line, index) => lettersOf(line, index, userToLayout));
  if (!read.every(letters => letters !== undefined && letters.length > 0)) return undefined;
  return read.map((letters, index) => {
    const ends = letters!.map(({ x, width }) => x + width);
    return {
      letters: letters!,
      baseline: lines[index]!.layoutBaseline,
      left: letters![0]!.x,
      right: Math.max(...ends),
    };
  });
}

function lettersOf(line: PageLine, index: number, userToLayout: Matrix): OldLetter[] | undefined {
  if (line.direction === 'rtl') return undefined;
  const letters: OldLetter[] = [];
  const first = { glyphs: [] as DrawnGlyph[], blanks: [] as DrawnGlyph[] };
  let cursor = 0;
  for (const cluster of clustersOf(line.runs)) {
    const text = cluster.text.trim();
    if (!text) {
      // A glyph that reads as nothing belongs to the letter before it.
      (letters.at(-1) ?? first)[cluster.text ? 'blanks' : 'glyphs'].push(...cluster.glyphs);
      continue;
    }
    const at = line.text.indexOf(text, cursor);
    if (at < 0 || /\S/.test(line.text.slice(cursor, at)) || /\s/.test(text)) return undefined;
    letters.push({ ...placed(cluster, line, userToLayout), text, spaces: at - cursor, line: index, place: letters.length });
    cursor = at + text.length;
  }
  letters[0]?.glyphs.push(...first.glyphs);
  letters[0]?.blanks.push(...first.blanks);
  return /\S/.test(line.text.slice(cursor)) ? undefined : letters;
}

function placed({ glyphs, start, end }: Cluster, { layoutBaseline }: PageLine, userToLayout: Matrix) {
  const places = glyphs.map(({ glyph }) => point(glyph.origin, userToLayout));
  return { x: places[0]![0], width: end - start, rise: layoutBaseline - places[0]![1], glyphs: [...glyphs], blanks: [] };
}
