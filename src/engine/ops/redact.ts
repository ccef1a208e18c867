// Operations that find what is to be blacked out, keep it as marks, and apply them.
import type { PDFDocument, PDFPage } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import type { TextLine } from '../../shared/operations/core';
import type { NamedElsewhere, RedactionMark, RedactionResidual } from '../../shared/operations/redact';
import { plural } from '../../shared/plural';
import { BoxFonts } from '../annots/drawing/BoxFonts';
import { IDENTITY, intersect, transformRect } from '../base/geometry';
import { annotationsOf, subtypeOf } from '../base/pdfObjects';
import { removeUnseenCopies } from '../content/changing/oldContent';
import type { PageModel } from '../content/model';
import type { EngineContext } from '../document/context';
import type { HandlerOf, OperationRequest, OperationTable } from '../document/operations';
import { dropPlaceNames } from '../pages/references/dropPlaceNames';
import { ALL_LETTERS } from '../redaction/allLetters';
import { applyPage } from '../redaction/applyPage';
import { isLargeEnough, patchesOf, type RedactionArea } from '../redaction/areas';
import { attachedWords } from '../redaction/attachedWords';
import { clearElsewhere, type LeftElsewhere } from '../redaction/clearElsewhere';
import { drawOverlayText } from '../redaction/drawOverlayText';
import { findHits } from '../redaction/find/findHits';
import { flattenSignatures, signaturesOf } from '../redaction/flattenSignatures';
import { withPages } from '../redaction/lastNames';
import { countMarks, coveredTexts, createMark, isMark, marksOnPage } from '../redaction/marks';
import { namesAnyOf } from '../redaction/namesAnyOf';
import { besideInk, onInk } from '../redaction/onInk';
import { clearOutOfSight, findOutOfSight } from '../redaction/outOfSight';
import { withLeftovers } from '../redaction/page/Leftovers';
import { readExactly } from '../redaction/page/readExactly';
import { withoutParts, withPagesNaming } from '../redaction/pagesNaming';
import { partlyMarkedFields } from '../redaction/partlyMarkedFields';
import { removeAnnotations } from '../redaction/removeAnnotations';
import { reportPage } from '../redaction/reportPage';
import { linesAround, quadsOfRange } from '../redaction/textLines';
import { readOverlays } from '../sight/overlaidLines';
import { pageText } from '../sight/readPage';
import { CONTENT_TEXT } from '../sight/shownText';
import { TEXT_ON_INK } from '../sight/textOnInk';

function onPage(pdf: PDFDocument, index: number, work: (page: PDFPage) => void): void {
  destroyAfter(pdf.loadPage(index), work);
}

const markHits: HandlerOf<'redact.markHits'> = (context, { docId, hits }, request) => {
  const usable = hits.filter(hit => hit.quads.length > 0);
  const pageIds = [...new Set(usable.map(hit => hit.pageId))];
  const indexes = pageIds.map(pageId => context.pageIndex(docId, pageId));
  if (!usable.length) throw new Error('Choose at least one result to mark.');
  const places = indexes.map((index, at) => {
    reportPage(request, at, indexes.length);
    const { lines } = context.reading(docId, index, CONTENT_TEXT);
    const placed = context.reading(docId, index, TEXT_ON_INK);
    return usable.filter(hit => hit.pageId === pageIds[at]).map(({ quads }) => onInk(quads, lines, placed));
  });
  return context.mutateOverlays(docId, `Mark ${plural(hits.length, 'result')} for redaction`, pageIds, pdf => {
    places.forEach((marks, at) =>
      onPage(pdf, indexes[at]!, page => {
        for (const quads of marks) createMark(page, { quads });
      }),
    );
  });
};

const markAreas: HandlerOf<'redact.markAreas'> = (context, { docId, pageId, rects }) => {
  const index = context.pageIndex(docId, pageId);
  const kept = rects.map(rect => transformRect(rect, IDENTITY)).filter(isLargeEnough);
  if (!kept.length) throw new Error('Drag across the area you want to remove.');
  const label = `Mark ${kept.length === 1 ? 'area' : plural(kept.length, 'area')} for redaction`;
  return context.mutateOverlays(docId, label, [pageId], pdf =>
    onPage(pdf, index, page => {
      const clipped = kept.map(rect => intersect(rect, page.getBounds()));
      for (const rect of clipped.filter(isLargeEnough)) createMark(page, { rect });
    }),
  );
};

const markTextRanges: HandlerOf<'redact.markTextRanges'> = (context, { docId, pageId, ranges }) => {
  const index = context.pageIndex(docId, pageId);
  const { lines } = pageText(context, { docId, pageId });
  const quads = ranges.flatMap(({ line, start, end }) => (lines[line] ? quadsOfRange(lines[line], start, end) : []));
  if (!quads.length) throw new Error('Select text on the page first.');
  return context.mutateOverlays(docId, 'Mark selected text for redaction', [pageId], pdf =>
    onPage(pdf, index, page => createMark(page, { quads })),
  );
};

