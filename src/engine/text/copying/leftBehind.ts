// Tells whether a correction parts words from a sign that stays where it is, such as a formula's that its font doesn't name.
import { transformRect, type Rect } from '../../base/geometry';
import { flattenObjects, type PageModel } from '../../content/model';
import { seenBox } from '../../content/seenBox';
import { INVISIBLE_MODE, isLetter, paragraphRuns, type PageParagraph } from '../../paragraphs/runs';
import type { Flow } from './flowLines';
import type { OldLetter, OldLine } from './oldLetters';
import type { ReadingSpace } from './readingSpace';

// All in text sizes.
/** How far from the baseline a sign's middle lies at most, and how large it is. */
const [ABOVE, BELOW] = [1, 0.4];
const [WIDEST, HIGHEST] = [8, 4];
/** Text that stands closer behind a line's end than another column would. */
const BESIDE = 0.5;
/** By so much a letter may move, or reach over the sign, without a person seeing it. */
const UNSEEN = 0.15;

export function leavesSignBehind(
  model: PageModel,
  { fromUser }: ReadingSpace,
  paragraph: PageParagraph,
  lines: readonly OldLine[],
  { lines: flown }: Flow,
  goesAlong: (id: string) => boolean,
): boolean {
  const { size } = paragraph.dominantStyle;
  const places = new Map<OldLetter, { x: number; baseline: number }>();
  for (const { letters, baseline } of flown)
    for (const { letter, x } of letters) if (letter.old && x !== undefined) places.set(letter.old, { x, baseline });
  const isNear = (a: number, b: number) => Math.abs(a - b) <= UNSEEN * size;
  const stands = (letter: OldLetter | undefined, { baseline }: OldLine) => {
    const place = letter && places.get(letter);
    return place !== undefined && isNear(place.x, letter!.x) && isNear(place.baseline, baseline);
  };
  const isCovered = ([left, , right]: Rect, line: OldLine) =>
    flown.some(
      ({ letters, baseline, stretch }) =>
        isNear(baseline, line.baseline) &&
        letters.some(
          ({ letter, x = Infinity }) => Math.min(right, x + letter.width * stretch) - Math.max(left, x) > UNSEEN * size,
        ),
    );

  const isParted = (box: Rect, isText: boolean) => {
    const [left, top, right, bottom] = box;
    const middle = (top + bottom) / 2;
    if (right - left > WIDEST * size || bottom - top > HIGHEST * size) return false;
    const line = lines
      .filter(({ baseline }) => middle >= baseline - ABOVE * size && middle <= baseline + BELOW * size)
      .sort((a, b) => distance(a, middle, size) - distance(b, middle, size))[0];
    // What lies at letters is no sign of its own, but their ground or an underline.
    if (!line || line.letters.some(({ x, width }) => x + width / 2 > left && x + width / 2 < right)) return false;
    const before = line.letters.filter(({ x }) => x < left).reduce<OldLetter | undefined>(further, undefined);
    const after = line.letters.filter(({ x }) => x > left).reduce<OldLetter | undefined>(nearer, undefined);
    const isInLine = before && (after || (isText && left - before.x - before.width <= BESIDE * size));
    return Boolean(isInLine) && (isCovered(box, line) || !(stands(before, line) || stands(after, line)));
  };

  const own = new Set<unknown>(paragraphRuns(paragraph));
  return flattenObjects(model.objects).some(object => {
    if (object.kind === 'form' || own.has(object)) return false;
    const isText = object.kind === 'text';
    const isSeen =
      !isText || (object.renderMode !== INVISIBLE_MODE && object.glyphs.some(glyph => glyph.unicode === '' || isLetter(glyph)));
    return isSeen && isParted(transformRect(seenBox(model, object), fromUser), isText) && !goesAlong(object.id);
  });
}

/** From the middle of a line's small letters. */
const distance = ({ baseline }: OldLine, middle: number, size: number) => Math.abs(baseline - 0.25 * size - middle);
const further = (a: OldLetter | undefined, b: OldLetter) => (a && a.x >= b.x ? a : b);
const nearer = (a: OldLetter | undefined, b: OldLetter) => (a && a.x <= b.x ? a : b);
