// Knows by their shape the signs for which a font gives no character, such as the minus of many formulas. Left out, they would
// change what a number says.
import type { Font, PDFDocument } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import { withLigatures } from '../../../mupdf/texLigatures';
import type { Span } from '../../../shared/word/pageLayout';
import type { Glyph, PageModel, TextRun } from '../../content/model';
import { INVISIBLE_MODE, textRuns } from '../../paragraphs/runs';
import { inkOf, statedSize, visitDrawnGlyphs } from '../../text/shaping/drawnGlyphs';
import { best, largest, sum } from '../measures/numbers';
import { LARGE_TEX_SIGNS, TEX_ENCODINGS, TEXT_ENCODINGS } from './texEncodings';

/** Stands for a sign that leaves ink, and that nobody can tell. No text holds it. */
export const UNREAD = '\ufffe';

const isUnknown = ({ unicode }: Pick<Glyph, 'unicode'>) => /^[\0-\x08\x0b-\x1f\x7f-\x9f\ufffd]*$/.test(unicode);
/** Those that change the sense of a text. */
const SIGNS = '-−<>±×+=÷≤≥≠≈∼→←↔°•·()[]';
/** Too many of these look like others, so they must be nearly the same. */
const OTHERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789αβγδεζηθικλμνξοπρστυφχψωΓΔΘΛΞΠΣΦΨΩ∂∇∞∑∏√∫∈';
const FAMILIES = ['Times-Roman', 'Helvetica', 'Courier', 'Symbol'];

/** Pixels for a text size, and how many text sizes are looked at around a glyph's origin. */
const SCALE = 40;
const REACH = 2;
const CELLS = 12;
/** Of 255 levels: less is the edge of a stroke. */
const FAINTEST = 76;
/** Signs of other fonts differ by 0.05 to 0.24 from their like. */
const MOST_DIFFERENT = 0.25;
const SAME_LETTER = 0.09;

/** Lengths are text sizes; each cell tells how much of it is inked. */
interface Shape {
  width: number;
  height: number;
  /** Above the baseline. */
  bottom: number;
  cells: number[];
}

/** Of a page's letters, those from fonts that tell nothing of theirs; and of those, the ones that read as Latin letters or digits. */
const [MUCH, READABLE] = [0.5, 0.6];

/** Whether a run's font draws its letters itself, and doesn't say which they are. */
const isMuteIn =
  ({ fonts }: PageModel) =>
  ({ fontKey }: TextRun) =>
    fonts.get(fontKey)?.subtype === 'Type3' && !fonts.get(fontKey)!.hasToUnicode;

/** Whether most of its text comes from bitmap fonts with codes of their own, and so reads as gibberish. */
export function isUnreadable(model: PageModel): boolean {
  const runs = textRuns(model).filter(({ renderMode }) => renderMode !== INVISIBLE_MODE);
  const isMute = isMuteIn(model);
  // The dots that lead to a page's number are as many as the letters of a table of contents.
  const isLeader = (glyphs: Glyph[], index: number) => glyphs[index]!.unicode === '.' && glyphs[index - 1]?.unicode === '.';
  const glyphsOf = (some: TextRun[]) =>
    some
      .flatMap(({ glyphs }) => glyphs)
      .filter(({ unicode }) => unicode !== ' ')
      .filter((_, index, glyphs) => !isLeader(glyphs, index));
  const [all, mute] = [glyphsOf(runs), glyphsOf(runs.filter(isMute))];
  const read = mute.filter(({ unicode }) => /^[\p{Script=Latin}\d]+$/u.test(unicode));
  return mute.length > 0 && mute.length >= MUCH * all.length && read.length < READABLE * mute.length;
}

let known: { sign: string; shape: Shape }[] | undefined;
const shapesOf = new Map<string, { sign: string; shape: Shape }[]>();

/** TeX's font of sums, integrals and tall brackets. */
const LARGE_SIGNS = /^([A-Z]{6}\+)?CMEX\d/;
const STROKE = '\u0338';
/** Codes that only a font for text has one after the other. */
const WORD = /[a-z]{4}/;
const PLAIN = /[A-Za-z\d]/;
/** Signs of the encoding that a font has differ by up to 0.57, and those of others mostly by more. */
const MOST_UNLIKE = 0.6;
const FEW_SIGNS = 2;

/** Changes the model. The sizes of its text must be true. */
export function readUnknownSigns(pdf: PDFDocument, model: PageModel): void {
  const runs = textRuns(model).filter(run => run.renderMode !== INVISIBLE_MODE && run.actualText === undefined);
  readMuteFonts(pdf, model, runs.filter(isMuteIn(model)));
  readLargeSigns(runs.filter(({ fontKey }) => LARGE_SIGNS.test(model.fonts.get(fontKey)?.baseName ?? '')));
  readByShape(pdf, model, runs);
  strikeSigns(runs);
}

