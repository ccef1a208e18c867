// How large the text of a form's field is, on the page and while it is typed. Lengths are points.
import { DESCENT, largest, linesOf, wrapLine } from './boxText';
import type { FormWidget } from './operations/forms';

export interface FieldRoom {
  width: number;
  height: number;
  border: number;
  /** The border's width where it is drawn, else 0: there, letters may reach up to the field's edge. */
  edge: number;
}

type SizedField = Pick<FormWidget, 'fontSize' | 'multiline' | 'align' | 'comb' | 'maxLen' | 'password'>;
type WidthOf = (part: string, size: number) => number;

/** In font sizes. */
export const FIELD_ROW_HEIGHT = 1.15;
/** Where the field leaves the font size to the reader. */
export const LARGEST_FITTED = 12;
/** To which a low field may be filled up to its edge, and at which running text can still be read with ease. */
const SMALLEST_COMFORTABLE = 7;
const SMALLEST_FITTED = 4;
/** Longer ones, as the numbers of shipments, are known as one in several rows. */
const LONGEST_FIGURE = 20;

/**
 * 0 where the size is left to us. Some makers of forms do that by measuring it while the field is empty: its one row then fills the
 * whole of it, and an answer of three words is cut off. But a name that has room in that row, as on a certificate, is meant to be so
 * large.
 */
export function askedSize(text: string, { fontSize, multiline }: SizedField, width: number, height: number): number {
  const isMeasuredEmpty = multiline && fontSize > LARGEST_FITTED && !hasRoomForRows(height, fontSize);
  return isMeasuredEmpty && !fitsInRow(text.trimEnd(), fontSize, width) ? 0 : fontSize;
}

/** About: letters are half as wide as high, and a row that is a little too long is set smaller. */
function fitsInRow(text: string, fontSize: number, width: number): boolean {
  return !/[\r\n]/.test(text) && (text.length * fontSize) / 2 <= width;
}

/** For more than one. */
export function hasRoomForRows(height: number, fontSize: number): boolean {
  return height >= 1.5 * FIELD_ROW_HEIGHT * (fontSize || LARGEST_FITTED);
}

/** That of a row. */
export function roomIn({ width, border }: FieldRoom): number {
  return width - 4 * border;
}

/** `isWhole` is false where the text is too long for any size that can be read: its end stays out of sight. */
interface FittingSize {
  size: number;
  isWhole: boolean;
}

/** That which the field asks for while the text is seen whole: an amount whose last digits are out of sight is another one. */
export function fittingSize(text: string, field: SizedField, room: FieldRoom, widthOf: WidthOf): FittingSize {
  return field.multiline ? sizeOfRows(text, field.fontSize, room, widthOf) : sizeOfLine(widthOf(text, 1), field, room);
}

/** A size that the field asks for is only left for what can still be read with ease. */
function sizeOfRows(text: string, fontSize: number, room: FieldRoom, widthOf: WidthOf): FittingSize {
  const most = fontSize || LARGEST_FITTED;
  const least = fontSize ? Math.min(fontSize, SMALLEST_COMFORTABLE) : SMALLEST_FITTED;
  const height = room.height - 2 * room.border - (fontSize ? room.edge : room.border);
  function isSeen(rows: string, size: number): boolean {
    const count = countRows(rows, part => widthOf(part, size) <= roomIn(room));
    return (1 + (count - 1) * FIELD_ROW_HEIGHT + DESCENT) * size <= height;
  }
  const size = largestFitted(most, least, candidate => isSeen(text, candidate));
  return { size: size ?? least, isWhole: size !== undefined || isSeen(text.trimEnd(), least) };
}

/** `length` is that of the line in font sizes. */
function sizeOfLine(length: number, { fontSize, align, comb, maxLen, password }: SizedField, room: FieldRoom): FittingSize {
  const { width, height, border, edge } = room;
  if (!fontSize) {
    const widest = comb && maxLen ? width / maxLen : Math.abs(roomIn(room) / length);
    // A low field doesn't shrink its text further than it must.
    const highest = Math.max(height - 4 * border, Math.min(SMALLEST_COMFORTABLE, height - 4 * edge));
    return { size: Math.max(1, Math.min(LARGEST_FITTED, widest, highest)), isWhole: true };
  }
  const upToEdge = width - (align === 1 ? 2 * edge : 2 * border + edge);
  if (comb || password || fontSize * length <= upToEdge) return { size: fontSize, isWhole: true };
  const largestIn = (most: number) => largestFitted(fontSize, SMALLEST_FITTED, size => size * length <= most);
  const size = largestIn(roomIn(room)) ?? largestIn(upToEdge);
  return { size: size ?? fontSize, isWhole: size !== undefined };
}

/** Infinite where a figure would be cut in two: in a row of its own, its first part is another figure. */
export function countRows(text: string, fits: (part: string) => boolean): number {
  const figures = text.match(/\d+(?:[.,'’]\d+)*/g) ?? [];
  return figures.every(figure => figure.length > LONGEST_FIGURE || fits(figure))
    ? linesOf(text).flatMap(line => wrapLine(line, fits)).length
    : Infinity;
}

/** The largest size that fits: `most`, or one of the steps of half a point below. None where that couldn't be read. */
function largestFitted(most: number, least: number, fits: (size: number) => boolean): number | undefined {
  if (fits(most)) return most;
  const sizeAt = (step: number) => least + (step - 1) / 2;
  const step = largest(Math.floor(2 * (most - least)) + 1, candidate => fits(sizeAt(candidate)));
  return step > 0 ? sizeAt(step) : undefined;
}
