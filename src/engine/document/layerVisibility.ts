// Which layers are shown. MuPDF neither saves nor journals that, so it is carried over to every copy by hand.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';

export function layerVisibility(pdf: PDFDocument): boolean[] {
  return attempt(() => Array.from({ length: pdf.countLayers() }, (_, layer) => pdf.isLayerVisible(layer))) ?? [];
}

/** Does nothing unless the document has as many layers. */
export function setLayerVisibility(pdf: PDFDocument, visibility: boolean[]): void {
  if (layerVisibility(pdf).length !== visibility.length) return;
  visibility.forEach((visible, layer) => pdf.setLayerVisible(layer, visible));
}
