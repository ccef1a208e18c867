// Redaction marks: standard Redact annotations, which remove nothing until they are applied.
import type { PDFAnnotation, PDFDocument, PDFObject, PDFPage } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import type { TextChar, TextLine } from '../../shared/operations/core';
import { annotationsOf, subtypeOf } from '../base/pdfObjects';
import { insideRect, quadBounds, quadCenter } from '../base/quads';
import { areaQuads, intersects, type RedactionArea } from './areas';

export interface Mark extends RedactionArea {
  objectNumber: number;
}

export function isMark(annotation: PDFObject): boolean {
  return subtypeOf(annotation) === 'Redact';
}

/** Without loading the page. */
export function countMarks(pdf: PDFDocument, index: number): number {
  return annotationsOf(pdf.findPage(index)).filter(isMark).length;
}

/** A page that can't be found has none: nothing that it lacks may keep the others from being saved. */
export function countAllMarks(pdf: PDFDocument): number {
  let marks = 0;
  for (let index = 0; index < pdf.countPages(); index++) marks += attempt(() => countMarks(pdf, index)) ?? 0;
  return marks;
}

export function marksOnPage(pdf: PDFDocument, index: number): Mark[] {
  if (!countMarks(pdf, index)) return [];
  return destroyAfter(pdf.loadPage(index), page => {
    const annotations = page.getAnnotations();
    try {
      return annotations.filter(annotation => annotation.getType() === 'Redact').map(readMark);
    } finally {
      for (const annotation of annotations) annotation.destroy();
    }
  });
}

function readMark(annotation: PDFAnnotation): Mark {
  return {
    objectNumber: annotation.getObject().asIndirect(),
    rect: annotation.getBounds(),
    quads: attempt(() => annotation.getQuadPoints()) ?? [],
  };
}

export function createMark(page: PDFPage, place: Pick<RedactionArea, 'rect'> | Pick<RedactionArea, 'quads'>): void {
  destroyAfter(page.createAnnotation('Redact'), annotation => {
    if ('quads' in place) annotation.setQuadPoints(place.quads);
    else annotation.setRect(place.rect);
    annotation.update();
  });
}

/** What the area covers of each line. */
export function coveredTexts(lines: TextLine[], area: RedactionArea): string[] {
  const boxes = areaQuads(area).map(quadBounds);
  const touched = lines.filter(({ bbox }) => boxes.some(box => intersects(box, bbox)));
  const isCovered = isCoveredBy([area]);
  const texts = touched.map(({ chars }) =>
    chars
      .filter(isCovered)
      .map(({ c }) => c)
      .join('')
      .trim(),
  );
  return texts.filter(Boolean);
}

export function isCoveredBy(areas: RedactionArea[]): (char: TextChar) => boolean {
  const boxes = areas.flatMap(areaQuads).map(quadBounds);
  return ({ quad }) => boxes.some(box => insideRect(quadCenter(quad), box));
}
