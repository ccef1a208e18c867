// Takes out of a page model the text that nobody sees: what is clipped away, what lies in a hidden layer, and what is painted
// over.
import type { PDFDocument, PDFPage } from 'mupdf';
import { Grid } from '../../base/Grid';
import { isEmpty } from '../../base/boxes';
import { sameColour } from '../../base/colours';
import { area, bounds, distance, expand, intersect, invert, type Rect } from '../../base/geometry';
import { catalogOf } from '../../base/pdfObjects';
import { type ContentObject, type Glyph, type PageModel, type TextRun } from '../../content/model';
import { INVISIBLE_MODE, isLetter } from '../../paragraphs/runs';
import { LETTER_OR_DIGIT } from '../measures/texts';
import { commentBoxes, shownCovers } from './drawnComments';
import { partsOf } from './drawnLetters';
import { letterPlaces, type LetterPlace } from '../../drawn/letterPlaces';
import { flattenSeeThrough } from './seeThroughText';
import { bodyOf } from './unseenLetters';

const SAME_PLACE = 0.75;
const UNKNOWN = 0xfffd;
/** Of a text's box: what is left of it when no more than the tips of its letters are. */
const TIPS = 0.25;
/** Ways to draw letters without filling them. */
export const OUTLINE_MODES = [1, 5];

const placeOf = ({ text, bbox }: TextRun) => `${text} ${bbox.map(Math.round).join()}`;

const startOf = ({ text, glyphs }: TextRun) => `${text} ${glyphs[0]?.origin.map(Math.round).join()}`;
const isFilled = (object: ContentObject): object is TextRun =>
  object.kind === 'text' && object.text.trim() !== '' && object.renderMode === 0 && object.opacity.fill === 1;

/** Changes the model, whose forms are dissolved into what they hold. */
export function keepShownText(pdf: PDFDocument, page: PDFPage, model: PageModel): void {
  const hasLayers = catalogOf(pdf).get('OCProperties').isDictionary();
  const objects = flattenSeeThrough(model.objects);
  const pageToUser = invert(model.userToPage);
  const mayBeCovered = coverTest(objects, commentBoxes(shownCovers(page), pageToUser));
  let places: Grid<LetterPlace> | undefined;
  const placesOf = (glyph: Glyph) => {
    places ??= letterPlaces(page, pageToUser, model.cropBox, shownCovers(page));
    return places
      .near(expand(bounds([glyph.origin]), SAME_PLACE))
      .filter(({ origin, unicode }) => distance(origin, glyph.origin) <= SAME_PLACE && mayReadAs(unicode, glyph.unicode));
  };

  function isShown(run: TextRun): boolean {
    if (run.clipBBox && isClippedAway(run, run.clipBBox)) return false;
    const mayLieInLayer = hasLayers && (run.markedContent.includes('OC') || run.formPath.length > 0);
    if (!mayLieInLayer) return true;
    // The letters count as well as their places, since the layers of two languages lie on each other.
    const letters = run.glyphs.some(isLetter) ? run.glyphs.filter(isLetter) : run.glyphs;
    return letters.filter(glyph => placesOf(glyph).length).length * 2 >= letters.length;
  }

  function coverOf(glyph: Glyph): LetterPlace['cover'] {
    const [first, ...others] = placesOf(glyph).map(({ cover }) => cover);
    return others.includes(undefined) ? undefined : first;
  }

  /** What lies under a picture, or a ground as large as the page, may be the text of a scan, and counts as hidden. */
  function uncovered(run: TextRun): TextRun[] {
    if (!mayBeCovered(run) || !run.glyphs.some(glyph => isLetter(glyph) && coverOf(glyph))) return [run];
    return partsOf(run, coverOf).flatMap(part => {
      const cover = coverOf(part.glyphs[0]!);
      return cover === 'box' ? [] : { ...part, renderMode: cover ? INVISIBLE_MODE : run.renderMode };
    });
  }

  const filled = new Set(
    objects.flatMap(object => (object.kind === 'text' && !OUTLINE_MODES.includes(object.renderMode) ? placeOf(object) : [])),
  );
  const last = new Map(objects.flatMap(object => (isFilled(object) ? [[startOf(object), object] as const] : [])));
  /** Some programs write a light outline around letters as letters of a font of its own. */
  const isOutline = (run: TextRun) => isFilled(run) && !sameColour(last.get(startOf(run))!.fill, run.fill);
  model.objects = objects.flatMap<ContentObject>((object, index) => {
    if (object.kind !== 'text') return object.kind === 'form' ? [] : object;
    if (isOutline(object)) return [];
    if (liesOnWords(object, objects[index - 1])) return [];
    // An outline only sets the letters off that are painted over it.
    if (!isShown(object) || (OUTLINE_MODES.includes(object.renderMode) && filled.has(placeOf(object)))) return [];
    const parts = withinClip(object);
    return object.opacity.fill || object.renderMode
      ? parts.flatMap(uncovered)
      : parts.map(part => ({ ...part, renderMode: INVISIBLE_MODE }));
  });
}

