// Takes out of a page model the letters that nobody sees, whatever hides them: a pen's stroke, or a ground of their own colour. In
// Word they could be read.
import { colourGap } from '../../base/colours';
import type { DisplayList, PDFPage } from 'mupdf';
import { drawInk, type InkPicture } from '../../../mupdf/drawing/drawnInk';
import type { Rect as PageRect } from '../../../shared/pageSpaces';
import { area, bounds, intersect, invert, transformRect, type Point, type Rect } from '../../base/geometry';
import { Grid } from '../../base/Grid';
import type { ContentObject, Glyph, PageModel, RGB, TextRun } from '../../content/model';
import { drawnMatrix, INVISIBLE_MODE } from '../../paragraphs/runs';
import { holdsCentre } from '../../base/boxes';
import { LETTER_OR_DIGIT } from '../measures/texts';
import { commentBoxes, shownDrawings } from './drawnComments';
import { partsOf } from './drawnLetters';

/** In text sizes, above the baseline: each letter and digit has ink there. */
const BODY = [0.05, 0.45] as const;
/** In text sizes. A font may not tell how wide its letters are: then they stand beside the places that it gives them. */
const BESIDE = 0.2;
/** Pixels for each point; and the smallest text that can be judged, in pixels. */
const [SCALE, SMALLEST] = [2, 4];
const MOST_PIXELS = 8e6;
// Of 255.
const [SAME, EVEN, WHITE, DARK] = [4, 24, 245, 80];
/** Of a letter's place: no letter fills so much of it, nor leaves so much free. */
const MOST = 0.8;
/** Of 1: text of nearly the colour of its ground. */
const ALIKE = 0.2;

/** Changes the model, whose forms must be dissolved. Answers where words were blacked out, in user space. */
export function takeUnseenLetters(model: PageModel, page: PDFPage, recorded: () => DisplayList): Rect[] {
  const paintOver = paintsOf(model.objects, commentBoxes(shownDrawings(page), invert(model.userToPage)));
  const blackedOut: Rect[] = [];
  let coverOf: ReturnType<typeof coverTest> | undefined;
  /** Some programs draw the signs between words by themselves. */
  let followsHidden = false;

  model.objects = model.objects.flatMap<ContentObject>(object => {
    // The letters of a Type 3 font may be drawings, which are there without text too.
    if (object.kind !== 'text' || object.renderMode >= INVISIBLE_MODE) return object;
    const hasWords = LETTER_OR_DIGIT.test(object.text);
    if (!hasWords && followsHidden && object.glyphs.every(glyph => paintOver.liesOn(object, glyph))) return [];
    if (hasWords) followsHidden = false;
    if (model.fonts.get(object.fontKey)?.subtype === 'Type3' || !paintOver.mayHide(object)) return object;
    coverOf ??= coverTest(model, recorded(), paintOver.liesOn);
    const covers = new Map(
      object.glyphs.flatMap(glyph => {
        const cover = LETTER_OR_DIGIT.test(glyph.unicode) && coverOf!(object, glyph);
        return cover ? [[glyph, cover] as const] : [];
      }),
    );
    if (!covers.size) return object;
    for (const sign of signsBetween(object.glyphs, covers)) covers.set(sign, covers.values().next().value!);
    followsHidden = covers.has(object.glyphs.findLast(({ unicode }) => LETTER_OR_DIGIT.test(unicode))!);
    const parts = partsOf(object, glyph => covers.get(glyph));
    const coveredBy = ({ glyphs }: TextRun) => covers.get(glyphs[0]!);
    blackedOut.push(...parts.filter(part => coveredBy(part) === 'dark').map(({ bbox }) => bbox));
    return parts.filter(part => !coveredBy(part));
  });
  return blackedOut;
}

/** The signs and blanks among them, as in an address. */
function signsBetween(glyphs: Glyph[], hidden: ReadonlyMap<Glyph, unknown>): Glyph[] {
  const isWord = ({ unicode }: Glyph) => LETTER_OR_DIGIT.test(unicode);
  return glyphs.filter((glyph, index) => {
    const [before, behind] = [glyphs.slice(0, index).findLast(isWord), glyphs.slice(index).find(isWord)];
    return !isWord(glyph) && [before, behind].every(word => !word || hidden.has(word));
  });
}

