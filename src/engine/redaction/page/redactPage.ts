// The one page redactor: removes what lies under areas of a page, and every copy of it.
// It edits the content where it stands. The PDF library's own redaction writes the whole page anew, and on the way moves text,
// takes letters of other lines, joins streams, doubles forms and leaves pictures unpacked.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { RedactionOptions, RemovedAnnotations } from '../../../shared/operations/redact';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { area, type Rect } from '../../base/geometry';
import { entries, get, isPresent, objectId } from '../../base/pdfObjects';
import { contentRefs } from '../../content/contentStreams';
import type { Groups } from '../../content/hiddenGroups';
import type { PageModel } from '../../content/model';
import { getPageDetails, lookUp, type ContentSource } from '../../content/pageDetails';
import { hiddenBy } from '../../content/shownPart';
import { patchesOf, seenPart, type Patch, type RedactionArea } from '../areas';
import { paintOver, type Colour } from '../paintOver';
import { removePictures, type PaperChoice } from '../pictures/removePictures';
import { removeOverlappingAnnotations, type AnnotationChoice } from '../removeAnnotations';
import { blankComments } from '../streams';
import { ContentRewrite } from './ContentRewrite';
import { codeOf, isWordSign } from './forgetWordSigns';
import { glyphsUnderMarks, inkAround, type GlyphChoice, type InkAt } from './glyphsUnderMarks';
import { withLeftovers, type Leftovers } from './Leftovers';
import { readExactly } from './readExactly';
import { emptySectionIds, removeDescriptions } from './removeDescriptions';
import { keepTextClips, removeGlyphs, type Showing } from './removeGlyphs';
import { removeLineArt } from './removeLineArt';
import { removePaints } from './removePaints';
import { removePlacings } from './removePlacings';
import { unfoldPatterns } from './unfoldPatterns';

const BLACK: Colour = [0, 0, 0];

export interface PageOptions extends Omit<RedactionOptions, 'overlayText' | 'removeAnnotations'> {
  annotations: AnnotationChoice;
  /** The colour that a picture's pixels get in place of white. */
  paper?: PaperChoice;
  /** Nobody will see into the areas afterwards, as with black boxes. */
  hidesAreas?: boolean;
  /** Layers that are switched off now. What they hold stays as it is. */
  sparedLayers?: Groups;
  /** Only what the page's edge or a clip hides goes. */
  sparesShown?: boolean;
  /** What a crop keeps, in points of the page as shown. No letter goes of which ink lies in it. */
  kept?: Rect;
  /** Where only unseen letters go, and nothing that shows. */
  besideInk?: Patch[];
  /** The page as `readExactly` has read it for the same places. It is used up. */
  known?: PageModel;
}

export interface PageOutcome {
  removedAnnotations: number;
  removed: RemovedAnnotations;
  /** The bounds of the pictures whose pixels have taken the paper's colour. */
  repainted: Rect[];
  /** Behind an inline image whose end is in doubt, nothing was read, and so nothing removed. */
  isPartlyUnread: boolean;
  /** Of the letters around the areas, also of those that are gone. */
  inkAt: InkAt;
}

/** Call it inside a change. For many pages, share the `leftovers` of one `withLeftovers`. Fails for a blocked page. */
export function redactPage(
  pdf: PDFDocument,
  index: number,
  areas: RedactionArea[],
  options: PageOptions,
  leftovers?: Leftovers,
): PageOutcome {
  if (!leftovers) return withLeftovers(pdf, own => redactPage(pdf, index, areas, options, own));
  const page = pdf.findPage(index);
  const patches = patchesOf(areas);
  const model = readUnfolded(pdf, index, patches, options, leftovers);
  const rewrites = rewritesOf(pdf, model);
  const isSpared = options.sparedLayers?.size ? hiddenBy(options.sparedLayers) : () => false;
  const inkAt = inkAround(pdf, index, patches);
  const choose = glyphsUnderMarks(pdf, model, patches, options, inkAt);
  const seen = options.sparesShown ? destroyAfter(pdf.loadPage(index), loaded => loaded.getBounds()) : undefined;
  const job: PageJob = { model, patches, choose, isSpared, seen, options, leftovers };
  const repainted = [...rewrites.values()].flatMap(rewrite => removeContent(pdf, rewrite, job));
  for (const rewrite of rewrites.values()) noteUnseen(page, rewrite, leftovers);
  writeAll(page, rewrites, leftovers, rewrite => {
    removePlacings(rewrite);
    blankComments(rewrite.source.parsed);
    const holders = sectionHolders(page, rewrite.source);
    for (const id of removeDescriptions(pdf, page, rewrite)) for (const holder of holders) leftovers.noteSection(holder, id);
  });

  if (options.blackBoxes) {
    const boxes = patches.map(({ corners }) => ({ corners, colour: BLACK }));
    paintOver(pdf, index, boxes);
  }
  const outcome = removeOverlappingAnnotations(pdf, page, patches, model.userToPage, options.annotations, leftovers);
  const isPartlyUnread = [...rewrites.keys()].some(
    ({ parsed }) => parsed.operations.at(-1)?.inlineImage?.boundary === 'truncated',
  );
  return { ...outcome, repainted, isPartlyUnread, inkAt };
}

/** Whatever is baked into a page brings streams of its own. */
function drawsSame(page: PDFObject, { streams }: PageModel): boolean {
  return String(contentRefs(page).map(objectId)) === String(streams.map(({ objNum }) => objNum));
}

