// Finds what marks cover where nobody sees it, and so nobody can mark it: a page may hold all of a double page, or of a scan, and
// hide the rest by its edge or by a clip.
import type { PDFDocument, PDFPage } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { readWithLostText } from '../../mupdf/text/told/lostText';
import { TEXT_OPTIONS, type PageSight } from '../../mupdf/text/readText';
import type { TextChar, TextLine } from '../../shared/operations/core';
import type { RedactionOptions } from '../../shared/operations/redact';
import {
  bounds,
  concat,
  contains,
  expand,
  IDENTITY,
  intersect,
  invert,
  point,
  type Matrix,
  type Point,
  type Rect,
} from '../base/geometry';
import { quadBounds, SLACK } from '../base/quads';
import { Usage } from '../content/changing/pruneResources';
import { contentRefs } from '../content/contentStreams';
import { drawingOfPage } from '../content/drawings';
import { interpretPage } from '../content/interpretPage';
import type { PageModel } from '../content/model';
import { getPageDetails } from '../content/pageDetails';
import { sightOn } from '../letters/pageLines';
import { lettersOf, WITH_UNSEEN_TEXT, type AllLetters } from './allLetters';
import { covers, holds, mappedCorners, patchesOf, seenPart, touches, type Patch, type RedactionArea } from './areas';
import { compileSpec } from './find/compileSpec';
import { linesOutOfSight } from './linesOutOfSight';
import type { Leftovers } from './page/Leftovers';
import { redactPage, type PageOptions } from './page/redactPage';
import { charsWithin, isBlank, quadsOfRange } from './textLines';

/** Fewer letters stand within any word, and on a map for a sign. Most scripts without capitals need only two for a name. */
const FEWEST_LETTERS = 3;

function lettersOn(page: PDFPage, options: string): string {
  const read = (chosen: string) => destroyAfter(page.toStructuredText(chosen), text => text.asText());
  return lettersOf(readWithLostText(page, options, read, text => text).result);
}

/** Where a page holds these words and doesn't show them, and what goes on out of sight of a word that lies under `marked`. */
function unseenWords(
  page: PDFPage,
  sight: PageSight,
  words: string[],
  marked: Patch[],
  all = lettersOn(page, WITH_UNSEEN_TEXT),
): RedactionArea[] {
  if (!(words.length + marked.length) || all.length === lettersOn(page, TEXT_OPTIONS).length) return [];
  const { lines, isUnseen } = linesOutOfSight(page, sight);
  const letters = lettersOf(lines.map(({ text }) => text).join(''));
  return words
    .filter(word => isTelling(lettersOf(word)) && letters.includes(lettersOf(word)))
    .flatMap(word => compileSpec({ kind: 'literal', query: word })(lines))
    .filter(({ line, start, end }) => charsWithin(lines[line]!, start, end).some(isUnseen))
    .flatMap(({ line, start, end }) => quadsOfRange(lines[line]!, start, end))
    .concat(lines.flatMap(line => restsOfMarked(line, isUnseen, marked)))
    .map(quad => ({ rect: quadBounds(quad), quads: [quad] }));
}

/** A narrow cell hides the end of a long name. It goes with the part that is seen. */
function restsOfMarked(line: TextLine, isUnseen: (char: TextChar) => boolean, marked: Patch[]): TextChar['quad'][] {
  const { chars } = line;
  const isMarked = ({ c, quad }: TextChar) => {
    const [x0, y0, x1, y1] = quadBounds(quad);
    return !isBlank(c) && marked.some(patch => holds(patch, [(x0 + x1) / 2, (y0 + y1) / 2]));
  };
  const isSeen = (char: TextChar) => !isBlank(char.c) && !isUnseen(char);
  return chars
    .filter((char, at) => {
      const beside = [chars.slice(0, at).findLast(isSeen), chars.slice(at).find(isSeen)];
      return isUnseen(char) && beside.some(seen => seen && isMarked(seen));
    })
    .map(({ quad }) => quad);
}

/**
 * Looks on one page after the other for words that it doesn't show. A single reading tells of most that they hold none of them,
 * unless the marked pages themselves spell them in another way there than for people.
 */
