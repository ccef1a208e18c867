// Operations on which pages a document has, and in what order.
import type { PDFDocument } from 'mupdf';
import { clamp } from '../../../shared/clamp';
import type { ChangedPages } from '../../../shared/documents';
import type { PageOpResult } from '../../../shared/operations/onPages';
import type { PageSize } from '../../../shared/operations/pages';
import { extractedFileNames } from '../../../shared/pages/extractedFileNames';
import { ascending } from '../../../shared/pages/pageRange';
import type { EngineContext } from '../../document/context';
import type { HandlerOf } from '../../document/operations';
import { assembleFile, extractFile, type AssemblePart } from '../../pages/copying/assemble';
import { fitPhotos, pageBeside } from '../../pages/copying/fitPictures';
import { withFontsToJoin } from '../../pages/copying/joinDrawing';
import { withSources } from '../../pages/copying/openSource';
import { SourceDocument } from '../../pages/copying/SourceDocument';
import { inPoints, mediaBox, sizeOf } from '../../pages/geometry/pageBoxes';
import { indicesOf, indicesOrAll, pageMutation, stepLabel } from '../../pages/pageMutation';
import { planSplit, splitDocument } from '../../pages/split/splitDocument';
import { deletePages } from '../../pages/structure/deletePages';
import { insertBlankPages, reorderTo, rotatePages } from '../../pages/structure/editStructure';
import { copyInto, duplicatePages, replacePages, type Copies } from '../../pages/structure/insertCopies';
import { interleaved, moved, reversed } from '../../pages/structure/order';
import { flattenSignatures } from '../../redaction/flattenSignatures';

const BAD_INSERT_POSITION = 'Insert position is outside this document.';
/**
 * -90 and 270 share a label because they end at the same quarter turn. A delta with no entry, such
 * as 180, takes the plain label that rotate falls back to.
 */
const ROTATE_LABELS: Record<number, string> = { 90: 'Rotate right', [-90]: 'Rotate left', 270: 'Rotate left' };

const pageCountOf = (context: EngineContext, docId: string) => context.get(docId).pdf.countPages();
const pdfsOf = (parts: AssemblePart[]) => parts.map(({ source }) => source.pdf);
/**
 * A gap is counted by the page index it sits in front of, so a document of 3 pages has gaps 0 to
 * 3, and the page count itself means after the last page.
 */
const isGap = (position: number, pageCount: number) => Number.isInteger(position) && position >= 0 && position <= pageCount;

/** A position beyond either end of the document means that end. */
function nearestGap(at: number, pageCount: number): number {
  // Clamping alone would let 1.5 through, so only whole numbers get that far. In a document of 5
  // pages, 9 then becomes 5 and -2 becomes 0.
  if (!Number.isInteger(at)) throw new Error(BAD_INSERT_POSITION);
  return clamp(at, 0, pageCount);
}

function sizeOfPageBefore(pdf: PDFDocument, gap: number): PageSize {
  // Gap 3 looks at page index 2. Gap 0 has no page before it, so the first page stands in.
  const page = pdf.findPage(Math.max(0, gap - 1));
  return sizeOf(inPoints(mediaBox(page), page));
}

/** One undo step that brings copies in, and what there is to tell of them. */
function copyMutation(
  context: EngineContext,
  docId: string,
  label: string,
  copy: (pdf: PDFDocument) => Copies,
  changedPages: ChangedPages = [],
): PageOpResult & Omit<Copies, 'pages'> {
  // Filled in by the callback below, so it can be read only because pageMutation runs that
  // callback before it returns.
  let copies!: Copies;
  // The undo step is given just the pages of the copy result. The remaining fields are kept in
  // copies and merged into the returned result afterwards.
  const result = pageMutation(context, docId, label, changedPages, pdf => (copies = copy(pdf)).pages);
  const { pages: _, ...news } = copies;
  return { ...result, ...news };
}

function deleteMutation(context: EngineContext, docId: string, action: string, pageIds: number[]): PageOpResult {
  // Ids are turned into indices before the mutation starts, while every page is still in place.
  const indices = indicesOf(context, docId, pageIds);
  let removedFiles: string[] = [];
  const result = pageMutation(context, docId, stepLabel(action, indices.length), pageIds, pdf => {
    removedFiles = deletePages(pdf, indices);
  });
  // The key is left out altogether when no files were removed, since spreading false adds nothing.
  return { ...result, ...(removedFiles.length > 0 && { removedFiles }) };
}