/** Of a line that is cut off at the edge of its box, the tips of some letters may be left. */
function isClippedAway(run: TextRun, clip: Rect): boolean {
  if (isEmpty(run.bbox)) return false;
  if (isEmpty(clip)) return true;
  const letters = run.glyphs.filter(({ unicode }) => LETTER_OR_DIGIT.test(unicode));
  const isSeen = (letter: Glyph) => area(intersect(bodyOf(run, letter, 0), clip)) > 0;
  return letters.length > 0 && area(clip) < TIPS * area(run.bbox) && !letters.some(isSeen);
}

/** Spreadsheets cut an entry off where the next cell begins, whose figure would be read as its end. */
function withinClip(run: TextRun): TextRun[] {
  const { clipBBox } = run;
  if (!clipBBox || area(intersect(run.bbox, clipBBox)) === area(run.bbox)) return [run];
  const isSeen = (glyph: Glyph) => area(intersect(bodyOf(run, glyph, SAME_PLACE), clipBBox)) > 0;
  const seen = run.glyphs.filter(isSeen);
  if (!seen.length || seen.length === run.glyphs.length) return [run];
  return partsOf(run, isSeen).filter(({ glyphs }) => isSeen(glyphs[0]!));
}

/** Office programs draw blanks along underlined words, from their first letter to their last. */
function liesOnWords({ text, bbox }: TextRun, before: ContentObject | undefined): boolean {
  return !text.trim() && before?.kind === 'text' && before.bbox.every((edge, side) => Math.abs(edge - bbox[side]!) < SAME_PLACE);
}

/** Whether anything solid is painted over some of a run: only then is it worth a closer look. Comments lie on top. */
function coverTest(objects: ContentObject[], comments: Rect[]): (run: TextRun) => boolean {
  const solid = new Grid<{ box: Rect; z: number }>(64);
  const add = (box: Rect, z: number) => solid.add(box, { box, z });
  const mayCover = (object: ContentObject) =>
    object.kind === 'path' ? object.paint.fill : object.kind === 'image' && !object.hasSMask && !object.isMask;
  for (const object of objects) if (mayCover(object) && object.opacity.fill > 0.9) add(object.clipBBox ?? object.bbox, object.z);
  for (const comment of comments) add(comment, Infinity);
  return ({ bbox, z }) => solid.near(bbox).some(over => over.z > z && area(intersect(over.box, bbox)) > 0);
}

function mayReadAs(unicode: number, text: string): boolean {
  if (!text.trim() || unicode < 32 || unicode === UNKNOWN || unicode > 0x10ffff) return true;
  return text.normalize('NFKD').includes(String.fromCodePoint(unicode).normalize('NFKD')[0]!);
}
