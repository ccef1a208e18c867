// Paints areas above a page's own content.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { invert, point, type Matrix, type Point } from '../base/geometry';
import { appendContent } from '../content/changing/appendContent';
import { serializeNumber } from '../content/syntax/operands';

/** Each from 0 to 255. */
export type Colour = [red: number, green: number, blue: number];
export const WHITE: Colour = [255, 255, 255];

export interface Fill {
  /** On the page as shown. */
  corners: Point[];
  colour: Colour;
}

export function paintOver(pdf: PDFDocument, index: number, fills: Fill[]): void {
  if (!fills.length) return;
  const toUser = pageToUser(pdf, index);
  const paint = ({ corners, colour }: Fill) => `${written(colour.map(part => part / 255))} rg ${outline(corners, toUser)} f\n`;
  appendContent(pdf, index, fills.map(paint).join(''));
}

export function pageToUser(pdf: PDFDocument, index: number): Matrix {
  return invert(destroyAfter(pdf.loadPage(index), page => page.getTransform()));
}

/** A closed path. */
export function outline(corners: Point[], toUser: Matrix): string {
  return `${corners.map((corner, at) => `${written(point(corner, toUser))} ${at ? 'l' : 'm'}`).join(' ')} h`;
}

/** With three decimals. */
export function written(values: number[]): string {
  return values.map(value => serializeNumber(Number.isFinite(value) ? Number(value.toFixed(3)) : 0)).join(' ');
}
