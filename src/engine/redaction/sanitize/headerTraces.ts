// The file's name and the day, which earlier versions stored with every header, though its texts may show neither.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import type { HeaderFooterSpec } from '../../../shared/operations/pageStamps';
import { dictionariesWith } from '../../base/dictionaries';
import { get, textOf } from '../../base/pdfObjects';
import { STAMP_JSON_KEY } from '../../content/changing/ownMarks';

/** The stored settings that hold them. */
export function headersWithTraces(pdf: PDFDocument): PDFObject[] {
  return dictionariesWith(pdf, STAMP_JSON_KEY).filter(stored => {
    const settings = settingsIn(stored);
    return settings?.kind === 'header-footer' && (settings.fileName ?? settings.dateText) !== undefined;
  });
}

/** The header can still be changed. */
export function removeHeaderTraces(pdf: PDFDocument, stored: PDFObject): void {
  const settings = { ...settingsIn(stored), fileName: undefined, dateText: undefined };
  stored.put(STAMP_JSON_KEY, pdf.newString(JSON.stringify(settings)));
}

function settingsIn(stored: PDFObject) {
  return attempt(() => JSON.parse(textOf(get(stored, STAMP_JSON_KEY))) as Partial<HeaderFooterSpec> | null);
}