function seekerOf(
  pdf: PDFDocument,
  marks: MarkedPages,
  words: string[],
  allLetters: (index: number) => AllLetters,
): (index: number) => { areas: RedactionArea[]; breaksOff: boolean } {
  const sought = words.map(lettersOf).filter(isTelling);
  const marked = [...marks.keys()].map(index => allLetters(index).words.replaceAll(' ', ''));
  const areSpelled = sought.every(word => marked.some(letters => letters.includes(word)));
  return index => {
    if (!sought.length && !marks.has(index)) return { areas: [], breaksOff: false };
    const { words: onPage, breaksOff } = allLetters(index);
    const letters = onPage.replaceAll(' ', '');
    const mayHoldThem = marks.has(index) || !areSpelled || sought.some(word => letters.includes(word));
    const marked = patchesOf(marks.get(index) ?? []);
    const look = (page: PDFPage) => unseenWords(page, sightOn(pdf, index), words, marked, letters);
    return { areas: mayHoldThem ? destroyAfter(pdf.loadPage(index), look) : [], breaksOff };
  };
}

export function isTelling(letters: string): boolean {
  return new Set(letters).size > 1 && (letters.length >= FEWEST_LETTERS || /^\p{Lo}{2}/u.test(letters));
}

/** What a page draws and others may draw too: a picture, a form, or its own content. */
interface Drawn {
  key: string;
  isPicture: boolean;
  /** Maps from the drawing's own space to the page as shown. */
  toPage: Matrix;
  outline: Point[];
  seen: Rect;
}

/** The corners of what a mark covers of a drawing, in the drawing's own space. */
interface CoveredPart extends Pick<Patch, 'isFromText'> {
  corners: Point[];
}

/** By the key of the drawing, then by what tells them apart: a sign of a map may be drawn, and covered, a thousand times. */
type CoveredParts = Map<string, Map<string, CoveredPart>>;

function partsUnderMarks(drawn: Map<number, Drawn[]>, marks: MarkedPages, takesWholePictures: boolean): CoveredParts {
  const parts: CoveredParts = new Map();
  for (const [index, areas] of marks) {
    const patches = patchesOf(areas);
    for (const { key, isPicture, toPage, outline } of drawn.get(index) ?? []) {
      const fromPage = attempt(() => invert(toPage));
      for (const patch of fromPage ? patches.filter(near => touches(near, outline)) : []) {
        const covered = isPicture && takesWholePictures ? outline : within(patch, outline);
        const corners = covered.map(corner => point(corner, fromPage!));
        const ofDrawing = parts.get(key) ?? new Map<string, CoveredPart>();
        parts.set(key, ofDrawing.set(String(corners.flat().map(value => value.toPrecision(4))), { ...patch, corners }));
      }
    }
  }
  return parts;
}

/** What a patch covers of a drawing, and nothing beside it. */
function within(patch: Patch, outline: Point[]): Point[] {
  const [box, drawing] = [patch.box, bounds(outline)];
  return contains(drawing, box) ? patch.corners : mappedCorners(intersect(box, drawing), IDENTITY);
}

/** Where a page draws these parts and doesn't show them whole. Nothing for a page that may, and can't be read. */
function unseenParts(
  pdf: PDFDocument,
  index: number,
  parts: CoveredParts,
  marks: RedactionArea[],
  drawn?: Drawn[],
): RedactionArea[] | undefined {
  if (!parts.has(contentKey(pdf, index)) && !drawsObjectOf(pdf, index, parts)) return [];
  const marked = patchesOf(marks);
  return (drawn ?? drawnOn(pdf, index))?.flatMap(({ key, toPage, seen }) =>
    [...(parts.get(key)?.values() ?? [])].flatMap(({ isFromText, corners }) => {
      const here = corners.map(corner => point(corner, toPage)) as [Point, Point, Point, Point];
      const rect = bounds(here);
      if (contains(expand(seen, SLACK), rect) || marked.some(patch => covers(patch, here))) return [];
      const [first, second, third, fourth] = here;
      return { rect, quads: isFromText ? [[...first, ...second, ...fourth, ...third]] : [] };
    }),
  );
}

function drawsObjectOf(pdf: PDFDocument, index: number, parts: CoveredParts): boolean {
  if ([...parts.keys()].every(key => key.startsWith(CONTENT))) return false;
  return [...usageOf(pdf, index).objects].some(number => parts.has(String(number)));
}

