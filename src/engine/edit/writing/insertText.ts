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
  /** What it stands for, when the run has no text of its own. */
  reads?: string;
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
  /** Shaped already; they need a font program, and `text` or `actualText`, or all tell what they stand for. */
  glyphs?: PlacedGlyph[];
  /** What of each glyph's advance is letter spacing. */
  charSpacing?: number;
  /** How far above its origin it stands. */
  rise?: number;
  actualText?: string;
  /** With "rtl" the last glyph is written first, each at its own place. Without any, the text decides. */
  direction?: string;
  /** The tag of marked content around the run. */
  markTag?: string;
}

const CLIP_OPERATORS = ['m', 'l', 'c', 'v', 'y', 'h', 're', 'W', 'W*', 'n'];
const LARGEST_GLYPH_ID = 0xffff;
/** In thousandths of the text size: a reader can't show less. */
const LEAST_SHIFT = 0.01;
const SHIFT_DECIMALS = 3;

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
  fonts.nameGlyphs(
    runs.filter(tellsItself).flatMap(({ font: choice, glyphs = [] }) => {
      const { font } = fonts.encode(choice, '', []);
      return glyphs.map(({ gid, reads }) => ({ font, gid, reads: reads! }));
    }),
  );
  return append(doc, model, runs.map(run => writeText(run, fonts, resources)).join(''), 'text');
}

/** Opens a span that reads as this text. */
export function actualText(text: string): string {
  const units = Array.from({ length: text.length }, (_, index) => text.charCodeAt(index));
  return `/Span <</ActualText ${hexString(twoByteCodes([0xfeff, ...units]))}>> BDC\n`;
}

/** Whether the first letter is one of a script that runs from right to left. */
export function rtlText(text: string): boolean {
  return /^\P{L}*?[\u0590-\u08ff\ufb50-\ufeff]/u.test(text);
}

/** Its glyphs tell how it reads. */
const tellsItself = ({ glyphs, text, actualText: told }: InsertTextSpec) =>
  glyphs !== undefined && !text && !told && glyphs.every(({ reads }) => reads);

function validateRun(run: InsertTextSpec): void {
  const { color, size, renderMode = 0, clip = '', origin, glyphs } = run;
  validRGB(color);
  if (!Number.isFinite(size) || size <= 0) throw new Error('Text size must be positive');
  if (renderMode !== 0 && renderMode !== 3) throw new ContentEditError('Only filled or invisible inserted text is supported');
  if (!isClipOnly(clip)) throw new ContentEditError('Invalid vector clipping state');
  if (!areFinite(origin, 2)) throw new Error('Invalid text origin');
  validMatrix(textMatrixOf(run));
  if (glyphs && !glyphs.every(isValidGlyph)) throw new Error('Invalid shaped glyph');
  if (glyphs && !run.actualText && !run.text && !tellsItself(run))
    throw new ContentEditError('Shaped glyphs require logical text or ActualText');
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
  const { text = '', glyphs, size, color, renderMode = 0, clip, layers = [], markTag, charSpacing = 0, rise = 0 } = run;
  const gids = glyphs?.map(({ gid }) => gid);
  const { font, bytes } = fonts.encode(run.font, text, gids);
  const logicalText = run.actualText ?? (text && (glyphs || /[\u0590-\u08ff]/.test(text)) ? text : undefined);
  const shows = glyphs
    ? glyphShows(run, glyphs, logicalText, fonts, font)
    : `${nums(textMatrixOf(run))} Tm ${hexString(bytes)} Tj\n`;
  const settings = (charSpacing ? `${number(charSpacing)} Tc\n` : '') + (rise ? `${number(rise)} Ts\n` : '');

  let content = `BT\n${serializeName(resources.add('PellixFont', font))} ${number(size)} Tf\n${renderMode} Tr\n${settings}${shows}ET\n`;
  if (logicalText !== undefined) content = `${actualText(logicalText)}${content}EMC\n`;
  if (markTag) content = `${serializeName(markTag)} BMC\n${content}EMC\n`;
  content = `q\n${clip ? `${clip.trimEnd()}\n` : ''}${nums(color)} rg\n${content}Q\n`;
  return layers.reduceRight((inner, layer) => resources.inLayer(layer, inner), content);
}

/**
 * One operation for all that stand on one line. From right to left, readers need each glyph of a text that is told as a whole by
 * itself. They turn others themselves.
 */
function glyphShows(
  run: InsertTextSpec,
  glyphs: PlacedGlyph[],
  logicalText: string | undefined,
  fonts: RunFonts,
  font: PDFObject,
): string {
  const textMatrix = textMatrixOf(run);
  const { size, charSpacing = 0 } = run;
  const isRightToLeft = run.direction ? run.direction === 'rtl' : rtlText(logicalText ?? '');
  let advanced = 0;
  const placed = glyphs.map(({ gid, dx, dy, advance, reads }) => {
    advanced += advance;
    return { gid, x: advanced - advance + dx, y: dy, reads };
  });
  const showAlone = ({ gid, x, y }: { gid: number; x: number; y: number }) =>
    `${nums(concat(translate(x, y), textMatrix))} Tm ${hexString(twoByteCodes([gid]))} Tj\n`;
  if (isRightToLeft && logicalText !== undefined) return placed.reverse().map(showAlone).join('');

  const widthOf = fonts.widthsOf(font);
  let content = '';
  let cursor: { x: number; y: number } | undefined;
  for (const { gid, x, y, reads } of placed) {
    if (logicalText === undefined && !fonts.readsAs(font, gid, reads!)) {
      content += `${cursor ? '] TJ\n' : ''}${actualText(reads!)}${showAlone({ gid, x, y })}EMC\n`;
      cursor = undefined;
      continue;
    }
    const shift = cursor?.y === y ? Number(((1000 * (cursor.x - x)) / size).toFixed(SHIFT_DECIMALS)) : undefined;
    if (shift === undefined) content += `${cursor ? '] TJ\n' : ''}${nums(concat(translate(x, y), textMatrix))} Tm [`;
    else if (Math.abs(shift) >= LEAST_SHIFT) content += `${shift} `;
    const start = shift === undefined ? x : cursor!.x - (Math.abs(shift) >= LEAST_SHIFT ? (shift / 1000) * size : 0);
    content += hexString(twoByteCodes([gid]));
    cursor = { x: start + (widthOf(gid) / 1000) * size + charSpacing, y };
  }
  return cursor ? `${content}] TJ\n` : content;
}

function hexString(bytes: Uint8Array): string {
  return serializeValue({ type: 'string', bytes });
}
