// Resolves each font of a document once until the document changes. A page that was read keeps the fonts that it was read with.
import type { PDFDocument, PDFObject } from 'mupdf';
import { objectId } from '../base/pdfObjects';
import { compositeFont } from './compositeFont';
import { describeFont, fontDictionaries } from './describeFont';
import { simpleFont } from './simpleFont';
import type { FontInfo, ResolvedFont } from './types';

const cache = new WeakMap<PDFDocument, Map<string, ResolvedFont>>();
const fontOf = new WeakMap<FontInfo, ResolvedFont>();

/**
 * Never fails for a malformed or missing font: defaults stand in.
 * `resourceKey` names a font that has no object number, and must differ for every such font of the document.
 */
export function resolveFont(doc: PDFDocument, ref: PDFObject, resName: string, resourceKey = resName): ResolvedFont {
  const fonts = cache.get(doc) ?? new Map<string, ResolvedFont>();
  cache.set(doc, fonts);
  const key = String(objectId(ref) ?? resourceKey);
  const known = fonts.get(key);
  if (known) {
    if (!known.info.resNames.includes(resName)) known.info.resNames.push(resName);
    return known;
  }
  const font = readFont(ref, key, resName);
  fonts.set(key, font);
  fontOf.set(font.info, font);
  return font;
}

/** As its dictionaries are now. Nothing remembers it. */
export function readFont(ref: PDFObject, key = '', resName = ''): ResolvedFont {
  const dictionaries = fontDictionaries(ref);
  const info = describeFont(dictionaries, key, resName);
  return info.subtype === 'Type0' ? compositeFont(dictionaries, info) : simpleFont(dictionaries, info);
}

/** `info` is that of a page that was read, or else only names the font. */
export function cachedFont(doc: PDFDocument, info: FontInfo): ResolvedFont | undefined {
  return fontOf.get(info) ?? cache.get(doc)?.get(info.key);
}

/** Call it after changing fonts or page content, before the page is read again. */
export function invalidateFontCache(doc: PDFDocument): void {
  cache.delete(doc);
}
