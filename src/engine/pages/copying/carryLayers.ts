// Enters copied layers in the target's list. One that is not listed is drawn, whatever its source said.
import type { PDFDocument, PDFObject } from 'mupdf';
import { arrayAt, dictionaryAt } from '../../base/dictionaries';
import { catalogOf, elements, firstVisits, nameOf } from '../../base/pdfObjects';

/** Each is shown, hidden or not printed as in the source's default configuration. `copies` are a copier's `numbers`. */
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
  // What a layer says of its use, as that it isn't printed, counts only where such a rule lists it.
  for (const rule of elements(from.get('D', 'AS'))) {
    const listed = elements(rule.get('OCGs')).flatMap(layer => copies.get(layer.asIndirect()) ?? []);
    if (listed.length === 0) continue;
    arrayAt(configuration, 'AS').push({
      Event: nameOf(rule.get('Event')),
      Category: elements(rule.get('Category')).map(nameOf),
      OCGs: listed.map(number => target.newIndirect(number)),
    });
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