const insertBlank: HandlerOf<'pages.insertBlank'> = (context, { docId, at, count = 1, size, rotate }) => {
  const gap = nearestGap(at, pageCountOf(context, docId));
  // Without an explicit size, the blank pages take the size of the page before the gap, read
  // before anything is inserted.
  return pageMutation(context, docId, stepLabel('Insert', count, 'blank page'), [], pdf =>
    insertBlankPages(pdf, gap, count, size ?? sizeOfPageBefore(pdf, gap), rotate),
  );
};

const insertFrom: HandlerOf<'pages.insertFrom'> = (context, { docId, at, sources, bookmarks, returning }) => {
  if (!sources?.length) throw new Error('Choose a file to insert.');
  const gap = nearestGap(at, pageCountOf(context, docId));
  return withSources(sources, parts => {
    const { pdf } = context.get(docId);
    // The two numbers are the edges of the range being filled. An insert replaces nothing, so both
    // are the same gap; replace passes the two ends of its run.
    fitPhotos(parts, pageBeside(pdf, gap, gap));
    // Signatures are flattened in the source files ahead of the copying, and left as they are when
    // returning is set.
    if (!returning) pdfsOf(parts).forEach(file => flattenSignatures(file));
    // The receiving document is listed with the sources because fonts are joined across all of
    // them. When there are fonts to join, every page is reported as changed; otherwise fonts is
    // undefined and copyMutation falls back to its empty default.
    return withFontsToJoin([pdf, ...pdfsOf(parts)], fonts =>
      copyMutation(
        context,
        docId,
        'Insert pages',
        pdf => copyInto(pdf, gap, parts, { bookmarks, returning, fonts }),
        fonts && 'all',
      ),
    );
  });
};

const duplicate: HandlerOf<'pages.duplicate'> = (context, { docId, pageIds, at }) => {
  // Sorting makes the last entry the highest index, which the default position depends on.
  const indices = ascending(indicesOf(context, docId, pageIds));
  // With indices 1 and 3 chosen and no position given, the copies go in at gap 4, right after the
  // last chosen page.
  const gap = at ?? indices.at(-1)! + 1;
  // Unlike the inserts, a position outside the document is refused here, not moved to the nearest
  // end.
  if (!isGap(gap, pageCountOf(context, docId))) throw new Error(BAD_INSERT_POSITION);
  return copyMutation(context, docId, stepLabel('Duplicate', indices.length), pdf => duplicatePages(pdf, indices, gap));
};

const replace: HandlerOf<'pages.replace'> = (context, { docId, pageIds, source }) => {
  const run = ascending(indicesOf(context, docId, pageIds));
  // In a sorted run without holes, last minus first is one less than the length: 2, 3, 4 gives 2
  // against 3 and passes, while 2, 3, 5 gives 3 against 3 and is refused.
  if (run.at(-1)! - run[0]! >= run.length) throw new Error('Replace works on a continuous run of pages.');
  return withSources([source], parts => {
    const { pdf } = context.get(docId);
    // The far edge is one past the last replaced page, so the range covers exactly the pages that
    // will go.
    fitPhotos(parts, pageBeside(pdf, run[0]!, run.at(-1)! + 1));
    pdfsOf(parts).forEach(file => flattenSignatures(file));
    return withFontsToJoin([pdf, ...pdfsOf(parts)], fonts =>
      copyMutation(
        context,
        docId,
        stepLabel('Replace', run.length),
        pdf => replacePages(pdf, run, parts[0]!, fonts),
        fonts && 'all',
      ),
    );
  });
};

/**
 * The const is not called delete because that is a reserved word.
 */
const remove: HandlerOf<'pages.delete'> = (context, { docId, pageIds }) => deleteMutation(context, docId, 'Delete', pageIds);

const rotate: HandlerOf<'pages.rotate'> = (context, { docId, pageIds, delta }) => {
  const indices = indicesOf(context, docId, pageIds);
  return pageMutation(context, docId, ROTATE_LABELS[delta] ?? 'Rotate pages', pageIds, pdf => rotatePages(pdf, indices, delta));
};

const move: HandlerOf<'pages.move'> = (context, { docId, pageIds, before }) => {
  const indices = indicesOf(context, docId, pageIds);
  const pageCount = pageCountOf(context, docId);
  // The drop position is counted in the document as it stands before the move, so the full page
  // count is a valid value and means the end.
  if (!isGap(before, pageCount)) throw new Error('Drop position is outside this document.');
  const order = moved(pageCount, indices, before);
  return pageMutation(context, docId, stepLabel('Move', indices.length), pageIds, pdf => reorderTo(pdf, order));
};

