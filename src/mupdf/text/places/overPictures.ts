// Word prints some words as pictures, and states what they say. MuPDF sets such letters at a corner of the picture, without any
// width. They lie over it, as those of a recognised scan do: only the ink shows where each stands.
import type { TextChar, TextLine } from '../../../shared/operations/core';
import type { Point, Rect } from '../../../shared/pageSpaces';
import { destroyAfter } from '../../destroyAfter';
import { mupdf } from '../../library';
import { RIGHT_TO_LEFT, seenFromRight } from '../order/readFromSight';
import { extentOf } from './linePlaces';

/** In points. */
const SAME_PLACE = 0.1;
/** Shares of a picture's height: what lies below the baseline, and by how much that of the same line may differ. */
const [DESCENT, SAME_LINE] = [0.25, 0.3];
/** For letters of other scripts. */
const USUAL_EMS = 0.5;
const LETTER = /\p{L}/u;
/** A letter with its signs, or a lam with its alef. */
const GLYPH = /ل\p{M}*[اأإآ]\p{M}*|.\p{M}*/gsu;

/** `findPictures` is asked for pages that need it. */
export function withTextOverPictures(blocks: TextLine[][], findPictures: () => Rect<'shown'>[]): TextLine[][] {
  if (!blocks.flat().some(({ chars }) => chars.some((char, at) => beginsPicture(char, chars[at - 1])))) return blocks;
  const pictures = findPictures();
  const isRightToLeft = blocks.flat().some(({ text }) => RIGHT_TO_LEFT.test(text));
  return blocks.map(lines => lines.flatMap(line => spreadOver(line, pictures, isRightToLeft)));
}

/** Not so the further letters of a ligature, which have no width either. */
export function beginsPicture(char: TextChar, before?: TextChar): boolean {
  return char.c.trim() !== '' && mayBeginPicture(char, before);
}

function mayBeginPicture({ quad: [left, y0, right, y1], origin: [x, y] }: TextChar, before?: TextChar): boolean {
  if (!isSamePlace([left, y0], [right, y1])) return false;
  return !before || !(isSamePlace(before.origin, [x, y]) || isSamePlace([before.quad[6], before.quad[7]], [x, y]));
}

const isSamePlace = ([x, y]: Point<'shown'>, [otherX, otherY]: Point<'shown'>) => Math.hypot(otherX - x, otherY - y) < SAME_PLACE;

/** By the size that it takes them for, MuPDF may have joined several lines. `isRightToLeft` tells of the page. */
function spreadOver(line: TextLine, pictures: Rect<'shown'>[], isRightToLeft: boolean): TextLine[] {
  const groups = cutBefore(line.chars, (char, before) => !isSamePlace(char.origin, before.origin));
  const placed = groups.map((group, at) => {
    const [first] = group as [TextChar];
    const picture =
      mayBeginPicture(first, groups[at - 1]?.at(-1)) &&
      pictures.find(([left, , , foot]) => isSamePlace([left, foot], first.origin));
    return picture ? spreadAsPrinted(group, picture, isRightToLeft ? pictures : undefined) : group;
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

/** Each as wide as in a usual font. They come as they are read; `beside` are all pictures of a page that is read from the right. */
function spreadAsPrinted(chars: TextChar[], picture: Rect<'shown'>, beside?: Rect<'shown'>[]): TextChar[] {
  const texts = chars.map(({ c }) => c);
  const [left, top, right, foot] = beside ? withoutRoom(picture, texts.join(''), beside) : picture;
  const widths = destroyAfter(new mupdf.Font('Helvetica'), font =>
    texts.map(text => font.advanceGlyph(font.encodeCharacter(text)) || USUAL_EMS),
  );
  const height = foot - top;
  const factor = (right - left) / widths.reduce((sum, width) => sum + width, 0);
  const firstLetter = texts.find(text => LETTER.test(text));
  const turns = beside && (firstLetter === undefined || RIGHT_TO_LEFT.test(firstLetter));
  const edges: [from: number, to: number][] = [];
  let end = left;
  for (const at of turns ? seenFromRight(texts) : texts.keys()) edges[at] = [end, (end += factor * widths[at]!)];
  return chars.map((char, at) => {
    const [from, to] = edges[at]!;
    const quad: TextChar['quad'] = [from, top, to, top, from, foot, to, foot];
    return { ...char, origin: [from, foot - DESCENT * height], quad, size: height, isInvisible: true };
  });
}

/**
 * Word leaves room for one sign more at the right, where the word before may already stand. A font may draw the dots of a letter
 * as a sign of their own: then another picture begins where the letter ends.
 */
function withoutRoom([left, top, right, foot]: Rect<'shown'>, text: string, pictures: Rect<'shown'>[]): Rect<'shown'> {
  const count = text.match(GLYPH)!.length;
  const ends = [count, count + 1].map(signs => left + ((right - left) * signs) / (signs + 1));
  const isMet = (end: number) => pictures.some(other => isSamePlace([other[0], other[3]], [end, foot]));
  return [left, top, ends.find(isMet) ?? ends[0]!, foot];
}
