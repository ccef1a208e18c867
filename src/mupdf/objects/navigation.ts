// Reads bookmarks and links without the leaks of the package's `loadOutline` and `getLinks`.
import type { Page, PDFDocument } from 'mupdf';
import type { OutlineEntry } from '../../shared/documents';
import type { LinkInfo } from '../../shared/operations/core';
import { destroyAfter } from '../destroyAfter';
import { lib, mupdf, textAt } from '../library';

/** MuPDF takes an address without a scheme for that of a file. */
const FILE = 'file://';
const FILE_NAME = /^[^/]+\.(pdf|docx?|xlsx?|pptx?|odt|rtf|txt|csv|html?|zip|exe|png|jpe?g|tiff?)$/i;

export function outline(doc: PDFDocument): OutlineEntry[] {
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
  let written: Set<string> | undefined;
  return all.map(link =>
    destroyAfter(link, () => {
      const uri = link.getURI();
      const isWithoutScheme = uri.startsWith(FILE) && (written ??= writtenAddresses(page)).has(uri.slice(FILE.length));
      const address = isWithoutScheme ? fullAddress(uri.slice(FILE.length)) : undefined;
      return { bounds: link.getBounds(), uri: address ?? uri, external: link.isExternal() };
    }),
  );
}

/** As the page's links have them. */
function writtenAddresses(page: Page): Set<string> {
  const found = new Set<string>();
  if (!(page instanceof mupdf.PDFPage)) return found;
  page
    .getObject()
    .get('Annots')
    .forEach(annotation => {
      const address = annotation.get('A', 'URI');
      if (address.isString()) found.add(address.asString());
    });
  return found;
}

/** For one that people write without its scheme, as "www.example.org". None for the name of a file. */
function fullAddress(written: string): string | undefined {
  const address = written.trim();
  if (/^(https?|mailto):/i.test(address)) return address;
  if (/^[^\s/@]+@[^\s/@]+\.[^\s/@]+$/.test(address)) return `mailto:${address}`;
  const isSite = /^[^\s/:@]+\.\p{L}{2,}(:\d+)?([/?#]|$)/u.test(address) && !FILE_NAME.test(address);
  return isSite ? `http://${address}` : undefined;
}

function entriesFrom(doc: PDFDocument, first: number): OutlineEntry[] {
  const entries: OutlineEntry[] = [];
  for (let item = first; item; item = lib._wasm_outline_get_next(item)) {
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
