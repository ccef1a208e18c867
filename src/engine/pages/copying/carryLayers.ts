// Enters copied layers in the target's list. One that is not listed is drawn, whatever its source said.
import type { PDFDocument, PDFObject } from 'mupdf';
import { arrayAt, dictionaryAt } from '../../base/dictionaries';
import { catalogOf, elements, firstVisits, n, nameOf, textOf } from '../../base/pdfObjects';
import type { ObjectCopier } from './ObjectCopier';

/** In the catalog of cut pages: each layer, and its object number in the document that they come from. */
const ORIGINS_KEY = 'PellixLayers';

const layersOf = (pdf: PDFDocument) => elements(catalogOf(pdf).get('OCProperties', 'OCGs'));

export function keepLayerOrigins({ source, target, numbers }: ObjectCopier): void {
  for (const layer of layersOf(source.pdf)) {
    const copy = numbers.get(layer.asIndirect());
    if (copy) arrayAt(catalogOf(target), ORIGINS_KEY).push([target.newIndirect(copy), layer.asIndirect()]);
  }
}

/** For pages that return to their document: they lie on the layers that they had, or hiding one would no longer hide it there. */
export function rejoinLayers(source: PDFDocument, target: PDFDocument, copies: Map<number, number>): void {
  const names = new Map(layersOf(target).map(layer => [layer.asIndirect(), textOf(layer.get('Name'))]));
  for (const pair of elements(catalogOf(source).get(ORIGINS_KEY))) {
    const [layer, origin] = [pair.get(0), n(pair.get(1))];
    if (names.get(origin) === textOf(layer.get('Name'))) copies.set(layer.asIndirect(), origin);
  }
}

/** Each is shown, hidden or not printed as in the source's default configuration. `copies` are a copier's `numbers`. */
export function carryLayers(source: PDFDocument, target: PDFDocument, copies: ReadonlyMap<number, number>): void {
  const from = catalogOf(source).get('OCProperties');
  const listed = new Set(elements(catalogOf(target).get('OCProperties', 'OCGs')).map(layer => layer.asIndirect()));
  const newCopyOf = (layer: PDFObject) => {
    const copy = copies.get(layer.asIndirect());
    return copy && !listed.has(copy) ? copy : undefined;
  };
  const layers = elements(from.get('OCGs')).filter(newCopyOf).filter(firstVisits());
  if (layers.length === 0) return;

  const isHidden = hiddenBy(from.get('D'));
  const properties = dictionaryAt(catalogOf(target), 'OCProperties');
  const configuration = dictionaryAt(properties, 'D');
  for (const layer of layers) {
    const copy = target.newIndirect(newCopyOf(layer)!);
    arrayAt(properties, 'OCGs').push(copy);
    arrayAt(configuration, 'Order').push(copy);
    if (isHidden(layer)) arrayAt(configuration, 'OFF').push(copy);
    else if (hidesUnlisted(configuration)) arrayAt(configuration, 'ON').push(copy);
  }
  // What a layer says of its use, as that it isn't printed, counts only where such a rule lists it.
  for (const rule of elements(from.get('D', 'AS'))) {
    const meant = elements(rule.get('OCGs')).flatMap(layer => newCopyOf(layer) ?? []);
    if (meant.length === 0) continue;
    arrayAt(configuration, 'AS').push({
      Event: nameOf(rule.get('Event')),
      Category: elements(rule.get('Category')).map(nameOf),
      OCGs: meant.map(number => target.newIndirect(number)),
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
