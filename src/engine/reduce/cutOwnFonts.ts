// Cuts the fonts that we embed whole down to the letters that are drawn with them, in a copy that is about to be written: the open
// document goes on writing with them.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { copier } from '../../mupdf/objects/copier';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { lib, mupdf } from '../../mupdf/library';
import { walkValues } from '../../mupdf/objects/references';
import { joinBytes } from '../../shared/joinBytes';
import { dictionariesWith } from '../base/dictionaries';
import { entries, get, identityOf, nameOf, streamBytes } from '../base/pdfObjects';
import { STAMP_FONT_KEY } from '../content/changing/ownMarks';
import { allDrawings, type Drawing } from '../content/drawings';
import { LINE_FEED } from '../content/syntax/byteClasses';
import { hasType, name, type Operand } from '../content/syntax/operands';
import { parseContent } from '../content/syntax/parseContent';
import { cidWidths } from '../fonts/cidMetrics';
import { toUnicodeMap } from '../fonts/cmaps';
import { isSubset } from '../resources/isSubset';
import { writeNames } from '../resources/nameGlyphs';
import { cutProgram } from './FontCutter';
import { RESOURCE_KEY } from '../resources/undoSafe';

/** The codes that are drawn with each font, by its object number. They are glyph ids. */
type Codes = Map<number, Set<number>>;

/** Where it fails, as on damaged pages, the fonts stay whole: no save may fail for it. */
export function cutOwnFonts(pdf: PDFDocument): void {
  attempt(() => cutAll(pdf));
}

function cutAll(pdf: PDFDocument): void {
  const fonts = [RESOURCE_KEY, STAMP_FONT_KEY].flatMap(key => dictionariesWith(pdf, key)).filter(isWholeFont);
  if (fonts.length === 0) return;
  const codes: Codes = new Map(fonts.map(font => [font.asIndirect(), new Set()]));
  const lists = new Set<number>();
  for (const drawing of allDrawings(pdf)) {
    const list = get(drawing.resources, 'Font');
    lists.add(identityOf(list));
    const named = new Map(
      entries(list).flatMap(([key, font]) => (codes.has(font.asIndirect()) ? [[key, font.asIndirect()]] : [])),
    );
    if (named.size > 0) collectCodes(drawing, named, codes);
  }
  const needed = listedElsewhere(pdf, codes, lists);
  for (const [number, drawn] of codes)
    if (!needed.has(number))
      cutDown(
        pdf,
        pdf.newIndirect(number),
        [...drawn].toSorted((a, b) => a - b),
      );
}

function isWholeFont(resource: PDFObject): boolean {
  return resource.isIndirect() && get(resource, 'DescendantFonts').isArray() && !isSubset(resource);
}

function collectCodes({ streams }: Drawing, named: ReadonlyMap<string, number>, codes: Codes): void {
  const data = streams.flatMap(stream => [attempt(() => streamBytes(stream)) ?? [], [LINE_FEED]]);
  const saved: (number | undefined)[] = [];
  let font: number | undefined;
  const read = (operand: Operand | undefined): void => {
    if (Array.isArray(operand)) operand.forEach(read);
    if (!font || !hasType(operand, 'string')) return;
    for (let at = 1; at < operand.bytes.length; at += 2) codes.get(font)!.add((operand.bytes[at - 1]! << 8) | operand.bytes[at]!);
  };
  for (const { operator, operands } of parseContent(joinBytes(data)).operations) {
    if (operator === 'q') saved.push(font);
    else if (operator === 'Q') font = saved.pop();
    else if (operator === 'Tf') font = named.get(name(operands[0]));
    else if (['Tj', 'TJ', "'", '"'].includes(operator)) read(operands.at(-1));
  }
}

/** Those that something other than drawn content lists. A form goes on writing with its fonts. */
function listedElsewhere(pdf: PDFDocument, codes: Codes, lists: ReadonlySet<number>): Set<number> {
  const found = new Set<number>();
  walkValues(pdf, (value, _key, around) => {
    const number: number = lib._wasm_pdf_is_indirect(value) ? lib._wasm_pdf_to_num(value) : 0;
    if (codes.has(number) && !lists.has(lib._wasm_pdf_resolve_indirect(around))) found.add(number);
    return undefined;
  });
  return found;
}

function cutDown(pdf: PDFDocument, font: PDFObject, glyphs: number[]): void {
  const isOpenType = nameOf(font.get('DescendantFonts', 0, 'FontDescriptor', 'FontFile3', 'Subtype')) === 'OpenType';
  if (!isOpenType) cutWithMuPDF(pdf, font, glyphs);
  else if (!cutWithHarfBuzz(pdf, font, glyphs)) return;
  font.delete(RESOURCE_KEY);
  // Who goes on writing with the font looks here for its letters; and for a word, these tables are larger than the letters.
  const descendant = font.get('DescendantFonts', 0);
  const widths = cidWidths(descendant);
  descendant.put(
    'W',
    glyphs.flatMap(glyph => (widths.has(glyph) ? [glyph, [widths.get(glyph)!]] : [])),
  );
  const map = font.get('ToUnicode');
  if (!map.isStream()) return;
  const names = toUnicodeMap(map);
  writeNames(map, new Map(glyphs.flatMap(glyph => (names.has(glyph) ? [[glyph, names.get(glyph)!]] : []))));
}

/** It cuts fonts by what the pages of a document draw: here one that draws just these glyphs. */
function cutWithMuPDF(pdf: PDFDocument, font: PDFObject, glyphs: number[]): void {
  destroyAfter(new mupdf.PDFDocument(), scratch => {
    const copy = copier(pdf, scratch).copy(font);
    const shown = glyphs.map(glyph => glyph.toString(16).padStart(4, '0')).join('');
    scratch.insertPage(0, scratch.addPage([0, 0, 9, 9], 0, { Font: { F: copy } }, `BT /F 1 Tf <${shown}> Tj ET`));
    scratch.subsetFonts();
    const back = copier(scratch, pdf);
    for (const [key, value] of entries(copy)) font.put(key, back.copy(value));
  });
}

function cutWithHarfBuzz(pdf: PDFDocument, font: PDFObject, glyphs: number[]): boolean {
  const descendant = font.get('DescendantFonts', 0);
  const descriptor = descendant.get('FontDescriptor');
  const program = cutProgram(streamBytes(descriptor.get('FontFile3')), glyphs);
  if (!program) return false;
  descriptor.put('FontFile3', pdf.addStream(program, { Subtype: 'CIDFontType0C' }));
  const name = `${subsetTag(program)}+${nameOf(font.get('BaseFont'))}`;
  for (const part of [font, descendant]) part.put('BaseFont', pdf.newName(name));
  descriptor.put('FontName', pdf.newName(name));
  return true;
}

/** The six letters that tell apart what is left of a font in several files. */
function subsetTag(program: Uint8Array): string {
  const hash = program.reduce((value, byte) => (value * 31 + byte) % 26 ** 6, 0);
  return Array.from({ length: 6 }, (_, place) => String.fromCharCode(65 + (Math.floor(hash / 26 ** place) % 26))).join('');
}