const reorder: HandlerOf<'pages.reorder'> = (context, { docId, order }) => {
  // A missing order fails here too, as undefined never equals the page count.
  if (order?.length !== pageCountOf(context, docId)) throw new Error('A reorder must list every page once.');
  const indices = indicesOf(context, docId, order);
  return pageMutation(context, docId, 'Reorder pages', 'all', pdf => reorderTo(pdf, indices));
};

const reverse: HandlerOf<'pages.reverse'> = (context, { docId, pageIds }) => {
  // The order handed on covers the whole document even when just some pages are reversed, which is
  // why all pages are reported as changed.
  const order = reversed(pageCountOf(context, docId), indicesOrAll(context, docId, pageIds));
  return pageMutation(context, docId, 'Reverse pages', 'all', pdf => reorderTo(pdf, order));
};

const interleave: HandlerOf<'pages.interleave'> = (context, { docId, splitAt, backReversed = false }) => {
  const pageCount = pageCountOf(context, docId);
  // With an odd count the fronts get the extra page: 5 pages give 3, so indices 0 to 2 are fronts
  // and 3 to 4 are backs.
  const firstBack = splitAt ?? Math.ceil(pageCount / 2);
  // Both halves need at least one page. A document of one page always fails, since no split
  // position is both at least 1 and below 1.
  if (!Number.isInteger(firstBack) || firstBack < 1 || firstBack >= pageCount)
    throw new Error('Choose where the back sides start.');
  const order = interleaved(pageCount, firstBack, backReversed);
  return pageMutation(context, docId, 'Interleave pages', 'all', pdf => reorderTo(pdf, order));
};

const extract: HandlerOf<'pages.extract'> = (context, { docId, pageIds, baseName, each = false, deleteAfter, cut }) => {
  const indices = ascending(indicesOf(context, docId, pageIds));
  // Checked before any file is built, so a refused request does no work.
  if (deleteAfter && indices.length === pageCountOf(context, docId)) {
    throw new Error('A document must keep at least one page. Extract without deleting, or keep one page.');
  }
  const source = new SourceDocument(context.get(docId).pdf);
  // With each set, the name at a position belongs to the index at that position, giving one page
  // per file. Otherwise every file gets the full list of indices.
  const files = extractedFileNames(baseName, indices, each).map((name, position) =>
    extractFile(name, source, each ? [indices[position]!] : indices, { isCut: cut }),
  );
  if (!deleteAfter) return { files };
  // The deletion must come after the files are made, because they are read from the same open
  // document using indices that deleting would shift.
  return { files, op: deleteMutation(context, docId, 'Extract and delete', pageIds) };
};

const combine: HandlerOf<'pages.combine'> = (context, { docId, sources, bookmarks = true, labels = false }) => {
  if (!sources?.length) throw new Error('Add files to combine.');
  const options = { bookmarks: bookmarks ? 'per-source' : 'none', labels, attachments: true } as const;
  const combineParts = (parts: AssemblePart[]) => {
    // No neighbouring page is passed, unlike in the inserts, because the parts go into a new file
    // and not between existing pages.
    fitPhotos(parts);
    return withFontsToJoin(pdfsOf(parts), fonts => assembleFile('Combined.pdf', parts, { ...options, fonts }));
  };
  return withSources(sources, combineParts, context.get(docId).pdf);
};

const splitPlan: HandlerOf<'pages.splitPlan'> = (context, options) => {
  // Takes the same document and options as split, but returns the plan without producing files.
  return planSplit(new SourceDocument(context.get(options.docId).pdf), options);
};

const split: HandlerOf<'pages.split'> = async (context, options, request) => {
  return { files: await splitDocument(new SourceDocument(context.get(options.docId).pdf), options, request) };
};

/**
 * Each key must match the operation name in its handler's HandlerOf type, since that name fixes
 * the options the handler receives.
 */
export const structureOps = {
  'pages.insertBlank': insertBlank,
  'pages.insertFrom': insertFrom,
  'pages.duplicate': duplicate,
  'pages.replace': replace,
  'pages.delete': remove,
  'pages.rotate': rotate,
  'pages.move': move,
  'pages.reorder': reorder,
  'pages.reverse': reverse,
  'pages.interleave': interleave,
  'pages.extract': extract,
  'pages.combine': combine,
  'pages.splitPlan': splitPlan,
  'pages.split': split,
};