const LONGEST_TEXT = 80;

const marks: HandlerOf<'redact.marks'> = (context, { docId }, request) =>
  listMarks(context, docId, request).map(({ texts, ...mark }) => ({ ...mark, text: texts.join(' ').slice(0, LONGEST_TEXT) }));

function listMarks(
  context: EngineContext,
  docId: string,
  request: OperationRequest,
): (Omit<RedactionMark, 'text'> & { texts: string[] })[] {
  const { pdf } = context.get(docId);
  const marked = context.pages(docId).filter(({ index }) => countMarks(pdf, index) > 0);
  return marked.flatMap(({ id: pageId, index: pageIndex }) => {
    const found = marksOnPage(pdf, pageIndex);
    // Looking for the ink of recognised text takes as long as drawing the page.
    reportPage(request, 0, marked.length);
    const { hasUnseen, hasUntold } = context.reading(docId, pageIndex, ALL_LETTERS);
    const { lines, unsure } =
      hasUnseen || hasUntold
        ? context.reading(docId, pageIndex, TEXT_ON_INK)
        : { lines: textAround(context, docId, pageIndex, found), unsure: [] };
    const { overlays, fields } = destroyAfter(pdf.loadPage(pageIndex), page => {
      const overlays = readOverlays(page);
      return { overlays, fields: partlyMarkedFields(overlays, found, page.getTransform()) };
    });
    const all = [...lines, ...overlays.flatMap(overlay => overlay.lines)];
    return found.map(mark => {
      const isUnsure = coveredTexts([...unsure], mark).length > 0;
      const unmarked = fields.filter(({ marks }) => marks.includes(mark)).map(({ words }) => words);
      return {
        ...{ id: `${pageId}:${mark.objectNumber}`, pageId, pageIndex, rect: mark.rect, texts: coveredTexts(all, mark) },
        ...(isUnsure && { isUnsure }),
        ...(unmarked.length && { unmarked }),
      };
    });
  });
}

const textAround = (context: EngineContext, docId: string, index: number, areas: RedactionArea[]): TextLine[] =>
  context.knownReading(docId, index, CONTENT_TEXT)?.lines ?? linesAround(context.get(docId).pdf, index, patchesOf(areas));

const removeMarks: HandlerOf<'redact.removeMarks'> = (context, { docId, ids }) => {
  const wanted = ids === 'all' ? undefined : new Set(ids);
  const wantedPages = wanted && new Set([...wanted].map(id => parseInt(id)));
  const targets = context.pages(docId).filter(page => wantedPages?.has(page.id) ?? true);
  const pageIds = targets.map(page => page.id);
  return context.mutateOverlays(docId, 'Remove redaction marks', pageIds, pdf =>
    withLeftovers(pdf, leftovers => {
      let removed = 0;
      for (const { id, index } of targets) {
        const page = pdf.findPage(index);
        const chosen = annotationsOf(page).filter(mark => isMark(mark) && (wanted?.has(`${id}:${mark.asIndirect()}`) ?? true));
        removed += removeAnnotations(pdf, page, chosen, leftovers);
      }
      if (wanted && !removed) throw new Error('Those redaction marks are no longer in the document.');
    }),
  );
};

