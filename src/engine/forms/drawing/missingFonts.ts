// Many forms name fonts that they don't hold, and what a browser has then written into a field is drawn without its accents, by
// some readers not at all.
import type { PDFDocument, PDFObject } from 'mupdf';
import { prepareForNewObjects } from '../../../mupdf/references';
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
  const appearances = fields.map(({ dictionary }) => dictionary.get('AP', 'N')).filter(appearance => appearance.isStream());
  return appearances.flatMap(appearance => {
    const named = [...usedNames(drawingOf(appearance, pdf.newNull())!).Font];
    return named.filter(name => !isPresent(appearance.get('Resources', 'Font', name))).map(name => ({ appearance, name }));
  });
}
