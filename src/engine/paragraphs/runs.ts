// What text editing asks of a text run: where it stands in layout space, and how it looks.
import { isAccent } from '../../mupdf/text/letters/accents';
import { boxTagOf, hasSimulatedItalic } from '../../shared/text/ownBoxes';
import type { Paragraph, ParagraphLine, TextStyle } from '../../shared/text/paragraphs';
import type { PlacedLetter } from '../../shared/text/placedLetters';
import { concat, point, transformRect, union, type Matrix, type Rect } from '../base/geometry';
import { flattenObjects, type Glyph, type PageModel, type TextRun } from '../content/model';
import type { FontInfo } from '../fonts/types';

/** With the page model's own runs. */
export interface PageParagraph extends Paragraph<TextRun> {
  /** In layout space: the cell that the page draws around its first line. */
  cell?: Rect;
}
/** Its `stops` are all wide gaps, also those that no tab made. */
export type PageLine = ParagraphLine<TextRun>;

export const INVISIBLE_MODE = 3;

/** A run with its measures in layout space. */
export interface PlacedRun {
  run: TextRun;
  /** What it says that it reads as, else its glyphs' text. */
  text: string;
  size: number;
  baseline: number;
  left: number;
  top: number;
  right: number;
  bottom: number;
  /** A sum or a large bracket, which others may stand above and below. */
  isLargeSign?: boolean;
  /** Those of a whole line that this stands for, from left to right. */
  parts?: PlacedRun[];
}

export function placeRun(run: TextRun, userToLayout: Matrix): PlacedRun {
  const [left, top, right, bottom] = transformRect(run.bbox, userToLayout);
  const drawnAt = run.glyphs[0] ? point(run.glyphs[0].origin, userToLayout)[1] : bottom;
  const baseline = drawnAt + ownRise(run);
  return { run, text: run.actualText ?? run.text, size: run.userSize, baseline, left, top, right, bottom };
}

/** In our own boxes, the content itself says how far a run is raised above its line. */
export const ownRise = (run: TextRun) => (boxTagOf(run) ? run.rise * run.userScale[1] : 0);

export function boxAround(runs: readonly PlacedRun[]): Rect {
  return runs.map(({ left, top, right, bottom }): Rect => [left, top, right, bottom]).reduce(union);
}

export const leftToRight = (runs: readonly PlacedRun[]) => runs.toSorted((a, b) => a.left - b.left);

/** In paint order, those inside forms too. */
export function textRuns(model: PageModel): TextRun[] {
  return flattenObjects(model.objects).filter(object => object.kind === 'text');
}

/** After a change of their glyphs. */
export function retell(runs: Iterable<TextRun>): void {
  for (const run of runs) run.text = run.glyphs.map(({ unicode }) => unicode).join('');
}

export const paragraphRuns = ({ lines }: Pick<PageParagraph, 'lines'>) => lines.flatMap(line => line.runs);
export const drawnMatrix = (run: TextRun) => concat(run.textMatrix, run.ctm);
export const isLetter = (glyph: Glyph) => glyph.unicode.trim() !== '';
/** Some programs draw a sign of no width for each tab. */
export const isBlankLine = ({ text }: PageLine) => !/[^\s\u200b]/u.test(text);
export const letterCount = (run: TextRun) => run.glyphs.filter(isLetter).length;
export const writesVertically = (model: PageModel, run: TextRun) => model.fonts.get(run.fontKey)?.wmode === 1;
export const colourKey = (colour: readonly number[]) => colour.map(channel => Math.round(channel * 255)).join();

/** The first run of the font, size and colour that draw the most glyphs. */
export function dominantRun(runs: readonly TextRun[]): TextRun {
  if (runs.length === 1) return runs[0]!;
  const groups = new Map<string, { first: TextRun; glyphs: number }>();
  for (const run of runs) {
    const key = `${run.fontKey}/${Math.round(run.userSize * 100)}/${colourKey(run.fill)}`;
    const group = groups.get(key) ?? { first: run, glyphs: 0 };
    group.glyphs += run.glyphs.length;
    groups.set(key, group);
  }
  return [...groups.values()].reduce((best, group) => (group.glyphs > best.glyphs ? group : best)).first;
}

export function dominantOf(runs: readonly PlacedRun[]): PlacedRun {
  // An accent may be a run of its own, and stand higher than its line.
  const letters = runs.filter(({ text }) => !isAccent(text.trim()));
  const dominant = dominantRun((letters.length ? letters : runs).map(({ run }) => run));
  return runs.find(({ run }) => run === dominant)!;
}

