// Adds images and fonts so that undo cannot break them. Call these inside a change, in place of MuPDF's own `add…`:
// those remember what they added and hand the same object out again, even after an undo has removed it.
import type { Font, FontSimpleEncoding, Image, PDFDocument, PDFObject } from 'mupdf';
import { copier } from '../../mupdf/objects/copier';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { addPacked } from '../images/openImage';
import { addGlyphFont } from './addGlyphFont';

/** The entry in which a resource carries its reuse key. */
export const RESOURCE_KEY = 'PellixKey';

/** Reuse key to object number. Only a hint: the object may have been undone since. */
const reuseTables = new WeakMap<PDFDocument, Map<string, number>>();

/** What `add` adds is forgotten: for what is drawn only to be seen, and is never saved. */
export function withoutReuse(doc: PDFDocument, add: () => void): void {
  const table = reuseTables.get(doc);
  reuseTables.delete(doc);
  try {
    add();
  } finally {
    if (table) reuseTables.set(doc, table);
    else reuseTables.delete(doc);
  }
}

/** Additions with equal `key` share one object; see `resourceFingerprint`. */
export function addImageSafe(doc: PDFDocument, image: Image, key: string): PDFObject {
  return grafted(doc, `image:${key}`, scratch => addPacked(scratch, image));
}

/** As a font with two-byte codes, which are the glyph ids. */
export function addFontSafe(doc: PDFDocument, font: Font, key: string): PDFObject {
  return grafted(doc, `font:${key}`, scratch => addGlyphFont(scratch, font));
}

export function addSimpleFontSafe(doc: PDFDocument, font: Font, encoding: FontSimpleEncoding, key: string): PDFObject {
  return grafted(doc, `simple:${encoding}:${key}`, scratch => scratch.addSimpleFont(font, encoding));
}

/** The resource of this key: the one made earlier, else a copy of what `build` makes in an empty document. */
export function grafted(doc: PDFDocument, key: string, build: (scratch: PDFDocument) => PDFObject): PDFObject {
  const earlier = reusable(doc, key);
  if (earlier) return earlier;
  const resource = destroyAfter(new mupdf.PDFDocument(), scratch => copier(scratch, doc).copy(build(scratch)));
  resource.put(RESOURCE_KEY, doc.newString(key));
  reuseTables.set(doc, (reuseTables.get(doc) ?? new Map<string, number>()).set(key, resource.asIndirect()));
  return resource;
}

function reusable(doc: PDFDocument, key: string): PDFObject | undefined {
  const number = reuseTables.get(doc)?.get(key);
  if (!number || number >= doc.countObjects()) return undefined;
  const resource = doc.newIndirect(number);
  const tag = resource.get(RESOURCE_KEY);
  return tag.isString() && tag.asString() === key ? resource : undefined;
}

/** A key for the bytes of an image file or a font program: their length and two hashes. */
export function resourceFingerprint(bytes: Uint8Array): string {
  let first = 2166136261;
  let second = 16777619 ^ bytes.length;
  for (let at = 0; at < bytes.length; at++) {
    const byte = bytes[at]!;
    first = Math.imul(first ^ byte, 16777619);
    second = Math.imul(second ^ byte ^ (at & 255), 1540483477);
  }
  return [bytes.length, first >>> 0, second >>> 0].map(number => number.toString(36)).join('-');
}
