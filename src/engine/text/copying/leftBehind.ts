// Tells whether a correction parts words from a sign that stays where it is, such as a formula's that its font doesn't name.
import { intersect, transformRect, type Matrix, type Rect } from '../../base/geometry';
import { flattenObjects } from '../../content/model';
import { seenBox } from '../../content/seenBox';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { INVISIBLE_MODE, isLetter, paragraphRuns, type PageParagraph } from '../../paragraphs/runs';
import { isRunningText } from '../../paragraphs/sentences';
import { overwrittenText } from '../overwrittenText';
import type { PageState } from '../pageState';
import type { FlownParagraph } from './drawnRuns';
import type { OldLetter } from './oldLetters';

// All in text sizes.
/** How far from the baseline a sign's middle lies at most: an exponent's above it, an index's below. */
const [ABOVE, BELOW] = [1, 0.4];
/** A larger one is a picture or a formula of its own, around which the words stand. */
const [WIDEST, HIGHEST] = [8, 4];
/** Text that stands closer behind a line's end belongs to the line. Another column keeps further away. */
const BESIDE = 0.5;
/** By so much a letter may move, or reach over the sign, without a person seeing it. */
const UNSEEN = 0.15;

type ReadPage = Pick<PageState, 'pdf' | 'model' | 'paragraphs'>;

/** A letter in its line, before the correction. */
interface PlacedLetter {
  x: number;
  width: number;
}

interface Sign<Letter> {
  id: string;
  box: Rect;
  line: { baseline: number };
  /** Those of a sign in two parts, such as the bow of "less or about", which TeX draws below its other half. */
  at: readonly Letter[];
  /** The letters that it stands between. */
  before: Letter;
  after?: Letter;
}

/** What stands among a paragraph's words without being one of their letters. `lines` are in the space to which `fromUser` leads. */
function signsAmong<Letter extends PlacedLetter>(
  { pdf, model, paragraphs }: ReadPage,
  fromUser: Matrix,
  paragraph: PageParagraph,
  lines: readonly { baseline: number; letters: readonly Letter[] }[],
): Sign<Letter>[] {
  const { size } = paragraph.dominantStyle;
  // An earlier correction may have run into the text below, which is still to be moved away.
  const onText = paragraph.boxTag ? paragraphs.filter(isRunningText) : [];
  const passedOver = new Set<unknown>([...[paragraph, ...onText].flatMap(paragraphRuns), ...overwrittenText(pdf, model)]);
  return flattenObjects(model.objects).flatMap(object => {
    if (object.kind === 'form' || passedOver.has(object)) return [];
    const isText = object.kind === 'text';
    if (isText && (object.renderMode === INVISIBLE_MODE || !object.glyphs.some(glyph => glyph.unicode === '' || isLetter(glyph))))
      return [];
    const box = transformRect(seenBox(model, object), fromUser);
    const [left, top, right, bottom] = box;
    const middle = (top + bottom) / 2;
    if (right - left > WIDEST * size || bottom - top > HIGHEST * size) return [];
    const line = lines
      .filter(({ baseline }) => middle >= baseline - ABOVE * size && middle <= baseline + BELOW * size)
      .sort((a, b) => distance(a, middle, size) - distance(b, middle, size))[0];
    const at = line?.letters.filter(({ x, width }) => x + width / 2 > left && x + width / 2 < right) ?? [];
    // What is drawn at letters is no sign of its own, but their ground or an underline.
    if (!line || (at.length > 0 && !isText)) return [];
    const before = line.letters.filter(({ x }) => x < left).reduce<Letter | undefined>(further, undefined);
    const after = line.letters.filter(({ x }) => x > left).reduce<Letter | undefined>(nearer, undefined);
    const isInLine = before && (after || (isText && left - before.x - before.width <= BESIDE * size));
    return isInLine ? [{ id: object.id, box, line, at, before, after }] : [];
  });
}

export function leavesSignBehind(
  page: ReadPage,
  {
    space: { fromUser },
    paragraph,
    lines,
    flow: { lines: flown },
  }: Pick<FlownParagraph, 'space' | 'paragraph' | 'lines' | 'flow'>,
  goesAlong: (id: string) => boolean,
): boolean {
  const { size } = paragraph.dominantStyle;
  const places = new Map<OldLetter, { x: number; baseline: number }>();
  for (const { letters, baseline } of flown)
    for (const { letter, x } of letters) if (letter.old && x !== undefined) places.set(letter.old, { x, baseline });
  const isNear = (a: number, b: number) => Math.abs(a - b) <= UNSEEN * size;
  const stands = (letter: OldLetter | undefined, baseline: number) => {
    const place = letter && places.get(letter);
    return place !== undefined && isNear(place.x, letter!.x) && isNear(place.baseline, baseline);
  };
  const isCovered = ([left, , right]: Rect, oldBaseline: number) =>
    flown.some(
      ({ letters, baseline, stretch }) =>
        isNear(baseline, oldBaseline) &&
        letters.some(
          ({ letter, x = Infinity }) => Math.min(right, x + letter.width * stretch) - Math.max(left, x) > UNSEEN * size,
        ),
    );
  return signsAmong(page, fromUser, paragraph, lines).some(({ id, box, line: { baseline }, at, before, after }) => {
    const isParted = at.length
      ? !at.every(letter => stands(letter, baseline))
      : isCovered(box, baseline) || !(stands(before, baseline) || stands(after, baseline));
    return isParted && !goesAlong(id);
  });
}

/** The same of a paragraph that is set anew, whose letters all find new places: whether one now lies on a sign. */
export function coversSign(page: ReadPage, paragraph: PageParagraph, letters: readonly Rect[]): boolean {
  const { userToLayout } = layoutBasis(page.model);
  const lines = paragraph.lines.map(({ layoutBaseline, runs }) => ({
    baseline: layoutBaseline,
    letters: runs
      .flatMap(run => run.glyphs.filter(isLetter))
      .map(glyph => transformRect(glyph.bbox, userToLayout))
      .map(([left, , right]) => ({ x: left, width: right - left })),
  }));
  const least = UNSEEN * paragraph.dominantStyle.size;
  return signsAmong(page, userToLayout, paragraph, lines).some(
    ({ box, at }) =>
      !at.length &&
      letters.some(letter => {
        const [left, top, right, bottom] = intersect(box, letter);
        return right - left > least && bottom > top;
      }),
  );
}

/** From the middle of a line's small letters. */
const distance = ({ baseline }: { baseline: number }, middle: number, size: number) => Math.abs(baseline - 0.25 * size - middle);
const further = <Letter extends PlacedLetter>(a: Letter | undefined, b: Letter) => (a && a.x >= b.x ? a : b);
const nearer = <Letter extends PlacedLetter>(a: Letter | undefined, b: Letter) => (a && a.x <= b.x ? a : b);
