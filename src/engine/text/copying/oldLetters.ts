// The letters of a paragraph as the page draws them, so that a correction can leave them as they are.
import { point } from '../../base/geometry';
import { clustersAsRead, type Cluster, type DrawnGlyph } from '../../paragraphs/lineText';
import type { PageLine, PageParagraph } from '../../paragraphs/runs';
import type { ReadingSpace } from './readingSpace';
import { runOneWay } from './sightOrder';

/** Lengths are points in reading space. */
export interface OldLetter {
  /** What it reads as: several characters for a ligature. Never white space. */
  text: string;
  /** How many spaces are read before it in its line. */
  spaces: number;
  line: number;
  /** Its place among its line's letters. */
  place: number;
  /** The one that stands before it on the page. In a line of both directions that isn't always the one read before it. */
  beside?: OldLetter;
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

/** Of a row that leads to a page number, or that leaves room to write on. */
export const isDot = ({ text }: Pick<OldLetter, 'text'>) => /^[.·․…_]$/u.test(text);

/** In points: what advances by less is drawn over its neighbour. */
const STANDS_STILL = 0.01;

export function oldLines({ lines }: PageParagraph, space: ReadingSpace): OldLine[] | undefined {
  const read = lines.map((line, index) => lettersOf(line, index, space));
  if (!read.every(letters => letters !== undefined && letters.length > 0)) return undefined;
  return read.map((letters, index) => ({
    letters: letters!,
    baseline: lines[index]!.layoutBaseline,
    left: Math.min(...letters!.map(({ x }) => x)),
    right: Math.max(...letters!.map(({ x, width }) => x + width)),
  }));
}

function lettersOf(line: PageLine, index: number, space: ReadingSpace): OldLetter[] | undefined {
  const letters: OldLetter[] = [];
  const first = { glyphs: [] as DrawnGlyph[], blanks: [] as DrawnGlyph[] };
  let cursor = 0;
  for (const cluster of clustersAsRead(line.runs, line.direction)) {
    const text = cluster.text.trim();
    if (!text) {
      // A glyph that reads as nothing belongs to the letter before it.
      (letters.at(-1) ?? first)[cluster.text ? 'blanks' : 'glyphs'].push(...cluster.glyphs);
      continue;
    }
    const at = line.text.indexOf(text, cursor);
    if (at < 0 || /\S/.test(line.text.slice(cursor, at)) || /\s/.test(text)) return undefined;
    letters.push({ ...placed(cluster, line, space), text, spaces: at - cursor, line: index, place: letters.length });
    cursor = at + text.length;
  }
  letters[0]?.glyphs.push(...first.glyphs);
  letters[0]?.blanks.push(...first.blanks);
  const inSight = runOneWay(letters, space.isTurned ? 'rtl' : 'ltr')
    ? letters
    : letters.toSorted((a, b) => middleOf(a) - middleOf(b));
  inSight.forEach((letter, place) => {
    const beside = inSight[place - 1];
    letter.beside = beside;
    // A stroke or an accent that doesn't advance: what follows stands beside the letter that it is drawn over.
    if (beside && letter.width < STANDS_STILL) letter.width = Math.max(letter.width, beside.x + beside.width - letter.x);
  });
  return /\S/.test(line.text.slice(cursor)) ? undefined : letters;
}

/** By it letters stand in order, also where one reaches back over the one before it, as kaf does over reh. */
const middleOf = ({ x, width }: OldLetter) => x + width / 2;

function placed({ glyphs, start, end }: Cluster, { layoutBaseline }: PageLine, { fromUser, isTurned }: ReadingSpace) {
  const [x, y] = point(glyphs[0]!.glyph.origin, fromUser);
  const width = end - start;
  return { x: isTurned ? x - width : x, width, rise: layoutBaseline - y, glyphs: [...glyphs], blanks: [] };
}
