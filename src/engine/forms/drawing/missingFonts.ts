// Many forms name fonts that they don't hold, and what a browser has then written into a field is drawn without its accents, by
// some readers not at all.
import type { PDFDocument, PDFObject } from 'mupdf';
import { prepareForNewObjects } from '../../../mupdf/objects/references';
import { dictionaryAt } from '../../base/dictionaries';
import { get, isPresent } from '../../base/pdfObjects';
import { drawingOf, usedNames } from '../../content/drawings';
import { nearestStandard, standardFor } from '../../resources/standardFonts';
import { formOf, isChoice, typeOf, widgetsOf } from '../fieldTree';

/** Gives each field's appearance the fonts that it names: the form's own, else the standard font that comes nearest. */
export function enterMissingFonts(pdf: PDFDocument): void {
  if (!missingFonts(pdf).length) return;
  prepareForNewObjects(pdf);
  const made = new Map<string, PDFObject>();
  function standIn(name: string): PDFObject {
    const { font } = standardFor(nearestStandard(name).resource)!;
    if (!made.has(font))
      made.set(font, pdf.addObject({ Type: 'Font', Subtype: 'Type1', BaseFont: font, Encoding: 'WinAnsiEncoding' }));
    return made.get(font)!;
  }
  for (const { appearance, name } of missingFonts(pdf)) {
    const own = get(formOf(pdf), 'DR').get('Font', name);
    dictionaryAt(dictionaryAt(appearance, 'Resources'), 'Font').put(name, own.isDictionary() ? own : standIn(name));
  }
}

function missingFonts(pdf: PDFDocument): { appearance: PDFObject; name: string }[] {
  const fields = widgetsOf(pdf).filter(({ dictionary }) => typeOf(dictionary) === 'text' || isChoice(typeOf(dictionary)));
  return fields.flatMap(({ dictionary, pageIndex }) => {
    const appearance = dictionary.get('AP', 'N');
    if (!appearance.isStream()) return [];
    // Without resources of its own, it has those of the page.
    const drawing = drawingOf(appearance, pdf.findPage(pageIndex).getInheritable('Resources'))!;
    const named = [...usedNames(drawing).Font];
    return named.filter(name => !isPresent(drawing.resources.get('Font', name))).map(name => ({ appearance, name }));
  });
}
