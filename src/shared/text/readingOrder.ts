// The order in which a page is read. Bills from templates, forms, and sheets that were printed from Excel draw their lines in any
// order: then their places on the page tell it.
import { isNextLine } from './laterEntries';
import type { Lines } from './levelEntries';
import { FIGURE, overlap, spanAround, type RowPlace, type Span } from './tableCells';
import { LINES_OF_MAP } from './tablesWithEntries';

/** Lines that are drawn one after the other as they are read. */
interface Block extends Span {
  own: number[];
  top: RowPlace;
  bottom: RowPlace;
}

// In the letters' size.
const LEVEL = 0.2;
const BELOW = 3;

/** So many lines, and so great a share of them, are drawn after the one below. Some are in any document. */
const [FEWEST_ASTRAY, SHARE_ASTRAY] = [4, 0.1];
const LINES_OF_TEXT = 3;
const WORDS_OF_TEXT = 4;
/** The parts of a formula are drawn in an order of their own. */
const FORMULA = /[=√]/;
const SHARE_OF_FORMULAS = 0.1;

const isLevel = (a: RowPlace, b: RowPlace) => Math.abs(a.baseline - b.baseline) < LEVEL * Math.max(a.size, b.size);
const isRightOf = (b: RowPlace, a: RowPlace) => isLevel(a, b) && b.start > a.start;

/** The numbers of all lines. None where they are drawn as they are read, or as columns of text, which only that order tells apart. */
export function readingOrder(lines: Lines): number[] | undefined {
  const own = lines.flatMap((line, at) => (line?.words.length && line.direction[0] > 0.999 ? at : []));
  if (own.length > LINES_OF_MAP || !areAstray(own, lines)) return undefined;
  const formulas = own.filter(at => FORMULA.test(lines[at]!.text));
  const blocks = blocksOf(own, lines);
  if (formulas.length > SHARE_OF_FORMULAS * own.length || areColumnsOfText(blocks, lines)) return undefined;
  const places = new Map(
    fromTop(blocks)
      .flatMap(block => block.own)
      .map((line, place) => [line, place]),
  );
  // What runs otherwise stays behind the line that it follows.
  let last = -1;
  const placeOf = lines.map((_, at) => (last = places.get(at) ?? last));
  return [...lines.keys()].sort((a, b) => placeOf[a]! - placeOf[b]! || a - b);
}

function areAstray(own: number[], lines: Lines): boolean {
  const sorted = own.toSorted((a, b) => lines[a]!.baseline - lines[b]!.baseline);
  const pairs = sorted.flatMap((above, at) => {
    const line = lines[above]!;
    for (const below of sorted.slice(at + 1)) {
      const next = lines[below]!;
      if (next.baseline > line.baseline + BELOW * line.size) return [];
      if (overlap(line, next) && !isLevel(line, next)) return [{ above, below }];
    }
    return [];
  });
  const astray = pairs.filter(({ above, below }) => below < above);
  return astray.length >= FEWEST_ASTRAY && astray.length >= SHARE_ASTRAY * pairs.length;
}

function blocksOf(own: number[], lines: Lines): Block[] {
  /** The nearest thing beside it is a figure, which belongs to this line alone. */
  const hasFigure = (line: RowPlace) => {
    const beside = own.map(at => lines[at]!).filter(other => isLevel(line, other) && other.start > line.end);
    return beside.length > 0 && FIGURE.test(beside.reduce((a, b) => (b.start < a.start ? b : a)).text);
  };
  const goesOn = ({ own: before, bottom }: Block, at: number) => {
    const line = lines[at]!;
    if (before.at(-1) !== at - 1) return false;
    if (isLevel(bottom, line)) return isRightOf(line, bottom);
    const isRow = before.length > 1 && isLevel(lines[before.at(-2)!]!, bottom);
    return !isRow && isNextLine(bottom, line) && !hasFigure(bottom);
  };
  const blocks: Block[] = [];
  for (const at of own) {
    const line = lines[at]!;
    const block = blocks.at(-1);
    if (block && goesOn(block, at)) Object.assign(block, spanAround([block, line]), { own: [...block.own, at], bottom: line });
    else blocks.push({ start: line.start, end: line.end, own: [at], top: line, bottom: line });
  }
  return blocks;
}

function areColumnsOfText(blocks: Block[], lines: Lines): boolean {
  const texts = blocks.filter(
    ({ own }) => own.length >= LINES_OF_TEXT && own.flatMap(at => lines[at]!.words).length > WORDS_OF_TEXT * own.length,
  );
  const areBeside = (a: Block, b: Block) =>
    !overlap(a, b) && a.top.baseline < b.bottom.baseline && b.top.baseline < a.bottom.baseline;
  return texts.some(a => texts.some(b => areBeside(a, b)));
}

/** Row by row, but none before what stands above it. */
function fromTop(blocks: Block[]): Block[] {
  // A page may have thousands of lines, and each is held against all others: what that needs lies close together.
  const places = blocks.map(({ start, end, top: { baseline, size } }) => ({ start, end, baseline, size }));
  type Place = (typeof places)[number];
  const isAbove = (a: Place, b: Place) => b.baseline - a.baseline >= LEVEL * Math.max(a.size, b.size) && overlap(a, b);
  const waiting = places.map(place => places.reduce((count, other) => count + (isAbove(other, place) ? 1 : 0), 0));
  const free = new Set(blocks.filter((_, at) => !waiting[at]));
  const ordered: Block[] = [];
  const leftmost = (some: Block[]) => some.reduce((a, b) => (b.start < a.start ? b : a));
  while (free.size) {
    const last = ordered.at(-1);
    const beside = [...free].filter(({ top }) => last && (isRightOf(top, last.top) || isRightOf(top, last.bottom)));
    const highest = [...free].reduce((a, b) => (b.top.baseline < a.top.baseline ? b : a));
    const next = leftmost(beside.length ? beside : [...free].filter(({ top }) => isLevel(top, highest.top)));
    free.delete(next);
    ordered.push(next);
    const place = places[blocks.indexOf(next)]!;
    places.forEach((other, at) => {
      if (isAbove(place, other) && --waiting[at]! === 0) free.add(blocks[at]!);
    });
  }
  return ordered;
}
