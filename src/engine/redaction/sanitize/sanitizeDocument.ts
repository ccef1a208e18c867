// Counts and removes what a document carries beside what its pages show.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { SanitizeCounts, SanitizeKey, SanitizeOptions } from '../../../shared/sanitizeKinds';
import { isComment, isInvisible } from '../../annots/annotations';
import { deleteEntries, dictionariesWith, emptyDictionary } from '../../base/dictionaries';
import {
  annotationsOf,
  catalogOf,
  elements,
  get,
  identityOf,
  isPresent,
  nameOf,
  pageRefs,
  subtypeOf,
} from '../../base/pdfObjects';
import { hiddenGroups, isHiddenOC, type Groups } from '../../content/hiddenGroups';
import { fieldNodes, texts, typeOf } from '../../forms/fieldTree';
import { withLeftovers } from '../page/Leftovers';
import { removeAnnotations } from '../removeAnnotations';
import { findActions, namedValues, treeNodes } from './findActions';
import { findHiddenLayers } from './findHiddenLayers';
import { Findings } from './Findings';
import { findMetadata } from './findMetadata';

/** Unless it is a dry run, call it inside a change. Afterwards a dry run finds nothing more. */
export function sanitizeDocument(pdf: PDFDocument, options: SanitizeOptions, isDryRun = false): SanitizeCounts {
  const findings = new Findings(pdf, options);
  const pages = pageRefs(pdf);
  const annotations = pages.flatMap(annotationsOf);
  const hidden = options.hiddenLayers ? hiddenGroups(pdf) : undefined;
  const reasonFor = (annotation: PDFObject) => reasonToRemove(annotation, options, hidden);
  const going = new Set(annotations.filter(reasonFor).map(identityOf));

  if (options.metadata) findMetadata(findings, pages);
  if (options.embeddedFiles) findEmbeddedFiles(findings, annotations);
  for (const page of pages) findings.addEntry('thumbnails', page, 'Thumb');
  findings.addEntry('links', catalogOf(pdf), 'URI');
  const staying = annotations.filter(annotation => !going.has(identityOf(annotation)));
  findActions(findings, pages, staying, going);
  if (options.formActions) findHiddenValues(findings, annotations);
  if (hidden && isPresent(get(catalogOf(pdf), 'OCProperties'))) {
    const inLayers = annotations.filter(annotation => reasonFor(annotation) === 'hiddenLayers');
    findHiddenLayers(findings, hidden, inLayers);
  }
  for (const page of pages) findAnnotations(findings, page, reasonFor);
  if (options.annotations) findStrayComments(findings, annotations);

  if (!isDryRun) withLeftovers(pdf, leftovers => findings.removals.forEach(remove => remove(leftovers)));
  return findings.counts;
}

function reasonToRemove(annotation: PDFObject, options: SanitizeOptions, hidden?: Groups): SanitizeKey | undefined {
  const subtype = subtypeOf(annotation);
  if (options.embeddedFiles && subtype === 'FileAttachment') return 'embeddedFiles';
  if (options.links && subtype === 'Link') return 'links';
  // Programs put headers and page numbers on as watermarks.
  if (options.annotations && isComment(subtype) && subtype !== 'Watermark') return 'annotations';
  return hidden && isHiddenOC(get(annotation, 'OC'), hidden) ? 'hiddenLayers' : undefined;
}

/** Those of a hidden layer count with their layer. */
function findAnnotations(
  findings: Findings,
  page: PDFObject,
  reasonFor: (annotation: PDFObject) => SanitizeKey | undefined,
): void {
  const chosen = annotationsOf(page).filter(reasonFor);
  for (const reason of chosen.map(reasonFor)) if (reason && reason !== 'hiddenLayers') findings.counts[reason]++;
  findings.removals.push(leftovers => removeAnnotations(findings.pdf, page, chosen, leftovers));
}

/** What only scripts read: the values of fields that no page shows. */
function findHiddenValues(findings: Findings, annotations: PDFObject[]): void {
  const shown = new Set(annotations.filter(annotation => !isInvisible(annotation)).map(identityOf));
  for (const field of fieldNodes(findings.pdf)) {
    const isWritten = ['text', 'combobox', 'listbox'].includes(typeOf(field));
    if (!isWritten || !VALUES.some(key => texts(get(field, key)).join(''))) continue;
    const nodes = treeNodes([field], node => elements(get(node, 'Kids')));
    if (nodes.some(node => shown.has(identityOf(node)))) continue;
    findings.add('formActions', 1, () => {
      for (const node of nodes) deleteEntries(node, key => key === 'AP' || VALUES.includes(key));
    });
  }
}

/** Of a field: as it is, at first, and with its looks. */
const VALUES = ['V', 'DV', 'RV'];

/** Comments that another program took off their page, while tags or replies still lead to them. */
function findStrayComments(findings: Findings, onPages: PDFObject[]): void {
  const listed = new Set(onPages.map(identityOf));
  for (const comment of dictionariesWith(findings.pdf, 'Rect')) {
    const subtype = subtypeOf(comment);
    const isStray = subtype && isComment(subtype) && get(comment, 'Rect').isArray();
    if (isStray && !listed.has(identityOf(comment))) findings.add('annotations', 1, () => emptyDictionary(comment));
  }
}

/** A file under /AF counts when it is attached in no other way. */
function findEmbeddedFiles(findings: Findings, annotations: PDFObject[]): void {
  const catalog = catalogOf(findings.pdf);
  const names = get(catalog, 'Names');
  const files = namedValues(get(names, 'EmbeddedFiles'));
  findings.addEntry('embeddedFiles', names, 'EmbeddedFiles', Math.max(1, files.length));
  findings.addEntry('embeddedFiles', catalog, 'Collection', 0);

  const attached = annotations.filter(annotation => subtypeOf(annotation) === 'FileAttachment');
  const counted = new Map([...files, ...attached.map(annotation => get(annotation, 'FS'))].map(file => [identityOf(file), file]));
  for (const media of annotations.map(annotation => get(annotation, 'RichMediaContent'))) {
    const assets = namedValues(get(media, 'Assets'));
    findings.addEntry('embeddedFiles', media, 'Assets', assets.filter(file => !counted.has(identityOf(file))).length);
    for (const file of assets) counted.set(identityOf(file), file);
  }
  for (const holder of dictionariesWith(findings.pdf, 'AF')) {
    const value = get(holder, 'AF');
    const associated = (value.isArray() ? elements(value) : [value]).filter(file => isPresent(get(file, 'EF')));
    // Elsewhere than on the document and its pages, a font or a bookmark's place may have that name.
    if (!associated.length && !['Catalog', 'Page'].includes(nameOf(get(holder, 'Type')))) continue;
    findings.addEntry('embeddedFiles', holder, 'AF', associated.filter(file => !counted.has(identityOf(file))).length);
    for (const file of associated) counted.set(identityOf(file), file);
  }
  // Actions may still lead to them.
  for (const file of counted.values()) findings.addEntry('embeddedFiles', file, 'EF', 0);
}
