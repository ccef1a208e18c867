// Enters copied layers in the target's list. One that is not listed is drawn, whatever its source said.
import type { PDFDocument, PDFObject } from 'mupdf';
import { arrayAt, dictionaryAt } from '../../base/dictionaries';
import { catalogOf, elements, firstVisits, nameOf } from '../../base/pdfObjects';

/** Each is shown or hidden as in the source's default configuration. `copies` are a copier's `numbers`. */
export function carryLayers(source: PDFDocument, target: PDFDocument, copies: ReadonlyMap<number, number>): void {
  const from = catalogOf(source).get('OCProperties');
  const layers = elements(from.get('OCGs'))
    .filter(layer => copies.get(layer.asIndirect()))
    .filter(firstVisits());
  if (layers.length === 0) return;

  const isHidden = hiddenBy(from.get('D'));
  const properties = dictionaryAt(catalogOf(target), 'OCProperties');
  const configuration = dictionaryAt(properties, 'D');
  for (const layer of layers) {
    const copy = target.newIndirect(copies.get(layer.asIndirect())!);
    arrayAt(properties, 'OCGs').push(copy);
    arrayAt(configuration, 'Order').push(copy);
    if (isHidden(layer)) arrayAt(configuration, 'OFF').push(copy);
    else if (hidesUnlisted(configuration)) arrayAt(configuration, 'ON').push(copy);
  }
}

function hiddenBy(configuration: PDFObject): (layer: PDFObject) => boolean {
  const listed = (key: string) => new Set(elements(configuration.get(key)).map(layer => layer.asIndirect()));
  const [on, off] = [listed('ON'), listed('OFF')];
  return layer => off.has(layer.asIndirect()) || (hidesUnlisted(configuration) && !on.has(layer.asIndirect()));
}

function hidesUnlisted(configuration: PDFObject): boolean {
  return nameOf(configuration.get('BaseState')) === 'OFF';
}