function usageOf(pdf: PDFDocument, index: number): Usage {
  const usage = new Usage();
  usage.read(drawingOfPage(pdf.findPage(index)));
  return usage;
}

const placesOnly = (pdf: PDFDocument, index: number): PageModel => {
  const needsNone = { needsGlyphs: () => false, needsPath: () => false, withoutClips: true };
  return interpretPage(pdf, index, { fallback: false, entersMasks: true, ...needsNone });
};

/** Nothing for a page that can't be read. */
function drawnOn(pdf: PDFDocument, index: number, read = placesOnly): Drawn[] | undefined {
  const [page, userToPage] = destroyAfter(pdf.loadPage(index), loaded => [loaded.getBounds(), loaded.getTransform()]);
  const outline = mappedCorners(page, IDENTITY);
  const content = { key: contentKey(pdf, index), isPicture: false, toPage: userToPage, outline, seen: page };
  if (usageOf(pdf, index).drawings.every(([, used]) => !used.XObject.size)) return [content];
  const model = attempt(() => read(pdf, index));
  if (!model) return undefined;
  const others = [...getPageDetails(model).objects.values()].flatMap(({ object }) => {
    if (object.kind !== 'image' && object.kind !== 'form') return [];
    return {
      key: String(object.objNum),
      isPicture: object.kind === 'image',
      toPage: concat(object.ctm, userToPage),
      outline: mappedCorners(object.bbox, userToPage),
      seen: seenPart(object, userToPage, page),
    };
  });
  return [content, ...others];
}

const CONTENT = 'content';

/** Pages may name the same streams, each with another crop. */
function contentKey(pdf: PDFDocument, index: number): string {
  const streams = contentRefs(pdf.findPage(index)).map(stream => stream.asIndirect());
  return `${CONTENT} ${streams.join(' ')}`;
}

/** By the index of the page. */
type MarkedPages = Map<number, RedactionArea[]>;

interface Unseen {
  areas: MarkedPages;
  /** The pages that couldn't be looked at, or not whole. */
  unread: number[];
}

/**
 * `words` are those under the marks. `isBlocked` is asked for every page, and then `allLetters` for the others. `readMarked` reads a
 * page with marks, if more than the places of its drawings are of use.
 */
export function findOutOfSight(
  pdf: PDFDocument,
  marks: MarkedPages,
  words: string[],
  { images }: Pick<RedactionOptions, 'images'>,
  isBlocked: (index: number) => boolean,
  allLetters: (index: number) => AllLetters,
  readMarked = placesOnly,
): Unseen {
  const drawn = new Map([...marks.keys()].map(index => [index, drawnOn(pdf, index, readMarked) ?? []]));
  const parts = partsUnderMarks(drawn, marks, images === 'remove');
  const wordsOn = seekerOf(pdf, marks, words, allLetters);
  const unseen: Unseen = { areas: new Map(), unread: [] };
  for (let index = 0, count = pdf.countPages(); index < count; index++) {
    const found = isBlocked(index)
      ? undefined
      : attempt(() => unseenParts(pdf, index, parts, marks.get(index) ?? [], drawn.get(index)));
    const written = found && attempt(() => wordsOn(index));
    if (!written || written.breaksOff) unseen.unread.push(index);
    const areas = [...(found ?? []), ...(written?.areas ?? [])];
    if (areas.length) unseen.areas.set(index, areas);
  }
  return unseen;
}

/** Call it inside a change. Answers whether nothing of the words is left. */
export function clearOutOfSight(
  pdf: PDFDocument,
  index: number,
  areas: RedactionArea[],
  words: string[],
  { images, lineArt }: RedactionOptions,
  leftovers: Leftovers,
): boolean {
  const options: PageOptions = {
    blackBoxes: false,
    hidesAreas: true,
    images: images === 'none' ? 'none' : 'pixels',
    lineArt: lineArt === 'none' ? 'none' : 'covered',
    annotations: 'none',
    sparesShown: true,
  };
  const outcome = attempt(() => redactPage(pdf, index, areas, options, leftovers));
  return (
    outcome?.isPartlyUnread === false &&
    !destroyAfter(pdf.loadPage(index), page => unseenWords(page, sightOn(pdf, index), words, [])).length
  );
}
