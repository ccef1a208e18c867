// A page's lines as the text layer has them, and the quads of stretches of them.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { lines } from '../../mupdf/lines';
import type { TextLine } from '../../shared/operations/core';
import type { Quad } from '../../shared/pageSpaces';
import { expand, type Rect } from '../base/geometry';
import { TEXT_OPTIONS } from '../core/readPage';
import { intersects, type Patch } from './areas';

export const isBlank = (text: string) => text.trim() === '';

export function pageLines(pdf: PDFDocument, index: number): TextLine[] {
  return destroyAfter(pdf.loadPage(index), page => destroyAfter(page.toStructuredText(TEXT_OPTIONS), lines));
}

/** Only those that come within a point of a patch. */
export function linesAround(pdf: PDFDocument, index: number, patches: Patch[], options = TEXT_OPTIONS): TextLine[] {
  const isNear = (bbox: Rect) => patches.some(patch => intersects(expand(bbox, 1), patch.box));
  return destroyAfter(pdf.loadPage(index), page => destroyAfter(page.toStructuredText(options), text => lines(text, isNear)));
}

/** Around the characters from `start` to `end`, in UTF-16 units. Nothing when all of them are white space. */
export function quadOfRange({ chars, direction }: TextLine, start: number, end: number): Quad<'shown'> | undefined {
  const quads: Quad<'shown'>[] = [];
  let offset = 0;
  for (const { c, quad } of chars) {
    if (offset + c.length > start && offset < end && !isBlank(c)) quads.push(quad);
    offset += c.length;
  }
  return quads.length ? mergeLineQuads(quads, direction) : undefined;
}

/** From the left edge of the first along the line to the right edge of the one that reaches furthest. */
function mergeLineQuads(quads: Quad<'shown'>[], direction: TextLine['direction']): Quad<'shown'> {
  const [dx, dy] = direction[0] || direction[1] ? direction : [1, 0];
  const along = (quad: Quad<'shown'>, edge: 0 | 2) =>
    (quad[edge] + quad[edge + 4]!) * dx + (quad[edge + 1]! + quad[edge + 5]!) * dy;
  const first = quads.reduce((best, quad) => (along(quad, 0) < along(best, 0) ? quad : best));
  const last = quads.reduce((best, quad) => (along(quad, 2) >= along(best, 2) ? quad : best));
  // In vertical writing the characters stay upright, so it is their upper and lower edges that lie across the line.
  const [downX, downY] = [first[4] - first[0], first[5] - first[1]];
  const runsDown = downX * dx + downY * dy > Math.abs(downX * dy - downY * dx);
  if (runsDown) return [first[0], first[1], first[2], first[3], last[4], last[5], last[6], last[7]];
  return [first[0], first[1], last[2], last[3], first[4], first[5], last[6], last[7]];
}
