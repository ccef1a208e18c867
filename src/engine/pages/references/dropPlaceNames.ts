// Places in a document have names, such as "letter-to-ann-smith", that browsers and office programs make of the words there.
import type { PDFDocument } from 'mupdf';
import { dictionariesWith } from '../../base/dictionaries';
import { catalogOf, elements, entries, nameOf, pageRefs, s } from '../../base/pdfObjects';
import { treePairs } from '../../base/trees';
import { Destinations } from './Destinations';

/** Bookmarks and links that use such a name lead to the place itself from then on. */
export function dropPlaceNames(pdf: PDFDocument, goes: (name: string) => boolean): void {
  const pages = pageRefs(pdf);
  const destinations = new Destinations(pdf, pages);
  if (![...destinations.named.keys()].some(goes)) return;

  const actions = dictionariesWith(pdf, 'D').filter(action => nameOf(action.get('S')) === 'GoTo');
  const users = [
    ...dictionariesWith(pdf, 'Dest').map(user => [user, 'Dest'] as const),
    ...actions.map(user => [user, 'D'] as const),
  ];
  for (const [user, key] of users) {
    if (goes(s(user.get(key)))) user.put(key, elements(destinations.arrayOf(user.get(key)) ?? pdf.newArray()));
  }

  const catalog = catalogOf(pdf);
  for (const [name] of entries(catalog.get('Dests'))) if (goes(name)) catalog.get('Dests').delete(name);
  const kept = treePairs(catalog.get('Names', 'Dests'), 'Names').filter(([name]) => !goes(s(name)));
  // As one node, since the limits of the others would still tell the names.
  if (catalog.get('Names', 'Dests').isDictionary()) catalog.get('Names').put('Dests', { Names: kept.flat() });
}
