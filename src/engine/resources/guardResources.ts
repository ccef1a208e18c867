// Runs at the end of every change: mends references to fonts and pictures that an undo has taken away, or refuses the change.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { rebuildAppearance } from './rebuildAppearance';
import { appearanceStreams, scanResources, type Problem } from './scanResources';
import { standardFor } from './standardFonts';
import { addSimpleFontSafe } from './undoSafe';

export class ResourceGuardError extends Error {
  constructor() {
    super(
      'This change was not applied because a font or picture would have gone missing after undo. ' +
        'Save the file, close it and open it again, then repeat the change.',
    );
  }
}

/** `base` is the object count at which the journal started. Call it inside the change's operation, which its repairs join. */
export function guardResources(pdf: PDFDocument, base: number, indexes: number[] | 'all'): void {
  if (pdf.countObjects() <= base) return;
  const seen = new Set<number>();

  for (const page of pagesAt(pdf, indexes)) {
    if (problemsOf([page.getInheritable('Resources')], base, seen).length) throw new ResourceGuardError();
    page.get('Annots').forEach(annotation => {
      if (!annotation.isDictionary() || repairFonts(pdf, problemsOf(appearanceResources(annotation), base, seen))) return;
      const isRebuilt = rebuildAppearance(pdf, annotation, page);
      if (!isRebuilt || problemsOf(appearanceResources(annotation), base, new Set()).length) throw new ResourceGuardError();
    });
  }

  const formResources = pdf.getTrailer().get('Root', 'AcroForm', 'DR');
  if (!repairFonts(pdf, problemsOf([formResources], base, seen))) throw new ResourceGuardError();
}

function pagesAt(pdf: PDFDocument, indexes: number[] | 'all'): PDFObject[] {
  const count = pdf.countPages();
  const chosen = indexes === 'all' ? Array(count).keys() : new Set(indexes);
  return [...chosen].filter(index => index >= 0 && index < count).map(index => pdf.findPage(index));
}

function appearanceResources(annotation: PDFObject): PDFObject[] {
  return appearanceStreams(annotation).map(stream => stream.get('Resources'));
}

function problemsOf(dictionaries: PDFObject[], base: number, seen: Set<number>): Problem[] {
  const problems: Problem[] = [];
  for (const resources of dictionaries) scanResources(resources, base, seen, problems);
  return problems;
}

/** Puts the standard fonts back, which their names tell. True when no problem is left. */
function repairFonts(pdf: PDFDocument, problems: Problem[]): boolean {
  return problems.every(({ container, name, kind }) => {
    const standard = kind === 'font' ? standardFor(name) : undefined;
    if (!standard) return false;
    destroyAfter(new mupdf.Font(standard.font), font =>
      container.put(name, addSimpleFontSafe(pdf, font, standard.encoding, `name:${standard.font}`)),
    );
    return true;
  });
}