/** Where each glyph begins and ends along the run's own direction, in points and without any spacing. */
export function glyphSpans(run: TextRun): [start: number, end: number][] {
  const [a, b] = drawnMatrix(run);
  const [scale] = run.userScale;
  const sign = Math.sign(run.size * run.hScale);
  const spacing = (run.charSpacing * run.hScale) / 100;
  return run.glyphs.map(({ origin, advance }) => {
    const start = (sign * (origin[0] * a + origin[1] * b)) / scale;
    return [start, start + Math.abs(advance - spacing) * scale];
  });
}

export interface LetterOfRun extends PlacedLetter {
  placed: PlacedRun;
}

/** Of a level run, from left to right on the page. */
export function lettersOf(placed: PlacedRun, userToLayout: Matrix): LetterOfRun[] {
  const { run, size, baseline } = placed;
  const spans = glyphSpans(run);
  const shift = point(run.glyphs[0]!.origin, userToLayout)[0] - spans[0]![0];
  return spans.map(([start, end], index) => {
    const text = run.glyphs[index]!.unicode || '\ufffd';
    return { text, start: start + shift, end: end + shift, size, baseline, placed };
  });
}

/** In text sizes: what stands further apart are no letters of a word, but figures in columns of their own. */
const WIDEST_SPACING = 2;

/**
 * The spacing that the run's letters show, in points. Some programs set a wide one to make the gaps between words, and
 * take it back inside the words, or show only the two letters around a gap with it. By one below zero, Macs go back from each Hebrew
 * letter to the next, and Word stretches an Arabic word in a single place.
 */
export function letterSpacing(run: TextRun): number {
  const stated = run.charSpacing * run.userScale[0];
  if (stated > WIDEST_SPACING * run.userSize) return 0;
  if (Math.abs(stated) < 0.1 * run.userSize || (stated > 0 && run.glyphs.length < 2)) return stated;
  const spans = glyphSpans(run).sort(([a], [b]) => a - b);
  const spaced = spans.slice(1).filter(([start], index) => (start - spans[index]![1]) / stated > 0.5).length;
  return (stated < 0 || spans.length > 2) && spaced > 0.75 * (spans.length - 1) ? stated : 0;
}

/** Beside the usual words, how the fonts of TeX's documents say that they are bold or italic. */
const BOLD_NAME = /bold|black|heavy|demi|-Medi(Ital)?$|-(Bd|Blk)|^(CM(SS)?BX|SF(B[XIL]|S[XO]))/i;
/** As Windows names its fonts in Dutch and Spanish. */
const BOLD_ELSEWHERE = /[a-z_]Vet(?![a-z])|Negrita/;
const ITALIC_NAME = /Cursi(ef|va)|-[A-Za-z]*(Ital|Obli|It)$|^((CM|SF)(BX)?(TI|SL|MI)|CMSSI|SF(B[IL]|S[IO]))\d/;

export function fontStyle({ bold, italic, baseName }: FontInfo): { bold: boolean; italic: boolean } {
  return {
    bold: bold || BOLD_NAME.test(baseName) || BOLD_ELSEWHERE.test(baseName),
    italic: italic || ITALIC_NAME.test(baseName),
  };
}

const FILL_AND_STROKE_MODE = 2;

/** Office programs draw a line in their own colour around the letters of a font that has no bold ones. */
export const isThickened = ({ renderMode, fill, stroke }: TextRun) =>
  renderMode === FILL_AND_STROKE_MODE && colourKey(fill) === colourKey(stroke);

export function styleOf(model: PageModel, run: TextRun): TextStyle {
  const { bold, italic } = fontStyle(model.fonts.get(run.fontKey)!);
  return {
    fontKey: run.fontKey,
    size: run.userSize,
    color: [...run.fill],
    bold: bold || isThickened(run),
    italic: italic || hasSimulatedItalic(run),
    charSpacing: letterSpacing(run),
  };
}

/** In text sizes: where lines would stand closer, the leading is left over from other text. */
const TIGHTEST_LEADING = 0.8;
/** In text sizes, where nothing else tells how far lines are apart. */
export const USUAL_LEADING = 1.2;

/** The leading that the content states, else a usual one. A formula's steps often leave one behind in which no lines could stand. */
export function drawnLeading(run: TextRun): number {
  const stated = run.leading * run.userScale[1];
  return stated >= TIGHTEST_LEADING * run.userSize ? stated : USUAL_LEADING * run.userSize;
}
