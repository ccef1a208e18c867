// Writes a word such as "Redacted" into each marked area.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { copyEntries } from '../base/dictionaries';
import { concat, distance, type Matrix, type Point } from '../base/geometry';
import { latinBytes } from '../base/latinText';
import { get, isPresent } from '../base/pdfObjects';
import { appendContent } from '../content/changing/appendContent';
import { serializeValue } from '../content/syntax/operands';
import { addSimpleFontSafe } from '../resources/undoSafe';
import { patchesOf, type RedactionArea } from './areas';
import { outline, pageToUser, written } from './paintOver';

const FONT_NAME = 'PellixRedact';
const SIZE = { least: 3, most: 11 };
/** The shares of an area's height and width that the text may take. */
const ROOM = { height: 0.72, width: 0.92 };
const SMALLEST_SIDE = 2;

export function drawOverlayText(pdf: PDFDocument, index: number, areas: RedactionArea[], wanted: string, isWhite: boolean): void {
  const text = wanted.trim().replace(/[^\x20-\x7e\xa0-\xff]/gu, '?');
  if (!text) return;
  destroyAfter(new mupdf.Font('Helvetica'), font => {
    const advance = [...text].reduce((sum, letter) => sum + font.advanceGlyph(font.encodeCharacter(letter.charCodeAt(0))), 0);
    const places = patchesOf(areas).flatMap(({ corners }) => placeIn(corners, advance) ?? []);
    if (!places.length) return;
    const name = enterFont(pdf, pdf.findPage(index), addSimpleFontSafe(pdf, font, 'Latin', 'name:Helvetica'));
    const toUser = pageToUser(pdf, index);
    const shown = serializeValue({ type: 'string', bytes: latinBytes(text) });
    const lines = places.map(({ corners, size, matrix }) => {
      const setting = `${isWhite ? 1 : 0} g /${name} ${written([size])} Tf ${written(concat(matrix, toUser))} Tm`;
      return `q ${outline(corners, toUser)} W n BT ${setting} ${shown} Tj ET Q\n`;
    });
    appendContent(pdf, index, lines.join(''));
  });
}

/** Centred, along the area's upper edge. Nothing where it would be too small to read. */
function placeIn(corners: Point[], advance: number): { corners: Point[]; size: number; matrix: Matrix } | undefined {
  const [upperLeft, upperRight, , lowerLeft] = corners as [Point, Point, Point, Point];
  const [width, height] = [distance(upperLeft, upperRight), distance(lowerLeft, upperLeft)];
  const size = Math.min(ROOM.height * height, SIZE.most, (ROOM.width * width) / advance);
  if (width < SMALLEST_SIDE || height < SMALLEST_SIDE || size < SIZE.least) return undefined;
  const along: Point = [(upperRight[0] - upperLeft[0]) / width, (upperRight[1] - upperLeft[1]) / width];
  const up: Point = [(upperLeft[0] - lowerLeft[0]) / height, (upperLeft[1] - lowerLeft[1]) / height];
  const centred: Matrix = [1, 0, 0, 1, (width - advance * size) / 2, height / 2 - 0.35 * size];
  return { corners, size, matrix: concat(centred, [...along, ...up, ...lowerLeft]) };
}

/** Answers the name under which the page finds the font. */
function enterFont(pdf: PDFDocument, page: PDFObject, font: PDFObject): string {
  const resources = copyEntries(pdf, page.getInheritable('Resources'));
  const fonts = copyEntries(pdf, get(resources, 'Font'));
  let name = FONT_NAME;
  for (let number = 1; isPresent(get(fonts, name)); number++) name = FONT_NAME + number;
  fonts.put(name, font);
  resources.put('Font', fonts);
  page.put('Resources', resources);
  return name;
}
