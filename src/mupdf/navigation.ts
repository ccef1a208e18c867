// Reads bookmarks and links without the package's leaks.
import type { Page, PDFDocument } from 'mupdf';
import { lib, textAt } from './library';

type Bookmark = { title: string; uri: string; page?: number; children?: Bookmark[] };
/** Document.loadOutline without its leak. */
export function outline(doc: PDFDocument): Bookmark[] {
  const root = lib._wasm_load_outline(doc.pointer);
  if (!root) return [];
  const list = (o: number): Bookmark[] => {
    const r: Bookmark[] = [];
    for (; o; o = lib._wasm_outline_get_next(o)) {
      const page = lib._wasm_outline_get_page(doc.pointer, o),
        down = lib._wasm_outline_get_down(o);
      r.push({
        title: textAt(lib._wasm_outline_get_title(o)),
        uri: textAt(lib._wasm_outline_get_uri(o)),
        ...(page >= 0 ? { page } : {}),
        ...(down ? { children: list(down) } : {}),
      });
    }
    return r;
  };
  try {
    return list(root);
  } finally {
    lib._wasm_drop_outline(root);
  }
}

/** Page.getLinks without its leak. */
export function links(page: Page) {
  const all = page.getLinks();
  if (all[0]) lib._wasm_drop_link(all[0].pointer);
  return all.map(l => {
    const r = { bounds: l.getBounds(), uri: l.getURI(), external: l.isExternal() };
    l.destroy();
    return r;
  });
}