interface Painted {
  box: Rect;
  z: number;
  /** That of an image may be any. */
  colour?: RGB;
}

/** Most text stands on plain paper, or in another colour on its ground, and needs no closer look. */
function paintsOf(objects: ContentObject[], comments: Rect[]) {
  const paints = new Grid<Painted>(64);
  const add = (painted: Painted) => paints.add(painted.box, painted);
  for (const object of objects) {
    if (object.kind === 'text' || object.kind === 'form') continue;
    const colour = object.kind === 'path' ? (object.paint.fill ? object.fill : object.stroke) : undefined;
    add({ box: object.clipBBox ?? object.bbox, z: object.z, colour });
  }
  for (const box of comments) add({ box, z: Infinity });
  return {
    mayHide: ({ bbox, z, fill }: TextRun) =>
      paints
        .near(bbox)
        .some(
          paint =>
            (paint.z > z || !paint.colour || colourGap(paint.colour, fill) < ALIKE) && area(intersect(paint.box, bbox)) > 0,
        ),
    liesOn: ({ z }: TextRun, { bbox }: Glyph) => paints.near(bbox).some(paint => paint.z > z && holdsCentre(paint.box, bbox)),
  };
}

/** Nothing for a letter that is seen: else its place looks alike with and without the text. On white paper, something must lie on it. */
function coverTest(model: PageModel, page: DisplayList, isCovered: (run: TextRun, glyph: Glyph) => boolean) {
  const options = { scale: SCALE, mostPixels: MOST_PIXELS, inColour: true };
  const bare = drawInk(page, options);
  const whole = drawInk(page, { ...options, withText: true });
  return (run: TextRun, glyph: Glyph): 'dark' | 'other' | undefined => {
    if (run.userSize * bare.scale < SMALLEST) return undefined;
    const isUnder = isCovered(run, glyph);
    const coloursWith = (reach: number) => coloursIn(transformRect(bodyOf(run, glyph, reach), model.userToPage), whole, bare);
    const colours = coloursWith(0);
    // Where there are two, the letter is drawn as a shape too, or a pattern shows through it.
    if (!colours || colours.share < MOST) return undefined;
    if (!isUnder && (Math.min(...colours.main) >= WHITE || !coloursWith(BESIDE * run.userSize))) return undefined;
    return isUnder && Math.max(...colours.main) < DARK ? 'dark' : 'other';
  };
}

/** Where a letter has ink for sure. */
export function bodyOf(run: TextRun, { origin, advance }: Glyph, reach: number): Rect {
  const [a, b, c, d] = drawnMatrix(run);
  const [along, up] = [Math.hypot(a, b), Math.hypot(c, d)];
  const end = Math.abs(advance) * run.userScale[0] + reach;
  const at = (x: number, y: number): Point => [
    origin[0] + (x * a) / along + (y * c) / up,
    origin[1] + (x * b) / along + (y * d) / up,
  ];
  return bounds([-reach, end].flatMap(x => BODY.map(y => at(x, y * run.userSize))));
}

/** The colour in the middle of a place, and how much of the place has it. Nothing where the pictures differ. */
function coloursIn(box: PageRect<'shown'>, whole: InkPicture, bare: InkPicture) {
  const { width, height, scale, origin } = bare;
  const [x0, y0, x1, y1] = box.map((edge, side) => Math.round(edge * scale) - origin[side % 2]!) as Rect;
  if (x0 < 0 || y0 < 0 || x1 > width || y1 > height || x1 <= x0 || y1 <= y0) return undefined;
  const middle = 3 * (((y0 + y1) >> 1) * width + ((x0 + x1) >> 1));
  const main = whole.pixels.subarray(middle, middle + 3);
  let alike = 0;
  for (let y = y0; y < y1; y++)
    for (let at = 3 * (y * width + x0); at < 3 * (y * width + x1); at++) {
      const value = whole.pixels[at]!;
      if (Math.abs(value - bare.pixels[at]!) > SAME) return undefined;
      if (Math.abs(value - main[at % 3]!) <= EVEN) alike++;
    }
  return { main, share: alike / (3 * (x1 - x0) * (y1 - y0)) };
}
