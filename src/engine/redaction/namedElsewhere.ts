// Looks for the words under the marks where they are out of sight, and a redaction leaves them: in the document's properties and
// bookmarks, in other comments, and among the choices of fields.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import type { NamedElsewhere } from '../../shared/operations/redact';
import { annotationsOf, catalogOf, elements, entries, get, nameOf, subtypeOf, textOf } from '../base/pdfObjects';
import { inherited } from '../forms/fieldTree';
import { bookmarksOf } from './sanitize/findActions';
import { isComment } from './sanitize/isComment';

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
  const annotations = Array.from({ length: pdf.countPages() }, (_, index) => annotationsOf(pdf.findPage(index))).flat();
  const comments = annotations.filter(annotation => isComment(subtypeOf(annotation)));
  return {
    inProperties: properties.some(names),
    bookmarks: bookmarks.filter(bookmark => names(textOf(get(bookmark, 'Title')))).length,
    comments: comments.filter(comment => names(textOf(get(comment, 'Contents')))).length,
    choices: annotations.filter(annotation => choicesOf(annotation).some(names)).length,
  };
}

/** A choice is a text, or what is sent and what is shown. */
function choicesOf(annotation: PDFObject): string[] {
  if (subtypeOf(annotation) !== 'Widget' || nameOf(inherited(annotation, 'FT')) !== 'Ch') return [];
  return elements(inherited(annotation, 'Opt')).flatMap(choice => [choice, ...elements(choice)].map(textOf));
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
