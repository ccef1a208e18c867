// The edits that bring copies of pages into a document: from files, from the document itself, or in place of others.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { RenamedField } from '../../../shared/operations/pages';
import type { BoxFonts } from '../../annots/drawing/BoxFonts';
import { keepWithPages } from '../../attachments/fileOwners';
import { annotationsOf, get, pageRefs, subtypeOf, textOf } from '../../base/pdfObjects';
import { lineageOf } from '../../forms/fieldTree';
import type { AssemblePart } from '../copying/assemble';
import { appendOutline, bookmarkForPart, outlineSubset, returnOutline } from '../copying/bookmarks';
import { carryFiles, filesGoingWith } from '../copying/carryFiles';
import { pinFieldLists } from '../copying/fieldActions';
import { joinDrawing } from '../copying/joinDrawing';
import { PageCopier } from '../copying/PageCopier';
import { returnSeveredLinks } from '../copying/severedLinks';
import { SourceDocument } from '../copying/SourceDocument';
import { shiftLabels } from '../labels/labelTree';
import { relabelReplace } from '../labels/shiftedRanges';
import { pinCountedDestinations, retargetPageReferences } from '../references/pageReferences';
import { removePages } from './deletePages';
import { insertLabelled } from './editStructure';
import { insertPages } from './pageTree';

export interface Copies {
  pages: PDFObject[];
  renamedFields: RenamedField[];
  droppedLinks: number;
  /** The names of those that went with the pages that were replaced. */
  removedFiles?: string[];
}

interface InsertOptions {
  /** Each part gets one that holds its own. */
  bookmarks?: boolean;
  /** The pages were cut out of this document. Their bookmarks, links and fields return to their places. */
  returning?: boolean;
  /** For forms of several files. */
  fonts?: BoxFonts;
}

export function copyInto(
  pdf: PDFDocument,
  at: number,
  parts: AssemblePart[],
  { bookmarks = false, returning = false, fonts }: InsertOptions = {},
): Copies {
  const copied = parts
    .filter(part => part.indices.length > 0)
    .map(part => ({ ...part, copier: new PageCopier(pdf, part.source, { isCut: returning }) }));
  if (copied.length === 0) throw new Error('No pages to insert.');
  const pages = copied.flatMap(({ copier, indices }) => copier.copyPages(indices));
  if (!returning && copied.some(({ copier }) => copier.hasWidgets)) pinFieldLists(pdf);
  const arrivals = copied.filter(({ copier }) => !copier.objects.same);
  if (!returning && arrivals.length > 0) keepWithPages(pdf, pageRefs(pdf));
  for (const { copier, indices } of arrivals) carryFiles(copier, indices);
  insertLabelled(pdf, at, pages);
  joinDrawing(
    pdf,
    copied.map(({ copier }) => copier),
    fonts,
  );
  if (returning) {
    for (const { copier } of copied) {
      returnOutline(pdf, outlineSubset(copier.objects));
      returnSeveredLinks(copier.objects);
    }
  }
  if (bookmarks)
    appendOutline(
      pdf,
      copied.map(({ copier, title }) => bookmarkForPart(copier, title || 'Inserted pages')),
    );
  return {
    pages,
    renamedFields: copied.flatMap(({ copier }) => copier.renamedFields),
    droppedLinks: copied.reduce((sum, { copier }) => sum + copier.droppedLinks, 0),
  };
}

export function duplicatePages(pdf: PDFDocument, indices: number[], at: number): Copies {
  const source = new SourceDocument(pdf);
  pinCountedDestinations(pdf, source.pages); // before the links are copied
  return copyInto(pdf, at, [{ source, indices }]);
}

/** The names of the top-level fields that have widgets on these pages and on no other. */
function namesOnlyOn(run: number[], pages: PDFObject[]): Set<string> {
  const going = new Set(run);
  const namesOn = (goes: boolean) =>
    pages
      .filter((_, index) => going.has(index) === goes)
      .flatMap(annotationsOf)
      .filter(annotation => subtypeOf(annotation) === 'Widget')
      .map(widget => textOf(get(lineageOf(widget).at(-1)!, 'T')));
  const kept = new Set(namesOn(false));
  return new Set(namesOn(true).filter(name => !kept.has(name)));
}

/** `run` are the indexes of the pages that go, ascending. What led to one of them leads to the page that takes its place. */
export function replacePages(pdf: PDFDocument, run: number[], { source, indices }: AssemblePart, fonts?: BoxFonts): Copies {
  if (indices.length === 0) throw new Error('Choose at least one replacement page.');
  const start = run[0]!;
  const oldPages = pageRefs(pdf);
  const copier = new PageCopier(pdf, source, { freeNames: namesOnlyOn(run, oldPages) });
  const pages = copier.copyPages(indices);
  // New pages without files may be the old ones, signed and scanned.
  if (filesGoingWith(source, new Set(indices)).length > 0) keepWithPages(pdf, oldPages);
  carryFiles(copier, indices);

  const successors = new Map(run.map((index, position) => [oldPages[index]!.asIndirect(), pages[position] ?? pages.at(-1)!]));
  retargetPageReferences(pdf, oldPages, successors);
  insertPages(pdf, start, pages);
  const removedFiles = removePages(
    pdf,
    run.map(index => index + pages.length),
  );
  joinDrawing(pdf, [copier], fonts);
  shiftLabels(pdf, ranges => relabelReplace(ranges, start, run.length, pages.length));
  const { renamedFields, droppedLinks } = copier;
  return { pages, renamedFields, droppedLinks, ...(removedFiles.length > 0 && { removedFiles }) };
}
