// Word prints some words as pictures, and states what they say. MuPDF sets such letters at a corner of the picture, without any
// width. They lie over it, as those of a recognised scan do: only the ink shows where each stands.
import type { TextChar, TextLine } from '../../../shared/operations/core';
import type { Point, Rect } from '../../../shared/pageSpaces';
import { destroyAfter } from '../../destroyAfter';
import { mupdf } from '../../library';
import { extentOf } from './linePlaces';

/** In points. */
const SAME_PLACE = 0.1;
/** Shares of a picture's height: what lies below the baseline, and by how much that of the same line may differ. */
const [DESCENT, SAME_LINE] = [0.25, 0.3];
/** For letters of other scripts. */
const USUAL_EMS = 0.5;

/** `findPictures` is asked for pages that need it. */
export function withTextOverPictures(blocks: TextLine[][], findPictures: () => Rect<'shown'>[]): TextLine[][] {
  if (!blocks.flat().some(({ chars }) => chars.some((char, at) => beginsPicture(char, chars[at - 1])))) return blocks;
  const pictures = findPictures();
  return blocks.map(lines => lines.flatMap(line => spreadOver(line, pictures)));
}

/** Not so the further letters of a ligature, which have no width either. */
export function beginsPicture({ c, quad: [left, y0, right, y1], origin: [x, y] }: TextChar, before?: TextChar): boolean {
  if (!c.trim() || !isSamePlace([left, y0], [right, y1])) return false;
  return !before || !(isSamePlace(before.origin, [x, y]) || isSamePlace([before.quad[6], before.quad[7]], [x, y]));
}

const isSamePlace = ([x, y]: Point<'shown'>, [otherX, otherY]: Point<'shown'>) => Math.hypot(otherX - x, otherY - y) < SAME_PLACE;

/** By the size that it takes them for, MuPDF may have joined several lines. */
function spreadOver(line: TextLine, pictures: Rect<'shown'>[]): TextLine[] {
  const groups = cutBefore(line.chars, (char, before) => !isSamePlace(char.origin, before.origin));
  const placed = groups.map((group, at) => {
    const [first] = group as [TextChar];
    const picture =
      beginsPicture(first, groups[at - 1]?.at(-1)) &&
      pictures.find(([left, , , foot]) => isSamePlace([left, foot], first.origin));
    return picture ? spreadAsPrinted(group, picture) : group;
  });
  if (placed.every((group, at) => group === groups[at])) return [line];
  const isOfOther = (char: TextChar, before: TextChar) => Math.abs(char.origin[1] - before.origin[1]) > SAME_LINE * char.size;
  return cutBefore(placed.flat(), isOfOther).map(chars => ({
    ...line,
    text: chars.map(({ c }) => c).join(''),
    bbox: extentOf(chars),
    chars,
  }));
}

function cutBefore(chars: TextChar[], isCut: (char: TextChar, before: TextChar) => boolean): TextChar[][] {
  const starts = chars.flatMap((char, at) => (at === 0 || isCut(char, chars[at - 1]!) ? at : []));
  return starts.map((start, at) => chars.slice(start, starts[at + 1]));
}

/** Each as wide as in a usual font. */
function spreadAsPrinted(chars: TextChar[], [left, top, right, foot]: Rect<'shown'>): TextChar[] {
  const widths = destroyAfter(new mupdf.Font('Helvetica'), font =>
    chars.map(({ c }) => font.advanceGlyph(font.encodeCharacter(c)) || USUAL_EMS),
  );
  const height = foot - top;
  const factor = (right - left) / widths.reduce((sum, width) => sum + width, 0);
  let to = left;
  return chars.map((char, at) => {
    const from = to;
    to += factor * widths[at]!;
    const quad: TextChar['quad'] = [from, top, to, top, from, foot, to, foot];
    return { ...char, origin: [from, foot - DESCENT * height], quad, size: height, isInvisible: true };
  });
}
