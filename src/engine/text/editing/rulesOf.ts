// The underlines of whole paragraphs, which are moved and removed with them.
import type { PDFDocument } from 'mupdf';
import type { PageModel } from '../../content/model';
import { findCompanions } from '../copying/movedAlong';
import { oldLines } from '../copying/oldLetters';
import { readingSpace } from '../copying/readingSpace';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import type { PageParagraph } from '../../paragraphs/runs';

/** The ids of the paths that draw them, but for those in `drawn`, which change by themselves. */
export function rulesOf(
  pdf: PDFDocument,
  model: PageModel,
  paragraphs: readonly PageParagraph[],
  drawn: ReadonlySet<string>,
): string[] {
  const companionsIn = findCompanions(pdf, model);
  return paragraphs.flatMap(paragraph => {
    const space = readingSpace(layoutBasis(model), paragraph.direction);
    const { rules } = companionsIn(paragraph, space, oldLines(paragraph, space) ?? []);
    return [...rules.keys()].filter(id => !drawn.has(id));
  });
}