type Rewrites = Map<ContentSource, ContentRewrite>;

function readUnfolded(
  pdf: PDFDocument,
  index: number,
  patches: Patch[],
  { besideInk = [], known }: PageOptions,
  leftovers: Leftovers,
): PageModel {
  const read = () => readExactly(pdf, index, [...patches, ...besideInk]);
  const model = known && drawsSame(pdf.findPage(index), known) ? known : read();
  const rewrites = rewritesOf(pdf, model);
  unfoldPatterns(pdf, [...rewrites.values()], patches, model.userToPage);
  if (![...rewrites.values()].some(rewrite => rewrite.touched.size)) return model;
  writeAll(pdf.findPage(index), rewrites, leftovers);
  return read();
}

/** `finish` gets each rewrite that has lost something, itself or in its forms, before it is written. */
function writeAll(page: PDFObject, rewrites: Rewrites, leftovers: Leftovers, finish?: (rewrite: ContentRewrite) => void): void {
  removePaints([...rewrites.values()], leftovers);
  // Forms come after what draws them, and must be written before it.
  for (const rewrite of [...rewrites.values()].reverse()) {
    if (!rewrite.touched.size) continue;
    finish?.(rewrite);
    for (const [number, successor] of rewrite.replaced) leftovers.noteReplaced(number, successor);
    const { parent } = rewrite.source;
    if (parent) takePlace(rewrites.get(parent.source)!, parent.op, rewrite.writeAsForm(leftovers));
    else rewrite.writeToPage(page, leftovers);
  }
}

function takePlace(around: ContentRewrite, index: number, form: PDFObject): void {
  if (around.operations[index]!.operator === 'gs') around.maskInstead(index, form);
  else around.drawInstead(index, form);
}

function rewritesOf(pdf: PDFDocument, model: PageModel): Rewrites {
  const { sources, objects } = getPageDetails(model);
  const rewrites = new Map(sources.map(source => [source, new ContentRewrite(pdf, source)]));
  for (const detail of objects.values()) rewrites.get(detail.source)!.objects.set(detail.object.ops.last, detail);
  return rewrites;
}

interface PageJob {
  model: PageModel;
  patches: Patch[];
  choose: GlyphChoice;
  isSpared(source: ContentSource, index: number): boolean;
  /** The page, if what it shows is spared. */
  seen?: Rect;
  options: PageOptions;
  leftovers: Leftovers;
}

/** Answers the bounds of the repainted pictures. */
function removeContent(pdf: PDFDocument, rewrite: ContentRewrite, job: PageJob): Rect[] {
  const { model, patches, choose, seen, options, leftovers } = job;
  const { userToPage } = model;
  const { lineArt, images, paper, blackBoxes, hidesAreas = blackBoxes } = options;
  const isSpared = (index: number) => job.isSpared(rewrite.source, index);
  removeText(rewrite, leftovers, (detail, run) => (isSpared(run.ops.last) ? [] : choose(detail, run)));
  const isDrawingSpared = (index: number) => {
    const object = rewrite.objects.get(index)?.object;
    // Without an object it sets a clip, through which others may show.
    return isSpared(index) || (seen !== undefined && (!object || area(seenPart(object, userToPage, seen)) > 0));
  };
  if (lineArt !== 'none')
    removeLineArt(rewrite, {
      patches,
      method: lineArt,
      userToPage,
      cuts: hidesAreas,
      isSpared: isDrawingSpared,
    });
  if (images === 'none') return [];
  return removePictures(pdf, rewrite, { patches, method: images, userToPage, paper, leftovers, isSpared, seen });
}

function removeText(rewrite: ContentRewrite, leftovers: Leftovers, choose: GlyphChoice): void {
  const showings = new Map<number, Showing>();
  for (const [index, detail] of rewrite.objects) {
    if (detail.object.kind !== 'text') continue;
    const goes = choose(detail, detail.object);
    showings.set(index, { detail, run: detail.object, goes });
    if (goes.includes(true)) rewrite.touched.add(index);
    for (const sign of detail.object.glyphs.filter((glyph, at) => goes[at] && isWordSign(glyph)))
      leftovers.noteWordSign({ font: lookUp(rewrite.source, 'Font', detail.object.fontResName), code: codeOf(sign) });
  }
  removeGlyphs(rewrite.operations, showings);
  keepTextClips(rewrite.operations, showings);
}

/** Earlier edits leave pictures and forms that are listed and not drawn, and tags that describe what is no longer in them. */
function noteUnseen(page: PDFObject, rewrite: ContentRewrite, leftovers: Leftovers): void {
  const drawn = new Set([...rewrite.objects.values()].flatMap(({ object }) => ('objNum' in object ? object.objNum : [])));
  const listed = get(rewrite.source.resources, 'XObject');
  if (rewrite.source.parsed.warnings.length === 0 && leftovers.isFirstLookAt(listed)) {
    for (const [, xobject] of entries(listed)) if (!drawn.has(xobject.asIndirect())) leftovers.noteUnused(xobject);
  }
  const holders = sectionHolders(page, rewrite.source);
  for (const id of emptySectionIds(rewrite)) for (const holder of holders) leftovers.noteEmptySection(holder, id);
}

/** A form without a place of its own in the structure tree counts its sections among the page's. */
function sectionHolders(page: PDFObject, { parent, ref }: ContentSource): PDFObject[] {
  if (!parent) return [page];
  return isPresent(get(ref, 'StructParents')) ? [ref] : [ref, page];
}
