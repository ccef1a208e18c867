// Tells whether newly set text runs into something else on the page.
import { area, contains, expand, intersect, point, transformRect, type Matrix, type Rect } from '../../base/geometry';
import { flattenObjects, type PageModel, type TextRun } from '../../content/model';
import { seenBox } from '../../content/seenBox';
import { Grid } from '../../base/Grid';
import type { ParagraphLayout } from '../layout/layoutParagraph';
import type { TextEdit } from '../layout/textEdit';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { INVISIBLE_MODE, isLetter, paragraphRuns, textRuns, type PageParagraph } from '../../paragraphs/runs';
import { letterHeights } from '../shaping/fontTables';

const CLIP_ONLY_MODE = 7;
/** The share of a letter's box that another must cover for the two to collide. */
const COLLIDING = 0.35;
/** In points: by so much a letter's box may reach over the frame around it. */
const FRAME_TOLERANCE = 2;
/** In text sizes: how far a "d" reaches over the baseline, and a "p" below it. A font's box is higher. */
const HIGHEST_LETTER = 0.75;
const LOWEST_LETTER = 0.25;

export function overlapWarning(model: PageModel, edit: TextEdit, layout: ParagraphLayout): boolean {
  const { paragraph } = edit;
  if (layout.lines.some(line => line.overflows)) return true;
  if (paragraph && !paragraph.invisible && lettersOnText(model, paragraph, layout)) return true;
  return reachesWhatIsBelow(model, edit, layout);
}

/** From the leftmost start of a line to the rightmost end. */
export function inkOf({ lines }: ParagraphLayout): [left: number, right: number] {
  const drawn = lines.filter(line => line.runs.length > 0);
  return [Math.min(...drawn.map(line => line.left)), Math.max(...drawn.map(line => line.right))];
}

/** The box of each letter, in layout space. */
export function laidLetters({ lines }: ParagraphLayout): Rect[] {
  return lines.flatMap(line =>
    line.runs.flatMap(({ x: start, text, glyphs, style, font }) => {
      const { ascent, descent } = letterHeights(font.program);
      const baseline = line.baseline - (style.rise ?? 0);
      let x = start;
      return glyphs.flatMap(({ cluster, dx, advance }): Rect[] => {
        const left = x + dx;
        x += advance;
        return /\s/.test(text[cluster]!)
          ? []
          : [[left, baseline - ascent * style.size, left + advance, baseline + descent * style.size]];
      });
    }),
  );
}

function reachesWhatIsBelow(
  model: PageModel,
  { paragraph, frame, growth, baseStyle }: TextEdit,
  layout: ParagraphLayout,
): boolean {
  const lastBaseline = layout.lines.at(-1)?.baseline;
  if (lastBaseline === undefined || (paragraph && lastBaseline <= paragraph.lines.at(-1)!.layoutBaseline + 0.5)) return false;
  const sides: [number, number] = growth ? inkOf(layout) : [frame[0], frame[0] + layout.width];
  return standsBelow(model, paragraph, { from: frame[3], sides, lastBaseline, size: baseStyle.size });
}

/** Where text ended, and where it ends now. */
interface GrownText {
  from: number;
  sides: [left: number, right: number];
  lastBaseline: number;
  size: number;
}

/**
 * Whether text that has grown meets anything but the paragraph's own letters, or leaves the frame or the coloured ground that it
 * stood on.
 */
export function standsBelow(
  model: PageModel,
  paragraph: PageParagraph | undefined,
  { from, sides: [left, right], lastBaseline, size }: GrownText,
): boolean {
  const bottom = lastBaseline + LOWEST_LETTER * size;
  const own = new Set<unknown>(paragraph && paragraphRuns(paragraph));
  const { userToLayout, height } = layoutBasis(model);
  // What runs off the page is lost from sight.
  if (lastBaseline > height) return true;
  const isFrameAround = (box: Rect) => paragraph && contains(expand(box, FRAME_TOLERANCE), paragraph.layoutBBox);
  return flattenObjects(model.objects)
    .filter(object => object.kind !== 'form' && !own.has(object) && (object.kind !== 'text' || object.glyphs.some(isLetter)))
    .map(object => {
      const box = transformRect(seenBox(model, object), userToLayout);
      return object.kind === 'text' ? withLettersOnly(box, object, userToLayout) : box;
    })
    .some(box => {
      const isBelow = box[1] >= from - 0.1 && box[1] < bottom && box[0] < right && box[2] > left;
      return isBelow || (box[3] < bottom && isFrameAround(box));
    });
}

/** A font's box reaches over its letters, into the line above. */
function withLettersOnly([left, top, right, bottom]: Rect, run: TextRun, userToLayout: Matrix): Rect {
  const baseline = point(run.glyphs[0]!.origin, userToLayout)[1];
  return [left, Math.min(bottom, Math.max(top, baseline - HIGHEST_LETTER * run.userSize)), right, bottom];
}

/** Whether more letters lie on other text than did before. */
function lettersOnText(model: PageModel, paragraph: PageParagraph, layout: ParagraphLayout): boolean {
  const { userToLayout } = layoutBasis(model);
  const lettersOf = ({ glyphs, renderMode }: TextRun) =>
    renderMode === INVISIBLE_MODE || renderMode === CLIP_ONLY_MODE
      ? []
      : glyphs.filter(isLetter).map(glyph => transformRect(glyph.bbox, userToLayout));
  const own = new Set(paragraphRuns(paragraph));
  const others = new Grid<Rect>(24);
  for (const run of textRuns(model)) if (!own.has(run)) for (const box of lettersOf(run)) others.add(box, box);
  const countOnText = (letters: Rect[]) =>
    letters.filter(letter => others.near(letter).some(other => sharedPart(letter, other) >= COLLIDING)).length;
  return countOnText(laidLetters(layout)) > countOnText([...own].flatMap(lettersOf));
}

function sharedPart(letter: Rect, other: Rect): number {
  return area(letter) > 0 ? area(intersect(letter, other)) / area(letter) : 0;
}
