// Resolves each font of a document once, and keeps it as long as the document.
import type { PDFDocument, PDFObject } from 'mupdf';
import { objectId } from '../base/pdfObjects';
import { compositeFont } from './compositeFont';
import { describeFont, fontDictionaries } from './describeFont';
import { simpleFont } from './simpleFont';
import type { FontInfo, ResolvedFont } from './types';

const cache = new WeakMap<PDFDocument, Map<string, ResolvedFont>>();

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
  const dictionaries = fontDictionaries(ref);
  const info = describeFont(dictionaries, key, resName);
  const font = info.subtype === 'Type0' ? compositeFont(dictionaries, info) : simpleFont(dictionaries, info);
  fonts.set(key, font);
  return font;
}

/** Nothing after `invalidateFontCache`, until a page that uses the font is read again. */
export function cachedFont(doc: PDFDocument, { key }: FontInfo): ResolvedFont | undefined {
  return cache.get(doc)?.get(key);
}

/** Call it after changing fonts or page content, before the page is read again. */
export function invalidateFontCache(doc: PDFDocument): void {
  cache.delete(doc);
}
