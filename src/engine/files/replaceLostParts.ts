// What the pages of a repaired file name, and the file no longer holds. The PDF library draws such text in its own font; other readers
// leave it out, so that a page may be white there.
import type { PDFDocument, PDFObject } from 'mupdf';
import { elements, entries, get, isPresent, nameOf } from '../base/pdfObjects';
import { allDrawings, usedNames } from '../content/drawings';

const STAND_IN = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica', Encoding: 'WinAnsiEncoding' };
/** The name that forms give the font of their ticks. In other letters, a tick is a "4". */
const TICKS = 'ZaDb';
const FONT_OF_TICKS = { Type: 'Font', Subtype: 'Type1', BaseFont: 'ZapfDingbats' };

/** Changes the document. */
export function replaceLostParts(pdf: PDFDocument): void {
  let standIn: PDFObject | undefined;
  for (const drawing of allDrawings(pdf)) {
    dropLostContent(drawing.holder);
    const listed = get(drawing.resources, 'Font');
    const lost = entries(listed).flatMap(([name, font]) => (isWhole(font) ? [] : name));
    // A form with resources of its own may take from its page what these don't list.
    const mayBorrow = !isPresent(get(drawing.holder, 'Contents')) && get(drawing.holder, 'Resources').isDictionary();
    if (!mayBorrow) lost.push(...[...usedNames(drawing).Font].filter(name => !isPresent(get(listed, name))));
    if (!lost.length) continue;
    const fonts = dictionaryIn(dictionaryIn(drawing.holder, 'Resources', drawing.resources), 'Font');
    for (const name of lost) fonts.put(name, name === TICKS ? FONT_OF_TICKS : (standIn ??= pdf.addObject(STAND_IN)));
  }
}

/** One of two-byte codes has its letters in another object. */
function isWhole(font: PDFObject): boolean {
  return font.isDictionary() && (nameOf(get(font, 'Subtype')) !== 'Type0' || font.get('DescendantFonts', 0).isDictionary());
}

function dictionaryIn(holder: PDFObject, key: string, known = get(holder, key)): PDFObject {
  return known.isDictionary() ? known : holder.put(key, {});
}

/** The page's other streams are drawn without it. */
function dropLostContent(holder: PDFObject): void {
  const contents = get(holder, 'Contents');
  if (!contents.isArray()) return;
  for (let at = elements(contents).length - 1; at >= 0; at--) if (!contents.get(at).isStream()) contents.delete(at);
}
