import type { PDFObject } from 'mupdf';
import { get, nameOf } from '../base/pdfObjects';
import { SUBSET_PREFIX } from '../fonts/describeFont';

/** Whether the font has lost the letters that nobody drew when it was cut down. */
export function isSubset(font: PDFObject): boolean {
  const names = [font, font.get('DescendantFonts', 0)].flatMap(part => [
    get(part, 'BaseFont'),
    get(get(part, 'FontDescriptor'), 'FontName'),
  ]);
  return names.some(name => SUBSET_PREFIX.test(nameOf(name)));
}
