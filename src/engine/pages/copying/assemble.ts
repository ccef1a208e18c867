// Makes new PDF files from the pages of others: extracted pages, the parts of a split, combined files.
import type { PDFDocument } from 'mupdf';
import { destroyAfter, destroyOnFailure } from '../../../mupdf/destroyAfter';
import { saveThrowAway } from '../../../mupdf/saving/save';
import { scratchDocument } from '../../../mupdf/objects/scratchDocument';
import type { PageFile } from '../../../shared/operations/pages';
import { compactSpecs, isPlainNumbering, specFor } from '../../../shared/pages/labels';
import type { BoxFonts } from '../../annots/drawing/BoxFonts';
import { flattenSignatures } from '../../redaction/flattenSignatures';
import { cutOwnFonts } from '../../reduce/cutOwnFonts';
import { writeLabelRanges } from '../labels/labelTree';
import { appendPages } from '../structure/pageTree';
import { appendOutline, bookmarkForPart, outlineSubset, type OutlineSpec } from './bookmarks';
import { carryInkColours, carryInvoiceMetadata } from './carryClaims';
import { carryFiles } from './carryFiles';
import { keepLayerOrigins } from './carryLayers';
import { joinDrawing } from './joinDrawing';
import { PageCopier } from './PageCopier';
import { keepSeveredLinks } from './severedLinks';
import type { SourceDocument } from './SourceDocument';

export interface AssemblePart {
  source: SourceDocument;
  /** In the order wanted, repeats allowed. */
  indices: number[];
  /** For the part's bookmark. */
  title?: string;
  /** From a picture file for which no page size was asked. */
  isPhoto?: boolean;
}

export interface AssembleOptions {
  /** "subset": the sources' bookmarks that lead to copied pages; "per-source": the same under one bookmark for each part. */
  bookmarks: 'none' | 'subset' | 'per-source';
  /** Every page keeps the label that it has in its source. */
  labels: boolean;
  /** Attached files come along where all the pages do that they belong to. */
  attachments?: boolean;
  /** For pages that are cut: what ties them to the others comes along, to be tied again when they return. */
  isCut?: boolean;
  /** For forms of several files. */
  fonts?: BoxFonts;
  /** Without the description of the pages' inks, which may weigh more than they do. */
  isSmall?: boolean;
}

/** The caller destroys the document. */
export function assemble(parts: AssemblePart[], options: AssembleOptions): PDFDocument {
  const filled = parts.filter(part => part.indices.length > 0);
  if (filled.length === 0) throw new Error('Choose at least one page.');
  return destroyOnFailure(scratchDocument(), pdf => {
    const copied = filled.map(part => ({ ...part, copier: new PageCopier(pdf, part.source, options) }));
    appendOutline(
      pdf,
      copied.flatMap(part => appendPart(pdf, part, options)),
      options.isCut,
    );
    if (options.attachments) for (const { copier, indices } of copied) carryFiles(copier, indices, copied.length === 1);
    const copiers = copied.map(({ copier }) => copier);
    joinDrawing(pdf, copiers, options.fonts);
    if (options.labels) carryLabels(pdf, filled);
    if (options.isCut) return;
    if (!options.isSmall) carryInkColours(pdf, copiers);
    if (copiers.length === 1) carryInvoiceMetadata(pdf, copiers[0]!);
  });
}

export function assembleFile(name: string, parts: AssemblePart[], options: AssembleOptions): PageFile {
  return destroyAfter(assemble(parts, options), pdf => {
    if (!options.isCut) flattenSignatures(pdf);
    cutOwnFonts(pdf);
    return { name, pageCount: pdf.countPages(), bytes: saveThrowAway(pdf).buffer };
  });
}

/** Some pages of a document as a file of their own, with their bookmarks, labels and attached files. */
export function extractFile(
  name: string,
  source: SourceDocument,
  indices: number[],
  purpose: Pick<AssembleOptions, 'isCut' | 'isSmall'> = {},
): PageFile {
  return assembleFile(name, [{ source, indices }], { bookmarks: 'subset', labels: true, attachments: true, ...purpose });
}

/** Answers the part's bookmarks. */
function appendPart(
  pdf: PDFDocument,
  { indices, title, copier }: AssemblePart & { copier: PageCopier },
  { bookmarks, isCut }: AssembleOptions,
): OutlineSpec[] {
  appendPages(pdf, copier.copyPages(indices));
  if (isCut) {
    keepSeveredLinks(copier.objects);
    keepLayerOrigins(copier.objects);
  }
  if (bookmarks === 'none') return [];
  return bookmarks === 'per-source' ? [bookmarkForPart(copier, title || 'Document')] : outlineSubset(copier.objects);
}

function carryLabels(pdf: PDFDocument, parts: AssemblePart[]): void {
  if (!parts.some(({ source }) => source.labelRanges)) return;
  const ranges = compactSpecs(parts.flatMap(({ source, indices }) => indices.map(index => specFor(source.labelRanges, index))));
  if (!isPlainNumbering(ranges)) writeLabelRanges(pdf, ranges);
}
