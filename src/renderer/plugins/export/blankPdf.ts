// A worker takes calls only for a document. This is the least of one.
import { pdfText } from '../../../shared/pdfText';

const OBJECTS = [
  '<< /Type /Catalog /Pages 2 0 R >>',
  '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
  '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] >>',
];

export function blankPdf(): ArrayBuffer {
  return new TextEncoder().encode(pdfText(OBJECTS)).buffer;
}
