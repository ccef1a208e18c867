// Knows by what is drawn above and below it that something is a formula: the lines of fractions and roots, the limits of sums,
// wide hats and braces.
import type { Box } from '../../../shared/word/pageLayout';
import { boxAround, byLeft, height, middleX, middleY } from '../../base/boxes';
import { expand, union } from '../../base/geometry';
import { isNear, largest } from '../../base/numbers';
import type { Glyph, TextRun } from '../../content/model';
import type { Rule } from '../../drawn/drawing';
import { MARK_SIZE } from '../../paragraphs/rows';

/** A stretch of letters without a gap, and where it leaves ink. */
export interface Piece {
  run: TextRun;
  glyphs: Glyph[];
  text: string;
  bbox: Box;
  baseline: number;
  size: number;
}

export type PiecesIn = (box: Box) => Piece[];

export const OPERATOR = /[∑∏∐∫∮⋃⋂⨄⋀⋁⨀⨁⨂⨆]/;
/** Signs and names that have others above or below them, as dots have their count. */
const HOLDS_LIMITS = /^(lim|limsup|liminf|sup|inf|max|min|arg|det|gcd|Pr|[·⋯…]|[=−]*[=→←↔⇒⟶⟵])$/;

// In text sizes.
/** The free room at the sides of a letter: what is drawn to end with it, as the line of a root does, ends so close to its ink. */
export const TOUCHING = 0.2;
/** A small letter under the line of a fraction leaves half a text size free. */
const BESIDE_BAR = 0.6;
/** Between a sum and its limits is less room than between two lines of text. */
const CLOSE = 0.45;
/** By so much the line of a fraction may be longer than both its parts. */
const OVERHANG = 0.4;
/** The line over a mean stands closer to its letter than the underline of the line above. */
const OVER_LETTER = 0.25;
/** The line under a word stands no lower. */
const UNDERLINE = 0.35;
/** How high above the baseline TeX centres fractions and brackets, and how exactly. */
const [AXIS, ON_AXIS] = [0.25, 0.08];
/** What belongs to a formula, such as its "=", stands no further away. */
export const NEARBY = 4;

/** The line of a fraction is as long as the longer of its parts, and both stand in its middle. */
export function fractionAt(rule: Rule, piecesIn: PiecesIn, isMath: (piece: Piece) => boolean): Box | undefined {
  const { x0, x1, y0: y, vertical } = rule;
  if (vertical) return undefined;
  const sides = [-1, 1].map(side => {
    const reach: Box = side < 0 ? [x0, y - 12, x1, y] : [x0, y, x1, y + 12];
    return piecesIn(reach).filter(({ bbox, size }) => {
      const gap = side < 0 ? y - bbox[3] : bbox[1] - y;
      return gap > -TOUCHING * size && gap < BESIDE_BAR * size;
    });
  });
  if (sides.some(side => !side.length)) return undefined;
  const parts = sides.flat();
  const size = largest(parts.map(piece => piece.size));
  const [left, , right] = boxAround(parts);
  if (left < x0 - TOUCHING * size || right > x1 + TOUCHING * size || x1 - x0 > right - left + OVERHANG * size) return undefined;
  if (!sides.every(side => isNear(middleX(boxAround(side)), (x0 + x1) / 2, OVERHANG * size))) return undefined;
  if (sides.every(side => runsOnBeside(side, piecesIn))) return undefined;
  const near = piecesIn(expand([x0 - NEARBY * size, y, x1 + NEARBY * size, y], size));
  // Within a line of text, its parts are smaller than the letters beside it.
  const isInLine = near.some(piece => size <= MARK_SIZE * piece.size && isNear(axisOf(piece), y, ON_AXIS * piece.size));
  if (!isInLine && ![...parts, ...near].some(isMath)) return undefined;
  return union(boxAround(parts), [x0, y, x1, y]);
}

/** Words go on beside an underlined one, and beside what the next line has under it. */
function runsOnBeside(side: Piece[], piecesIn: PiecesIn): boolean {
  const { baseline, size } = side[0]!;
  const [left, , right] = boxAround(side);
  return piecesIn([left - size, baseline - 1, right + size, baseline]).some(
    piece => !side.includes(piece) && isNear(piece.baseline, baseline, 1) && /\p{L}{2}/u.test(piece.text),
  );
}

/** On which TeX centres fractions and brackets. */
export const axisOf = ({ baseline, size }: Piece) => baseline - AXIS * size;

