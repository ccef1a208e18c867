// The font, size and colour in which a text box is written.
import type { PDFAnnotation } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import type { RGB } from '../../shared/operations/annots';
import { get, textOf } from '../base/pdfObjects';

export const DEFAULT_TEXT = { font: 'Helv', size: 12, color: [0, 0, 0] as RGB };

const STYLED_SIZE = /(?:^|[;\s])font(?:-size)?:[^;]{0,200}?\b(\d[\d.]{0,9})pt/;
const STYLED_COLOUR = /(?:^|[;\s])color:\s*#([\da-f]{2})([\da-f]{2})([\da-f]{2})/i;

/** Readers go by the style string where there is one. Other programs then leave the colour out of the default appearance. */
export function textLookOf(annot: PDFAnnotation) {
  const look = attempt(() => annot.getDefaultAppearance()) ?? DEFAULT_TEXT;
  const style = textOf(get(annot.getObject(), 'DS'));
  const size = Number(STYLED_SIZE.exec(style)?.[1]) || look.size;
  const colour = STYLED_COLOUR.exec(style)?.slice(1);
  return { ...look, size, color: colour ? (colour.map(digits => parseInt(digits, 16) / 255) as RGB) : look.color };
}
