// The links between pages that are cut out of a document and those that stay. The file of the cut pages holds them until the paste.
import type { PDFObject } from 'mupdf';
import { arrayAt } from '../../base/dictionaries';
import { annotationsOf, catalogOf, elements, pageRefs, subtypeOf } from '../../base/pdfObjects';
import { itemDest } from '../references/Destinations';
import type { ObjectCopier } from './ObjectCopier';

/** In the catalog. /On and /To are pages of the file, or the object numbers of pages that stayed. */
const SEVERED_KEY = 'PellixSeveredLinks';
const LINK_SKIP = ['P', 'Parent', 'Popup', 'StructParent', 'Dest', 'A'];

export function keepSeveredLinks(objects: ObjectCopier): void {
  const { source, target, numbers } = objects;
  const pages = new Set(source.pages.map(page => page.asIndirect()));
  const placeOf = (page: number) => (numbers.has(page) ? target.newIndirect(numbers.get(page)!) : page);
  for (const page of source.pages) {
    for (const link of annotationsOf(page).filter(annotation => subtypeOf(annotation) === 'Link')) {
      const [on, to] = [page.asIndirect(), source.destinations.pageNumberOf(itemDest(link))];
      if (!pages.has(to) || numbers.has(on) === numbers.has(to)) continue;
      const view = elements(source.destinations.arrayOf(itemDest(link))!).slice(1);
      arrayAt(catalogOf(target), SEVERED_KEY).push({
        On: placeOf(on),
        To: placeOf(to),
        View: view.map(value => objects.value(value)),
        Link: objects.without(link, LINK_SKIP),
      });
    }
  }
}

/** Once the pages are back. A link on or to a page that has gone meanwhile stays away. */
export function returnSeveredLinks(objects: ObjectCopier): void {
  const { source, target, numbers } = objects;
  const pages = new Map(pageRefs(target).map(page => [page.asIndirect(), page]));
  const pageAt = (place: PDFObject) => pages.get(place.isNumber() ? place.asNumber() : (numbers.get(place.asIndirect()) ?? 0));
  for (const severed of elements(catalogOf(source.pdf).get(SEVERED_KEY))) {
    const [on, to] = [pageAt(severed.get('On')), pageAt(severed.get('To'))];
    if (!on || !to) continue;
    const link = objects.value(severed.get('Link').resolve());
    link.put('P', on);
    link.put('Dest', [to, ...elements(severed.get('View')).map(part => objects.value(part))]);
    arrayAt(on, 'Annots').push(target.addObject(link));
  }
}
