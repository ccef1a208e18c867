// Writes a word such as "Redacted" into each marked area.
import type { PDFDocument } from 'mupdf';
import type { BoxFonts } from '../annots/drawing/BoxFonts';
import { LineWriter } from '../annots/drawing/LineWriter';
import { layoutsFor } from '../annots/drawing/setText';
import { bounds, concat, distance, point, type Matrix, type Point } from '../base/geometry';
import { latinBytes } from '../base/latinText';
import { appendContent } from '../content/changing/appendContent';
import { pageResources } from '../edit/PrivateResources';
import { patchesOf, type RedactionArea } from './areas';
import { outline, pageToUser, written } from './paintOver';

const SIZE = { least: 3, most: 11 };
/** The shares of an area's height and width that the text may take. */
const ROOM = { height: 0.72, width: 0.92 };
const SMALLEST_SIDE = 2;

/** `fonts` must have been prepared for the text. */
export function drawOverlayText(
  pdf: PDFDocument,
  index: number,
  areas: RedactionArea[],
  wanted: string,
  { isWhite, fonts }: { isWhite: boolean; fonts: BoxFonts },
): void {
  const text = wanted.trim();
  const layout = layoutsFor(text, { fonts, font: 'Helv' });
  const advance = layout(text, 1).width;
  if (!advance) return;
  const places = patchesOf(areas).flatMap(({ corners }) => placeIn(corners, advance) ?? []);
  if (!places.length) return;
  const toUser = pageToUser(pdf, index);
  const writer = new LineWriter();
  const lines = places.map(({ corners, size, matrix }) => {
    const shown = writer.write(layout(text, size), 0, 0);
    return `q ${outline(corners, toUser)} W n ${written(concat(matrix, toUser))} cm ${isWhite ? 1 : 0} g\n${shown}Q\n`;
  });
  const box = bounds(places.flatMap(({ corners }) => corners.map(corner => point(corner, toUser))));
  const form = pdf.addStream(latinBytes(lines.join('')), {
    Type: 'XObject',
    Subtype: 'Form',
    BBox: box,
    Resources: { Font: {} },
  });
  writer.enterFonts(form.get('Resources', 'Font'), fonts);
  appendContent(pdf, index, `/${pageResources(pdf, index).add('PellixForm', form)} Do\n`);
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
