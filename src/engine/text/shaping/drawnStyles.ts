// Some fonts have no name that tells what they are, as the bitmap fonts of TeX's papers and the "CIDFont+F1" of a printer to PDF. Their
// letters' stems do, and the names in their programs.
import type { Font, PDFDocument } from 'mupdf';
import { groupBy } from '../../base/groups';
import { fallbackFamily, spokenFamily } from '../../../shared/text/fontNames';
import type { Glyph, PageModel, TextRun } from '../../content/model';
import { cachedFont } from '../../fonts/resolveFont';
import type { FontInfo } from '../../fonts/types';
import { getFontProgram } from '../../fonts/describeFont';
import { isLetter, textRuns } from '../../paragraphs/runs';
import { inkOf } from '../../letters/glyphShapes';
import { statedSize, visitDrawnGlyphs } from '../../letters/drawnGlyphs';
import { programFamily, programStyle, type ProgramStyle } from './fontTables';

interface Style extends Pick<FontInfo, 'bold' | 'italic' | 'serif'> {
  /** None of its letters shows whether it has serifs. */
  isGuessed?: boolean;
}

/** Letters that begin with a stem. */
const [TALL, CAPITAL, LOW] = ['bhkl', 'BDEFHIKLPR', 'mnr'];
const ROUND = 'aeo';
/** Their stems stand free, and are as wide at the foot as above unless they have serifs. */
const FREE_FOOTED = 'FHPRhkmn';
/** Italics have them at their capitals alone. */
const FREE_FOOTED_IN_ITALICS = 'FHIKNPR';
/** How many times as wide as the stem its foot is at least; and in outlines, which have no ragged edges. */
const [LEAST_SERIF, LEAST_SERIF_OF_OUTLINE] = [1.5, 1.25];
/** How much wider their stems are against their height than those of tall letters. */
const [CAPITAL_WIDER, LOW_WIDER] = [1.25, 1.5];
/** Upright stems have 0, slanted ones 0.16 to 0.25. In italics, low letters begin with a curve. */
const SLANTED = 0.1;
/** Small sizes of bitmap fonts are drawn heavier: at 10 points, stems have up to 0.13 of the height, and bold ones 0.16 or more. */
const heaviestBitmap = (size: number) => 0.1 + 0.36 / size;
const HEAVIEST_OUTLINE = 0.155;

const SAME_HEIGHT = 0.88;

/** Of 255. */
const FAINT = 25;
/** Pixels for a text size; the side of the square that is looked at, where in it the letter stands, and where its serifs are. */
const SCALE = 60;
const SIDE = 2 * SCALE;
const [LEFT, BASELINE] = [0.5 * SCALE, 1.4 * SCALE];
const SERIF_HEIGHT = 3;

const styles = new WeakMap<FontInfo, Style>();

/** Changes the fonts of the model. The sizes of its text must be true. */
export function readDrawnStyles(pdf: PDFDocument, model: PageModel): void {
  const nameless = [...model.fonts.values()].filter(({ baseName }) => !spokenFamily(baseName));
  lookAt(pdf, model, nameless);
  // A printer to PDF says of Arial that it has serifs, also of the font that holds no more than its "ő".
  const areFlagsUntrue = nameless.some(font => font.serif && styles.get(font)?.serif === false);
  for (const font of nameless) {
    const [drawn, family] = [styles.get(font), familyInProgram(pdf, font)];
    if (!drawn && !family) continue;
    const [bold, italic] = [font.bold || !!drawn?.bold, font.italic || !!drawn?.italic];
    const serif = font.serif && (drawn && !drawn.isGuessed ? drawn.serif : !areFlagsUntrue);
    model.fonts.set(font.key, { ...font, baseName: family ?? font.baseName, bold, italic, serif });
  }
  // Some libraries name all fonts of a family alike.
  const alike = groupBy(model.fonts.values(), ({ baseName }) => baseName).filter(({ length }) => length > 1);
  for (const font of alike.flat()) {
    const inProgram = styleInProgram(pdf, font);
    const [bold, italic] = [font.bold || !!inProgram?.bold, font.italic || !!inProgram?.italic];
    model.fonts.set(font.key, { ...font, bold, italic });
  }
}

