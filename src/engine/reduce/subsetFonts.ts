// Cuts fonts down to the letters that are drawn, except those that something will go on writing with.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { catalogOf, entries, nameOf } from '../base/pdfObjects';
import { invalidateFontCache } from '../fonts/resolveFont';
import { RESOURCE_KEY } from '../resources/undoSafe';
import { overlookedFonts } from './overlookedFonts';

const PROGRAM_KEYS = ['FontFile', 'FontFile2', 'FontFile3'];

export function subsetFonts(pdf: PDFDocument): void {
  const formFonts = entries(catalogOf(pdf).get('AcroForm', 'DR', 'Font')).map(([, font]) => font);
  const putBack = [...formFonts, ...overlookedFonts(pdf)].flatMap(hidePrograms);
  // MuPDF first reads all pages: when one of them fails, no font has been touched.
  attempt(() => pdf.subsetFonts());
  for (const restore of putBack) restore();
  forgetReuse(pdf);
  mupdf.emptyStore();
  invalidateFontCache(pdf);
}

/** MuPDF passes over a font that seems not to be embedded. Answers the ways back. */
function hidePrograms(font: PDFObject): (() => void)[] {
  const descendant = font.get('DescendantFonts', 0);
  const descriptor = (descendant.isDictionary() ? descendant : font).get('FontDescriptor');
  return PROGRAM_KEYS.flatMap(key => {
    const program = descriptor.get(key);
    const whole = program.isStream() && attempt(() => destroyAfter(program.readStream(), data => data.asUint8Array().slice()));
    if (!whole) return [];
    const storedLength = program.get('Length').asNumber();
    descriptor.delete(key);
    return () => {
      descriptor.put(key, program);
      // A font of the pages may have the same program.
      if (program.get('Length').asNumber() === storedLength) return;
      program.writeStream(whole);
      if (key === 'FontFile2') program.put('Length1', whole.length);
    };
  });
}

/** Text that is added later must bring its own font: one of ours may now lack its letters. */
function forgetReuse(pdf: PDFDocument): void {
  for (let number = 1, count = pdf.countObjects(); number < count; number++) {
    destroyAfter(pdf.newIndirect(number), object => {
      if (object.get(RESOURCE_KEY).isString() && nameOf(object.get('Type')) === 'Font') object.delete(RESOURCE_KEY);
    });
  }
}