function readLargeSigns(runs: TextRun[]): void {
  for (const run of runs) {
    for (const glyph of run.glyphs) glyph.unicode = LARGE_TEX_SIGNS.get(glyph.code) ?? UNREAD;
    run.text = run.glyphs.map(({ unicode }) => unicode).join('');
  }
}

function readByShape(pdf: PDFDocument, model: PageModel, runs: TextRun[]): void {
  const unknown = runs.filter(run => run.glyphs.some(isUnknown));
  if (!unknown.length) return;
  readLigaturesInWords(runs.flatMap(({ glyphs }) => glyphs));
  const owners = new Map(unknown.flatMap(run => run.glyphs.filter(isUnknown).map(glyph => [glyph, run] as const)));

  const read = new Map<string, string>();
  visitDrawnGlyphs(pdf, model, [...owners.keys()], (glyph, font, gid) => {
    const run = owners.get(glyph)!;
    const key = `${run.fontKey} ${gid}`;
    if (!read.has(key)) read.set(key, signOf(shapeOf(font, gid, statedSize(run))));
    glyph.unicode = read.get(key)!;
  });
  for (const run of unknown) run.text = run.glyphs.map(({ unicode }) => unicode).join('');
}

/**
 * TeX's bitmap fonts read as "0:05" and "5{10" what shows as "0.05" and "5–10". Which of TeX's encodings a font has, its shapes
 * tell.
 */
function readMuteFonts(pdf: PDFDocument, model: PageModel, runs: TextRun[]): void {
  for (const key of new Set(runs.map(({ fontKey }) => fontKey))) {
    const own = runs.filter(({ fontKey }) => fontKey === key);
    const isText = own.some(({ glyphs }) => WORD.test(String.fromCharCode(...glyphs.map(({ code }) => code))));
    const isSure = ({ code, unicode }: Glyph) => isText && (unicode.length > 1 || PLAIN.test(String.fromCharCode(code)));
    const glyphs = own.flatMap(run => run.glyphs);
    const shapes = new Map<number, Shape>();
    const doubtful = glyphs.filter(glyph => !isSure(glyph));
    visitDrawnGlyphs(pdf, model, doubtful, ({ code }, font, gid) => {
      if (gid !== code || shapes.has(code)) return;
      const shape = shapeOf(font, gid, statedSize(own[0]!));
      if (shape) shapes.set(code, shape);
    });

    const read = readingOf(shapes, isText ? TEXT_ENCODINGS : TEX_ENCODINGS);
    for (const { code, unicode } of glyphs) if (isText && unicode.length > 1) read.set(code, unicode);
    for (const glyph of glyphs) glyph.unicode = read.get(glyph.code) ?? glyph.unicode;
    for (const run of own) run.text = run.glyphs.map(({ unicode }) => unicode).join('');
  }
}

/**
 * By the encoding whose signs are most like the shapes. What is like none of its signs, or much more like another, stays out.
 * Of a font that shows only a bar or a prime, the true size cannot be told: there the shapes count without it.
 */
function readingOf(shapes: Map<number, Shape>, encodings: typeof TEX_ENCODINGS): Map<number, string> {
  const sized = nearestReading(shapes, encodings);
  const isLost = sized.size === 0 && shapes.size <= FEW_SIGNS && encodings === TEX_ENCODINGS;
  return isLost
    ? nearestReading(new Map(Array.from(shapes, ([code, shape]) => [code, ofOneHeight(shape)])), encodings, ofOneHeight)
    : sized;
}

function nearestReading(
  shapes: Map<number, Shape>,
  encodings: typeof TEX_ENCODINGS,
  asCompared = (shape: Shape) => shape,
): Map<number, string> {
  const readings = encodings.map(encoding =>
    Array.from(shapes, ([code, shape]) => {
      const sign = encoding.get(code) ?? String.fromCharCode(code);
      return { code, sign, unlikeness: Math.min(unlikeness(shape, sign, asCompared), 1) };
    }),
  );
  const nearest = best(readings, signs => -sum(signs.map(sign => sign.unlikeness)))!;
  const isLike = ({ code, unlikeness: own }: (typeof nearest)[number]) =>
    own <= MOST_UNLIKE && [...SIGNS].every(sign => own <= unlikeness(shapes.get(code)!, sign, asCompared) + MOST_DIFFERENT);
  return new Map(nearest.filter(isLike).map(({ code, sign }) => [code, sign]));
}

const ofOneHeight = ({ width, height, cells }: Shape): Shape => ({ width: width / height, height: 1, bottom: 0, cells });

