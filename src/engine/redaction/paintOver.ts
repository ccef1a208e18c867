// Draws above a page's own content, whatever state that content leaves behind.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { invert, point, type Matrix, type Point } from '../base/geometry';
import { get, isPresent, nameOf } from '../base/pdfObjects';
import { balanceOf, wrappingFor } from '../content/contentBalance';
import { contentRefs } from '../content/contentStreams';
import { serializeNumber } from '../content/operands';
import { STAMP_ROLE_KEY } from '../content/ownMarks';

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

/** Our stamps keep their places before and behind the page's own streams, so that they can be taken off again. */
export function appendContent(pdf: PDFDocument, index: number, content: string): void {
  const page = pdf.findPage(index);
  const streams = contentRefs(page);
  const own = streams.filter(stream => !isPresent(get(stream, STAMP_ROLE_KEY)));
  const inRoles = (...roles: string[]) => streams.filter(stream => roles.includes(nameOf(get(stream, STAMP_ROLE_KEY))));
  const { open, close } = wrappingFor(balanceOf(own));
  const [before, after] = [open, `\n${close}q\n${content}Q\n`].map(text => pdf.addStream(text, {}));
  page.put('Contents', [...inRoles('Behind', 'Guard'), before, ...own, after, ...inRoles('Close', 'Front')]);
}