const apply: HandlerOf<'redact.apply'> = async (context, { docId, options }, request) => {
  const { pdf } = context.get(docId);
  const counted = context.pages(docId).map(page => ({ ...page, marks: countMarks(pdf, page.index) }));
  const marked = counted.filter(page => page.marks > 0);
  const marks = marked.reduce((sum, page) => sum + page.marks, 0);
  const report = {
    marks,
    covered: [] as string[],
    redactedPages: marked.length,
    removedAnnotations: 0,
    removed: { fields: [] as string[], links: 0, comments: 0 },
    unmarked: [] as string[],
    named: { names: [], unsearched: { files: 0, pages: 0, layers: 0, comments: 0 } } as NamedElsewhere,
    residuals: [] as RedactionResidual[],
    unseenCopies: [] as number[],
    unsure: [] as number[],
  };
  if (!marks) return { applied: false, ...report };

  for (const { index } of marked) context.assertRunnable(docId, index);
  const listed = listMarks(context, docId, request);
  const texts = listed.map(mark => mark.texts);
  if (options.removeAnnotations) report.unmarked = [...new Set(listed.flatMap(({ unmarked = [] }) => unmarked))];
  report.unsure = [...new Set(listed.flatMap(({ pageIndex, isUnsure }) => (isUnsure ? pageIndex : [])))];
  const covered = [...new Set(texts.flatMap(phrasesOf))];
  report.covered = covered;
  const words = [...new Set(texts.flat())];
  const marksByPage = new Map(marked.map(({ index }) => [index, marksOnPage(pdf, index)]));
  const unseen = marked.map(({ index }) => {
    if (!context.reading(docId, index, ALL_LETTERS).hasUnseen) return [];
    const { lines } = context.reading(docId, index, CONTENT_TEXT);
    return besideInk(marksByPage.get(index)!, lines, context.reading(docId, index, TEXT_ON_INK));
  });
  function isBlocked(index: number): boolean {
    reportPage(request, 0, marked.length);
    return context.skipBlocked(docId, index);
  }
  const allLetters = (index: number) => context.reading(docId, index, ALL_LETTERS);
  // A large drawing takes a second to read. The only page with marks is still the same when they are applied.
  let known: PageModel | undefined;
  const readMarked = (_: PDFDocument, index: number) =>
    (known = readExactly(pdf, index, [...patchesOf(marksByPage.get(index)!), ...unseen[0]!]));
  const reader = marked.length === 1 ? readMarked : undefined;
  const { areas, unread } = findOutOfSight(pdf, marksByPage, words, options, isBlocked, allLetters, reader);
  // Some programs copy pages by reference: both then show the same field, and lose it together.
  const fieldsOn = (index: number) =>
    annotationsOf(pdf.findPage(index)).flatMap(entry => (subtypeOf(entry) === 'Widget' ? entry.asIndirect() || [] : []));
  const markedFields = new Set(marked.flatMap(({ index }) => fieldsOn(index)));
  const signatures = signaturesOf(pdf);
  const isChanged = ({ index }: { index: number }) =>
    marksByPage.has(index) || areas.has(index) || signatures.has(index) || fieldsOn(index).some(field => markedFields.has(field));
  const pageIds = counted.filter(isChanged).map(page => page.id);
  const fonts = await BoxFonts.prepare([options.overlayText ?? '']);
  let left!: LeftElsewhere;
  const change = (changing: PDFDocument) => {
    removeUnseenCopies(changing);
    const doubtful: (() => RedactionResidual[])[] = [];
    withLeftovers(changing, leftovers => {
      // Where fields stay, a mark takes from a signature what it covers. Else the signature goes whole.
      if (!options.removeAnnotations) flattenSignatures(changing, leftovers);
      marked.forEach(({ index }, done) => {
        const choices = { ...options, besideInk: unseen[done]!, known };
        known = undefined;
        const { removedAnnotations, removed, residuals } = applyPage(changing, index, choices, leftovers);
        report.removedAnnotations += removedAnnotations;
        report.removed.fields = [...new Set([...report.removed.fields, ...removed.fields])];
        report.removed.links += removed.links;
        report.removed.comments += removed.comments;
        if (residuals().length) doubtful.push(residuals);
        reportPage(request, done + 1, marked.length);
      });
      flattenSignatures(changing, leftovers);
      const uncleared = [...areas].filter(
        ([index, places]) => !clearOutOfSight(changing, index, places, words, options, leftovers),
      );
      report.unseenCopies = [...new Set([...unread, ...uncleared.map(([index]) => index)])].sort((a, b) => a - b);
    });
    // The tags of what is gone have told of it until now. What is written over the areas is no residue.
    report.residuals = doubtful.flatMap(residuals => residuals());
    for (const [index, areas] of marksByPage)
      drawOverlayText(changing, index, areas, options.overlayText ?? '', { isWhite: options.blackBoxes, fonts });
    dropPlaceNames(changing, namesAnyOf(covered, { glued: true }));
    left = clearElsewhere(changing, covered, new Set([...marksByPage.keys(), ...areas.keys()]));
  };
  const result = destroyAfter(fonts, () => context.mutate(docId, `Apply ${plural(marks, 'redaction')}`, pageIds, change));
  report.named = alsoOnPages(context, docId, left);
  return { ...result, applied: true, ...report };
};

function alsoOnPages(context: EngineContext, docId: string, left: LeftElsewhere): NamedElsewhere {
  const lastNames = withPages(context, docId, left.lastNames);
  const names = [...withPagesNaming(context, docId, left.phrases, lastNames), ...lastNames];
  return { names: withoutParts(names), unsearched: left.unsearched };
}

/** Mail addresses, and the numbers of phones and accounts. Dates and amounts have fewer digits, or full stops and commas among them. */
const TELLS_ALONE = /[^\s@]@[^\s@]+\.\p{L}|^[^./]*(?:\d{8}|(?:\d[-/]?){9})/u;

/** A box over an address covers a name that has a line to itself. A single word of a longer passage may mean anything. */
function phrasesOf(lines: string[]): string[] {
  return [lines.join(' '), ...lines.filter(line => /\s|\p{Script=Han}/u.test(line) || TELLS_ALONE.test(line))];
}

export const namespace = 'redact';
export const ops: OperationTable<typeof namespace> = {
  'redact.find': findHits,
  'redact.markHits': markHits,
  'redact.markAreas': markAreas,
  'redact.markTextRanges': markTextRanges,
  'redact.marks': marks,
  'redact.removeMarks': removeMarks,
  'redact.apply': apply,
  'redact.namedElsewhere': (context, { docId, covered }) =>
    alsoOnPages(context, docId, clearElsewhere(context.get(docId).pdf, covered)),
  'redact.searchAttached': (context, { docId, covered, kind }) => attachedWords(context.get(docId).pdf, covered, kind),
};
