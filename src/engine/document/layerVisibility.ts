// Which layers are shown. MuPDF neither saves nor journals that, so it is carried over to every copy by hand.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { forgetLayerTable, layerNumbers } from '../../mupdf/drawing/layerTable';
import { catalogOf, elements, isPresent } from '../base/pdfObjects';
import { hiddenGroups, hiddenOnPaper, type Groups } from '../content/hiddenGroups';

export function layerVisibility(pdf: PDFDocument): boolean[] {
  return attempt(() => Array.from({ length: pdf.countLayers() }, (_, layer) => pdf.isLayerVisible(layer))) ?? [];
}

/** Does nothing unless the document has as many layers. */
export function setLayerVisibility(pdf: PDFDocument, visibility: boolean[]): void {
  if (layerVisibility(pdf).length !== visibility.length) return;
  visibility.forEach((visible, layer) => pdf.setLayerVisible(layer, visible));
}

/** For a document that has just been opened. */
export function hideLayersForPaper(pdf: PDFDocument): void {
  if (isPresent(catalogOf(pdf).get('OCProperties'))) setLayerVisibility(pdf, defaultVisibility(pdf));
}

/** For a print. A layer that the user has switched stays as it is on the screen; the others may be meant for paper, or not. */
export function withLayersForPaper<Result>(pdf: PDFDocument, print: () => Result): Result {
  const shown = layerVisibility(pdf);
  if (!shown.length) return print();
  const defaults = defaultVisibility(pdf);
  const onPaper = visibilityWithout(pdf, hiddenOnPaper(pdf));
  try {
    setLayerVisibility(
      pdf,
      shown.map((isShown, layer) => (isShown === defaults[layer] ? onPaper[layer]! : isShown)),
    );
    return print();
  } finally {
    setLayerVisibility(pdf, shown);
  }
}

const defaultVisibility = (pdf: PDFDocument) => visibilityWithout(pdf, hiddenGroups(pdf));

function visibilityWithout(pdf: PDFDocument, hidden: Groups): boolean[] {
  layerVisibility(pdf); // has MuPDF read the layers
  return (layerNumbers(pdf) ?? []).map(number => !hidden.has(number));
}

/** By the object number of each layer, whether it is shown now. */
export function visibilityByObject(pdf: PDFDocument): Map<number, boolean> {
  const visibility = layerVisibility(pdf);
  return new Map(layerNumbers(pdf)?.map((number, layer) => [number, visibility[layer] ?? true]));
}

/** The layers that are switched off now. */
export function hiddenLayers(pdf: PDFDocument): Groups {
  return new Set([...visibilityByObject(pdf)].flatMap(([layer, isShown]) => (isShown ? [] : layer)));
}

/**
 * For after a change, an undo or a redo: MuPDF would go on with the layers that it read first. Those that stay keep the
 * user's switches. Does nothing, and answers false, while the document lists the same layers.
 */
export function readLayersAnew(pdf: PDFDocument): boolean {
  const known = layerNumbers(pdf);
  if (!known) return false;
  const listed = elements(catalogOf(pdf).get('OCProperties', 'OCGs')).map(layer => layer.asIndirect());
  if (listed.toSorted().join() === known.toSorted().join()) return false;

  const before = visibilityByObject(pdf);
  forgetLayerTable(pdf);
  const defaults = defaultVisibility(pdf);
  const numbers = layerNumbers(pdf) ?? [];
  defaults.forEach((visible, layer) => pdf.setLayerVisible(layer, before.get(numbers[layer]!) ?? visible));
  return true;
}