const stated = new WeakMap<FontInfo, ProgramStyle | undefined>();

function styleInProgram(pdf: PDFDocument, font: FontInfo): ProgramStyle | undefined {
  if (!stated.has(font)) {
    const program = getFontProgram(pdf, font);
    stated.set(font, program ? programStyle(program, font) : undefined);
  }
  return stated.get(font);
}

const families = new WeakMap<FontInfo, string | undefined>();

function familyInProgram(pdf: PDFDocument, font: FontInfo): string | undefined {
  if (!families.has(font)) {
    const program = getFontProgram(pdf, font);
    const family = program ? programFamily(program) : undefined;
    families.set(font, family && spokenFamily(family) ? family : undefined);
  }
  return families.get(font);
}

/** Of a font with a name, which tells more, only whether it has serifs. */
export function drawnStyle(pdf: PDFDocument, model: PageModel, font: FontInfo): Partial<Style> | undefined {
  if (spokenFamily(font.baseName)) return { serif: hasSerifs(pdf, model, font) };
  lookAt(pdf, model, [font]);
  return styles.get(font);
}

const serifs = new WeakMap<FontInfo, boolean | undefined>();

/** Of a font whose name doesn't tell it. Nothing where the page has none of the letters that do. */
export function hasSerifs(pdf: PDFDocument, model: PageModel, font: FontInfo): boolean | undefined {
  if (font.subtype === 'Type3' || fallbackFamily(font.baseName, '') !== 'Liberation Sans') return undefined;
  if (!serifs.has(font)) serifs.set(font, showsSerifs(pdf, model, font));
  return serifs.get(font);
}

function showsSerifs(pdf: PDFDocument, model: PageModel, { key, italic }: FontInfo): boolean | undefined {
  const telling = italic ? FREE_FOOTED_IN_ITALICS : FREE_FOOTED;
  const samples = new Map<string, Glyph>();
  for (const { fontKey, glyphs } of textRuns(model)) {
    if (fontKey === key)
      for (const glyph of glyphs) if (glyph.unicode && telling.includes(glyph.unicode)) samples.set(glyph.unicode, glyph);
  }
  if (!samples.size) return undefined;
  const feet: number[] = [];
  visitDrawnGlyphs(pdf, model, [...samples.values()], (_, program, gid) => {
    const stem = stemOf(program, gid);
    if (stem) feet.push(stem.foot);
  });
  const foot = median(feet);
  return foot === undefined ? undefined : foot > LEAST_SERIF_OF_OUTLINE;
}

function lookAt(pdf: PDFDocument, model: PageModel, fonts: FontInfo[]): void {
  const unseen = fonts.filter(font => !styles.has(font));
  if (!unseen.length) return;
  const runs = textRuns(model);
  const samples = new Map(
    unseen.flatMap(font => {
      const run = runs.find(({ fontKey, glyphs }) => fontKey === font.key && glyphs.some(isLetter));
      return run ? [[run.glyphs.find(isLetter)!, { font, run }] as const] : [];
    }),
  );
  if (samples.size)
    visitDrawnGlyphs(pdf, model, [...samples.keys()], (glyph, program, gid) => {
      const { font, run } = samples.get(glyph)!;
      if (gid === glyph.code && !styles.has(font)) styles.set(font, styleOf(pdf, font, program, run));
    });
}

