// Writes new runs of text at the end of a page.
import type { PDFDocument, PDFObject } from 'mupdf';
import { concat, IDENTITY, translate, type Matrix, type Point } from '../../base/geometry';
import { latinBytes } from '../../base/latinText';
import type { RGB } from '../../content/model';
import { serializeName, serializeValue } from '../../content/syntax/operands';
import { parseContent } from '../../content/syntax/parseContent';
import { append, type InsertionResult } from '../append';
import { areFinite, validMatrix, validRGB } from '../argumentChecks';
import { number, nums } from '../contentText';
import { ContentEditError } from '../errors';
import { pageResources, type PrivateResources } from '../PrivateResources';
import type { ContentEditOptions } from '../session/EditSession';
import { startingModel } from '../session/startingModel';
import { RunFonts, twoByteCodes, type RunFont } from './RunFonts';

/** In the units of the run's text space. */
export interface PlacedGlyph {
  gid: number;
  dx: number;
  dy: number;
  advance: number;
}

export interface InsertTextSpec {
  text?: string;
  font: RunFont;
  size: number;
  color: RGB;
  /** In user space. */
  origin: Point;
  /** The run's axes: a shear slants it, a rotation turns it. */
  matrix?: Matrix;
  /** 0 fills the letters, 3 leaves them invisible. */
  renderMode?: number;
  /** Content that sets clips in user space, and the layers that the run belongs to: see `getTextReflowState`. */
  clip?: string;
  layers?: PDFObject[];
  /** Shaped already; they need a font program, and `text` or `actualText`. */
  glyphs?: PlacedGlyph[];
  actualText?: string;
  /** With "rtl" the last glyph is written first, each at its own place. Without any, the text decides. */
  direction?: string;
  /** The tag of marked content around the run. */
  markTag?: string;
}

const CLIP_OPERATORS = ['m', 'l', 'c', 'v', 'y', 'h', 're', 'W', 'W*', 'n'];
const LARGEST_GLYPH_ID = 0xffff;

/** All runs go into one new stream, for one reading of the page. */
export function insertText(
  doc: PDFDocument,
  pageIndex: number,
  specs: InsertTextSpec | InsertTextSpec[],
  options: ContentEditOptions = {},
): InsertionResult {
  const runs = [specs].flat();
  if (runs.length === 0) throw new ContentEditError('Expected at least one text run');
  runs.forEach(validateRun);
  const model = startingModel(doc, pageIndex, options.model, false);
  const fonts = new RunFonts(doc, model);
  const resources = pageResources(doc, pageIndex);
  return append(doc, model, runs.map(run => writeText(run, fonts, resources)).join(''), 'text');
}

/** Opens a span that reads as this text. */
function actualText(text: string): string {
  const units = Array.from({ length: text.length }, (_, index) => text.charCodeAt(index));
  return `/Span <</ActualText ${hexString(twoByteCodes([0xfeff, ...units]))}>> BDC\n`;
}

/** Whether the first letter is one of a script that runs from right to left. */
export function rtlText(text: string): boolean {
  return /^\P{L}*?[\u0590-\u08ff\ufb50-\ufeff]/u.test(text);
}

function validateRun(run: InsertTextSpec): void {
  const { color, size, renderMode = 0, clip = '', origin, glyphs } = run;
  validRGB(color);
  if (!Number.isFinite(size) || size <= 0) throw new Error('Text size must be positive');
  if (renderMode !== 0 && renderMode !== 3) throw new ContentEditError('Only filled or invisible inserted text is supported');
  if (!isClipOnly(clip)) throw new ContentEditError('Invalid vector clipping state');
  if (!areFinite(origin, 2)) throw new Error('Invalid text origin');
  validMatrix(textMatrixOf(run));
  if (glyphs && !glyphs.every(isValidGlyph)) throw new Error('Invalid shaped glyph');
  if (glyphs && !run.actualText && !run.text) throw new ContentEditError('Shaped glyphs require logical text or ActualText');
}

function isClipOnly(content: string): boolean {
  const { operations, warnings } = parseContent(latinBytes(content));
  return (
    warnings.length === 0 &&
    operations.every(({ operator, operands }) => CLIP_OPERATORS.includes(operator) && operands.every(Number.isFinite))
  );
}

function isValidGlyph({ gid, dx, dy, advance }: PlacedGlyph): boolean {
  return Number.isInteger(gid) && gid >= 0 && gid <= LARGEST_GLYPH_ID && areFinite([dx, dy, advance], 3);
}

function textMatrixOf({ matrix = IDENTITY, origin }: InsertTextSpec): Matrix {
  return concat(matrix, translate(...origin));
}

function writeText(run: InsertTextSpec, fonts: RunFonts, resources: PrivateResources): string {
  const { text = '', glyphs, size, color, renderMode = 0, clip, layers = [], markTag } = run;
  const gids = glyphs?.map(({ gid }) => gid);
  const { font, bytes } = fonts.encode(run.font, text, gids);
  const logicalText = run.actualText ?? (glyphs || /[\u0590-\u08ff]/.test(text) ? text : undefined);
  const shows = glyphs ? glyphShows(run, glyphs, logicalText ?? '') : `${nums(textMatrixOf(run))} Tm ${hexString(bytes)} Tj\n`;

  let content = `BT\n${serializeName(resources.add('PellixFont', font))} ${number(size)} Tf\n${renderMode} Tr\n${shows}ET\n`;
  if (logicalText !== undefined) content = `${actualText(logicalText)}${content}EMC\n`;
  if (markTag) content = `${serializeName(markTag)} BMC\n${content}EMC\n`;
  content = `q\n${clip ? `${clip.trimEnd()}\n` : ''}${nums(color)} rg\n${content}Q\n`;
  return layers.reduceRight((inner, layer) => resources.inLayer(layer, inner), content);
}

function glyphShows(run: InsertTextSpec, glyphs: PlacedGlyph[], logicalText: string): string {
  const textMatrix = textMatrixOf(run);
  let advanced = 0;
  const shows = glyphs.map(({ gid, dx, dy, advance }) => {
    const placed = concat(translate(advanced + dx, dy), textMatrix);
    advanced += advance;
    return `${nums(placed)} Tm <${gid.toString(16).padStart(4, '0')}> Tj\n`;
  });
  const isRightToLeft = run.direction ? run.direction === 'rtl' : rtlText(logicalText);
  return (isRightToLeft ? shows.reverse() : shows).join('');
}

function hexString(bytes: Uint8Array): string {
  return serializeValue({ type: 'string', bytes });
}
