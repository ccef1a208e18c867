// The font programs that a worker can set text in: those that come with the app, this computer's, and a document's own.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import type { FontSource, SystemFont } from '../../../shared/operations/text';
import { LARGEST_FONT } from '../../../shared/limits';
import { bundledFonts, familyKey, normaliseFontName, type BundledFont } from '../../../shared/text/fontNames';
import { readAsset } from '../../base/assets';
import { getFontProgram } from '../../fonts/describeFont';
import type { FontInfo } from '../../fonts/types';
import { isOpenType } from '../../../shared/text/readFont';
import type { ProgramStyle } from '../shaping/fontTables';

/** `bold` and `italic` are what the program really is. */
export interface FontProgram extends ProgramStyle {
  family: string;
  program: Uint8Array;
  source: FontSource;
}

const MOST_FONTS_AT_ONCE = 64;

/** They belong to the worker, not to a document: the window sends them again, in their order, to a worker that takes over. */
const installed = new Map<string, FontProgram>();
const bundled = new Map<string, Promise<Uint8Array>>();
const embedded = new WeakMap<PDFDocument, Map<number, Uint8Array>>();

const keyOf = (family: string, { bold, italic }: ProgramStyle) => `${familyKey(family)}:${bold}:${italic}`;

/** Answers how many faces the worker then holds. */
export function registerSystemFonts(fonts: readonly SystemFont[]): number {
  if (fonts.length > MOST_FONTS_AT_ONCE) throw new Error('Too many fonts in one request.');
  for (const { family, style, bytes } of fonts) {
    if (bytes.byteLength > LARGEST_FONT) throw new Error('Font file is too large.');
    const program = bytes instanceof Uint8Array ? bytes : new Uint8Array(bytes);
    const { bold, italic } = normaliseFontName(`${family}-${style}`);
    if (isOpenType(program)) installed.set(keyOf(family, { bold, italic }), { family, program, source: 'system', bold, italic });
  }
  return installed.size;
}

export const systemFont = (family: string, style: ProgramStyle) => installed.get(keyOf(family, style));
/** In the order in which they were first registered. */
export const systemFonts = () => [...installed.values()];

/** The nearest style of a family that comes with the app. */
export async function bundledFont(family: string, { bold, italic }: ProgramStyle): Promise<FontProgram> {
  const rows = bundledFonts.filter(row => row.family === family && row.bold === bold);
  const row = rows.find(candidate => candidate.italic === italic) ?? rows[0]!;
  return { family, program: await loadOnce(row), source: 'bundled', bold: row.bold, italic: row.italic };
}

export async function bundledProgram(family: string, bold = false, italic = false): Promise<Uint8Array> {
  return (await bundledFont(family, { bold, italic })).program;
}

function loadOnce({ address }: BundledFont): Promise<Uint8Array> {
  if (!bundled.has(address)) bundled.set(address, readAsset(address));
  return bundled.get(address)!;
}

/** The same array each time, since shaping makes a face for every array that it meets. */
export function embeddedProgram(pdf: PDFDocument, font: FontInfo): Uint8Array | undefined {
  const program = attempt(() => getFontProgram(pdf, font));
  if (!program || !font.fontFile) return undefined;
  const programs = embedded.get(pdf) ?? new Map<number, Uint8Array>();
  embedded.set(pdf, programs);
  // After an undo, the object's number may be given to another program.
  const known = programs.get(font.fontFile.objNum);
  if (known?.length === program.length && known.every((byte, index) => byte === program[index])) return known;
  programs.set(font.fontFile.objNum, program);
  return program;
}
