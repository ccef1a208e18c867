// Reads bookmarks and links without the leaks of the package's `loadOutline` and `getLinks`.
import type { Page, PDFDocument } from 'mupdf';
import type { OutlineEntry } from '../shared/documents';
import type { LinkInfo } from '../shared/operations/core';
import { destroyAfter } from './destroyAfter';
import { lib, textAt } from './library';

export function outline(doc: PDFDocument): OutlineEntry[] {
  // The item pointers read below lead into this tree, so it has to be walked to its end before the
  // `finally` drops it.
  const first = lib._wasm_load_outline(doc.pointer);
  try {
    return entriesFrom(doc, first);
  } finally {
    lib._wasm_drop_outline(first);
  }
}

export function links(page: Page): LinkInfo[] {
  const all = page.getLinks();
  if (all[0]) lib._wasm_drop_link(all[0].pointer); // the reference to the list itself, which the package forgets
  return all.map(link =>
    destroyAfter(link, () => ({ bounds: link.getBounds(), uri: link.getURI(), external: link.isExternal() })),
  );
}

/**
 * Siblings are taken in a loop and children by recursion, so the stack grows with the depth of
 * nesting, not with the length of a list. A `first` of 0 gives an empty array.
 */
function entriesFrom(doc: PDFDocument, first: number): OutlineEntry[] {
  const entries: OutlineEntry[] = [];
  for (let item = first; item; item = lib._wasm_outline_get_next(item)) {
    // A negative number leaves `page` out of the entry, while 0 is a page and stays.
    const page = lib._wasm_outline_get_page(doc.pointer, item);
    const firstChild = lib._wasm_outline_get_down(item);
    entries.push({
      title: textAt(lib._wasm_outline_get_title(item)),
      uri: textAt(lib._wasm_outline_get_uri(item)),
      ...(page >= 0 && { page }),
      ...(firstChild !== 0 && { children: entriesFrom(doc, firstChild) }),
    });
  }
  return entries;
}