/** The line over a letter of a formula, as for a mean. That under a word of the line above has a word over it. */
export function overlineAt(
  { x0, x1, y0: y, vertical }: Rule,
  piecesIn: PiecesIn,
  isMath: (piece: Piece) => boolean,
): Box | undefined {
  if (vertical) return undefined;
  const letters = piecesIn([x0, y, x1, y + 4]).filter(({ bbox, size }) => bbox[1] >= y && bbox[1] - y < OVER_LETTER * size);
  if (!letters.length || !letters.every(isMath)) return undefined;
  const [left, , right] = boxAround(letters);
  const { size } = letters[0]!;
  const isOver = isNear(left, x0, TOUCHING * size) && isNear(right, x1, TOUCHING * size);
  const isUnderline = piecesIn([x0, y - CLOSE * size, x1, y]).some(above => y - above.baseline < UNDERLINE * above.size);
  return isOver && !isUnderline ? union(boxAround(letters), [x0, y, x1, y]) : undefined;
}

/** A hat, a tilde or a brace over several letters, which no letter of a text has, and what is written at the brace. */
export function wideSignAt(
  { text, bbox, size, run }: Piece,
  piecesIn: PiecesIn,
  isLarge: (run: TextRun) => boolean,
): Box | undefined {
  if (!/^[ˆ˜⏞⏟]+$/.test(text) || !isLarge(run)) return undefined;
  const above = /[⏞⏟]/.test(text) ? BESIDE_BAR * size : 0;
  const beside = piecesIn([bbox[0], bbox[1] - above, bbox[2], bbox[3] + BESIDE_BAR * size]);
  return boxAround([{ bbox }, ...beside]);
}

/** Two small things one over the other behind a bracket, without a line between them. */
export function choiceAt({ text, bbox, size }: Piece, piecesIn: PiecesIn): Box | undefined {
  if (text !== '(') return undefined;
  const inside = piecesIn([bbox[2], bbox[1], bbox[2] + NEARBY * size, bbox[3]]).sort(byLeft);
  const end = inside.find(piece => piece.text.startsWith(')') && isNear(height(piece.bbox), height(bbox), TOUCHING * size));
  const parts = end ? inside.filter(piece => piece.bbox[2] <= end.bbox[0] + 0.5) : [];
  const middle = middleY(bbox);
  const isSplit = parts.every(
    part => part.size < MARK_SIZE * size && (part.bbox[3] <= middle + 0.5 || part.bbox[1] >= middle - 0.5),
  );
  const sides = [true, false].map(isAbove => parts.filter(part => middleY(part.bbox) < middle === isAbove));
  return end && isSplit && sides.every(side => side.length) ? union(bbox, end.bbox) : undefined;
}

export function rootAt({ x0, x1, y0: y, vertical }: Rule, piecesIn: PiecesIn): Box | undefined {
  if (vertical) return undefined;
  const sign = piecesIn([x0 - 2, y - 2, x0 + 2, y + 2]).find(
    ({ text, bbox, size }) => text.endsWith('√') && isNear(bbox[2], x0, TOUCHING * size) && isNear(bbox[1], y, TOUCHING * size),
  );
  return sign && union(sign.bbox, [x0, y, x1, y]);
}

export function limitsAt({ text, bbox, size, baseline }: Piece, piecesIn: PiecesIn): Box | undefined {
  if (!HOLDS_LIMITS.test(text) && !OPERATOR.test(text)) return undefined;
  // Such as the "arg" of "arguments", which may be drawn in two runs.
  const isPartOfWord = piecesIn(expand(bbox, TOUCHING * size)).some(
    piece => piece.text !== text && /^\p{L}+$/u.test(text + piece.text) && isNear(piece.baseline, baseline, 0.5),
  );
  const beside: Box = [bbox[0] - NEARBY * size, bbox[1], bbox[2] + NEARBY * size, bbox[3]];
  const isLineToSignOn = text === '…' && piecesIn(beside).filter(piece => piece.text === text).length > 2;
  if (isPartOfWord || isLineToSignOn) return undefined;
  const reach = CLOSE * size;
  const limits = piecesIn([bbox[0], bbox[1] - reach, bbox[2], bbox[3] + reach]).filter(
    other =>
      other.size < MARK_SIZE * size && (other.bbox[3] < bbox[1] + TOUCHING * size || other.bbox[1] > bbox[3] - TOUCHING * size),
  );
  return limits.length ? boxAround([{ bbox }, ...limits]) : undefined;
}
