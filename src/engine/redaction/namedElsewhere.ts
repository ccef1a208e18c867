// Looks for the words under the marks in the document's properties and bookmarks, which a redaction leaves as they are.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import type { NamedElsewhere } from '../../shared/operations/redact';
import { catalogOf, entries, get, textOf } from '../base/pdfObjects';
import { bookmarksOf } from './sanitize/findActions';

/** With the blanks around them. Shorter words stand anywhere. */
const SHORTEST = 5;

export function namedElsewhere(pdf: PDFDocument, covered: string[]): NamedElsewhere {
  const wanted = [...new Set(covered.map(inWords))].filter(words => words.length >= SHORTEST);
  const names = (text: string) => {
    const words = inWords(text);
    return wanted.some(other => words.includes(other));
  };
  const catalog = catalogOf(pdf);
  const xmp = get(catalog, 'Metadata');
  const properties = entries(get(pdf.getTrailer(), 'Info')).map(([, value]) => textOf(value));
  if (xmp.isStream()) properties.push(destroyAfter(xmp.readStream(), data => data.asString()));
  const bookmarks = bookmarksOf(catalog);
  return {
    inProperties: properties.some(names),
    bookmarks: bookmarks.filter(bookmark => names(textOf(get(bookmark, 'Title')))).length,
  };
}

/** Compares whole words, whatever stands between them. */
function inWords(text: string): string {
  const words =
    text
      .normalize('NFKC')
      .toLowerCase()
      .match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];
  return ` ${words.join(' ')} `;
}