function styleOf(pdf: PDFDocument, info: FontInfo, font: Font, run: TextRun): Style {
  const codes = cachedFont(pdf, info)?.reverse();
  const isBitmap = info.subtype === 'Type3';
  const stemsOf = (letters: string) =>
    [...letters].flatMap(letter => {
      // Where names such as "g104" tell nothing, the codes are those of Latin text.
      const code = codes?.get(letter) ?? (isBitmap ? letter.charCodeAt(0) : undefined);
      return (code !== undefined && stemOf(font, code, run)) || [];
    });
  const [tall, capital, low] = [TALL, CAPITAL, LOW].map(stemsOf) as [Stem[], Stem[], Stem[]];
  // Some producers number a font's glyphs anew, and its codes then name other letters.
  if (![tall, capital].every(areOfOneHeight)) return { bold: false, italic: false, serif: info.serif, isGuessed: true };
  // In small capitals, an "a" is as high as an "l".
  const isSmallCapitals = tall.length > 0 && stemsOf(ROUND).some(({ height }) => height > SAME_HEIGHT * tall[0]!.height);
  const weights = [
    ...tall.map(({ weight }) => (isSmallCapitals ? weight / CAPITAL_WIDER : weight)),
    ...capital.map(({ weight }) => weight / CAPITAL_WIDER),
    ...(isSmallCapitals ? [] : low.map(({ weight }) => weight / LOW_WIDER)),
  ];
  const slant = median([...tall, ...capital].map(({ slant }) => slant)) ?? 0;
  const heaviest = isBitmap ? heaviestBitmap(run.userSize) : HEAVIEST_OUTLINE;
  const feet = median(stemsOf(FREE_FOOTED).map(({ foot }) => foot));
  return {
    bold: (median(weights) ?? 0) > heaviest,
    italic: slant > SLANTED,
    // Italics have them at their capitals alone.
    serif: (feet ?? 0) > LEAST_SERIF || (info.serif && (feet === undefined || slant > SLANTED)),
    isGuessed: feet === undefined,
  };
}

function areOfOneHeight(stems: Stem[]): boolean {
  const heights = stems.map(({ height }) => height);
  return !stems.length || Math.min(...heights) >= SAME_HEIGHT * Math.max(...heights);
}

export const median = (values: number[]): number | undefined => [...values].sort((a, b) => a - b)[values.length >> 1];

interface Stem {
  /** Of the letter, in pixels. */
  height: number;
  /** How far the stem leans to the right, for its height. */
  slant: number;
  /** Its width, for the letter's height. */
  weight: number;
  /** How much wider it is where it stands on the line. */
  foot: number;
}

/** The first from the left. A run tells how a font is used that draws itself. */
function stemOf(font: Font, gid: number, run?: TextRun): Stem | undefined {
  const [across, up] = run ? statedSize(run) : [1, 1];
  const ink = inkOf(font, gid, [SCALE * across, 0, 0, -SCALE * up, LEFT, BASELINE], SIDE);
  const rows = Array.from({ length: SIDE }, (_, row) => ink.subarray(row * SIDE, (row + 1) * SIDE));
  const isInked = (row: Uint8ClampedArray) => row.some(level => level > 127);
  const [top, foot] = [rows.findIndex(isInked), rows.findLastIndex(isInked) + 1];
  const height = foot - top;
  // Serifs and curves lie at the ends.
  const middle = top < 0 ? [] : rows.slice(Math.round(top + 0.3 * height), Math.round(foot - 0.2 * height));
  const stemIn = (row: Uint8ClampedArray) => {
    const start = row.findIndex(level => level > FAINT);
    if (start < 0) return [];
    const end = row.findIndex((level, column) => column > start && level <= FAINT);
    return { left: start + 1 - row[start]! / 255, width: row.subarray(start, end).reduce((sum, level) => sum + level, 0) / 255 };
  };
  const edges = middle.flatMap(stemIn);
  const half = edges.length >> 1;
  if (!half) return undefined;
  const leftOf = (some: typeof edges) => some.reduce((sum, { left }) => sum + left, 0) / half;
  const width = median(edges.map(edge => edge.width))!;
  const lowest = rows.slice(foot - SERIF_HEIGHT, foot).flatMap(stemIn);
  return {
    height,
    slant: (leftOf(edges.slice(0, half)) - leftOf(edges.slice(-half))) / (edges.length - half),
    weight: width / height,
    foot: Math.max(...lowest.map(edge => edge.width)) / width,
  };
}
