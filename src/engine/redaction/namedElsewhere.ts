// Looks for the words under the marks where they are out of sight. What nobody could find and change there goes with them; of the
// rest the user is told.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import type { NamedElsewhere } from '../../shared/operations/redact';
import { deleteEntries } from '../base/dictionaries';
import { annotationsOf, catalogOf, elements, entries, get, n, nameOf, subtypeOf, textOf } from '../base/pdfObjects';
import { fieldNodes, inherited } from '../forms/fieldTree';
import { bookmarksOf, namedValues, treeNodes } from './sanitize/findActions';
import { isComment } from './sanitize/isComment';

/** With the blanks around them. Shorter words stand anywhere. */
const SHORTEST = 5;

/** Flags of annotations. */
const [HIDDEN, NO_VIEW] = [2, 32];
/** Of a tag and its attributes, what is only read aloud. /ActualText repeats what the page shows. */
const READ_ALOUD = ['Alt', 'E', 'T', 'Desc', 'Summary'];

/** Tells of a text whether it holds any of these words; `glued` finds them also within longer ones, such as "AnnSmith2". */
export function namesAnyOf(covered: string[], { glued = false } = {}): (text: string) => boolean {
  const form = (words: string) => (glued ? words.replaceAll(' ', '') : words);
  const wanted = [...new Set(covered.map(inWords))].filter(words => words.length >= SHORTEST).map(form);
  return text => {
    const words = form(inWords(text));
    return wanted.some(other => words.includes(other));
  };
}

/** The descriptions of pictures, tables and links. */
export function forgetDescriptions(pdf: PDFDocument, names: (text: string) => boolean): void {
  const forget = (holder: PDFObject, keys: string[]) =>
    deleteEntries(holder, (key, value) => keys.includes(key) && names(textOf(value)));
  for (const tag of treeNodes([get(catalogOf(pdf), 'StructTreeRoot')], tag => oneOrMore(get(tag, 'K')))) {
    for (const holder of [tag, ...oneOrMore(get(tag, 'A'))]) forget(holder, READ_ALOUD);
  }
  for (const link of allAnnotations(pdf)) if (subtypeOf(link) === 'Link') forget(link, ['Contents']);
}

/** What fields hold without showing it: first values, hints, and the values of hidden fields, which scripts often copy there. */
export function forgetHiddenValues(pdf: PDFDocument, names: (text: string) => boolean): void {
  for (const field of fieldNodes(pdf)) {
    deleteEntries(field, (key, value) => (key === 'DV' || key === 'TU') && names(textOf(value)));
    const widgets = [field, ...elements(get(field, 'Kids'))].filter(node => subtypeOf(node) === 'Widget');
    if (!names(textOf(get(field, 'V'))) || !widgets.every(isHidden)) continue;
    for (const holder of [field, ...widgets]) deleteEntries(holder, key => ['V', 'RV', 'AP'].includes(key));
  }
}

const isHidden = (widget: PDFObject) => (n(get(widget, 'F')) & (HIDDEN | NO_VIEW)) !== 0;

export function namedElsewhere(pdf: PDFDocument, names: (text: string) => boolean): NamedElsewhere {
  const catalog = catalogOf(pdf);
  const xmp = get(catalog, 'Metadata');
  const properties = entries(get(pdf.getTrailer(), 'Info')).map(([, value]) => textOf(value));
  if (xmp.isStream()) properties.push(destroyAfter(xmp.readStream(), data => data.asString()));
  const bookmarks = bookmarksOf(catalog);
  const annotations = allAnnotations(pdf);
  const comments = annotations.filter(annotation => isComment(subtypeOf(annotation)));
  return {
    inProperties: properties.some(names),
    bookmarks: bookmarks.filter(bookmark => names(textOf(get(bookmark, 'Title')))).length,
    comments: comments.filter(comment => names(textOf(get(comment, 'Contents')))).length,
    choices: annotations.filter(annotation => choicesOf(annotation).some(names)).length,
    links: annotations.filter(annotation => names(addressOf(annotation))).length,
    unsearchedFiles:
      namedValues(get(get(catalog, 'Names'), 'EmbeddedFiles')).length +
      annotations.filter(annotation => subtypeOf(annotation) === 'FileAttachment').length,
  };
}

function allAnnotations(pdf: PDFDocument): PDFObject[] {
  return Array.from({ length: pdf.countPages() }, (_, index) => annotationsOf(pdf.findPage(index))).flat();
}

function oneOrMore(value: PDFObject): PDFObject[] {
  return value.isArray() ? elements(value) : [value];
}

/** Of a link to the web, as it is read. */
function addressOf(annotation: PDFObject): string {
  const address = textOf(get(get(annotation, 'A'), 'URI'));
  return attempt(() => decodeURIComponent(address)) ?? address;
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