/** From the same sign in the built-in font that has the most alike. */
function unlikeness(shape: Shape, sign: string, asCompared: (shape: Shape) => Shape): number {
  const shown = sign === STROKE ? '/' : sign;
  if (!shapesOf.has(shown))
    shapesOf.set(
      shown,
      [...FAMILIES, 'Times-Italic'].flatMap(family => shapesIn(family, shown)),
    );
  return Math.min(...shapesOf.get(shown)!.map(other => difference(shape, asCompared(other.shape))));
}

/** TeX draws the stroke of "≠" first, and by itself. */
function strikeSigns(runs: TextRun[]): void {
  if (!runs.some(({ text }) => text.includes(STROKE))) return;
  const glyphs = runs.flatMap(run => run.glyphs.map(glyph => ({ glyph, run })));
  for (const [index, { glyph: stroke, run }] of glyphs.entries()) {
    const next = glyphs[index + 1];
    const struck = stroke.unicode === STROKE && next ? (next.glyph.unicode + STROKE).normalize('NFC') : '';
    if ([...struck].length !== 1) continue;
    [stroke.unicode, next!.glyph.unicode] = ['', struck];
    for (const changed of [run, next!.run]) changed.text = changed.glyphs.map(({ unicode }) => unicode).join('');
  }
}

/** TeX's fonts have them in places of their own. A word may be drawn in several runs, which follow each other. */
function readLigaturesInWords(glyphs: Glyph[]): void {
  const texts = glyphs.map(({ unicode, code }) =>
    unicode && isUnknown({ unicode }) && code < 32 ? String.fromCharCode(code) : unicode,
  );
  withLigatures(texts).forEach((text, index) => {
    if (text !== texts[index]) glyphs[index]!.unicode = text;
  });
}

/** Empty for what leaves no ink. */
function signOf(shape: Shape | undefined): string {
  if (!shape) return '';
  known ??= FAMILIES.flatMap(family => shapesIn(family, SIGNS + OTHERS));
  const nearest = best(known, ({ shape: other }) => -difference(shape, other))!;
  const most = SIGNS.includes(nearest.sign) ? MOST_DIFFERENT : SAME_LETTER;
  return difference(shape, nearest.shape) <= most ? nearest.sign : UNREAD;
}

function shapesIn(family: string, signs: string): { sign: string; shape: Shape }[] {
  return destroyAfter(new mupdf.Font(family), font =>
    [...signs].flatMap(sign => {
      const gid = font.encodeCharacter(sign.codePointAt(0)!);
      const shape = gid > 0 ? shapeOf(font, gid) : undefined;
      return shape ? { sign, shape } : [];
    }),
  );
}

function difference(a: Shape, b: Shape): number {
  let ofCells = 0;
  for (let cell = 0; cell < a.cells.length; cell++) ofCells += Math.abs(a.cells[cell]! - b.cells[cell]!);
  // A minus is now half as wide as the text is high, now as wide.
  return (
    ofCells / a.cells.length + Math.abs(a.width - b.width) / 2 + Math.abs(a.height - b.height) + Math.abs(a.bottom - b.bottom)
  );
}

function shapeOf(font: Font, gid: number, [across, up] = [1, 1]): Shape | undefined {
  const side = 2 * REACH * SCALE;
  const ink = inkOf(font, gid, [SCALE * across, 0, 0, -SCALE * up, side / 2, side / 2], side);
  let [left, top, right, foot] = [side, side, 0, 0];
  for (let pixel = 0; pixel < ink.length; pixel++) {
    if (ink[pixel]! <= FAINTEST) continue;
    const [x, y] = [pixel % side, Math.floor(pixel / side)];
    if (x < left) left = x;
    if (x >= right) right = x + 1;
    if (y < top) top = y;
    foot = y + 1;
  }
  if (!foot) return undefined;

  const between = (from: number, to: number, cell: number): Span => {
    const start = Math.floor(from + ((to - from) * cell) / CELLS);
    return [start, Math.max(start + 1, Math.floor(from + ((to - from) * (cell + 1)) / CELLS))];
  };
  const cells: number[] = [];
  for (let cell = 0; cell < CELLS * CELLS; cell++) {
    const [x0, x1] = between(left, right, cell % CELLS);
    const [y0, y1] = between(top, foot, Math.floor(cell / CELLS));
    let held = 0;
    for (let y = y0; y < y1; y++) for (let x = x0; x < x1; x++) held += ink[y * side + x]!;
    cells.push(held / ((x1 - x0) * (y1 - y0)));
  }
  // A thin bar may fill no row of pixels.
  const fullest = largest(cells);
  return {
    width: (right - left) / SCALE,
    height: (foot - top) / SCALE,
    bottom: (side / 2 - foot) / SCALE,
    cells: cells.map(cell => cell / fullest),
  };
}
