// The text of a one-line field and the rows of a list box as content, placed where MuPDF puts Latin text.
import type { Font } from 'mupdf';
import { nums } from '../edit/contentText';
import type { WidgetFacts } from './describeWidget';

/** The resource name of the font, whose codes are its glyph ids. */
export const FIELD_FONT = 'PellixHelv';

export interface FieldFrame {
  width: number;
  height: number;
  border: number;
  font: Font;
}

/** Both in font sizes. */
const ASCENT = 0.8;
const ROW_HEIGHT = 1.15;
const LIST_SIZE = 12;
const CHOSEN_ROW_COLOUR = '.6 .76 .86';

export function lineContent(text: string, { fontSize, textColor, align, comb, maxLen }: WidgetFacts, frame: FieldFrame): string {
  const { width, height, border, font } = frame;
  const padding = 2 * border;
  const room = width - 2 * padding;
  const isComb = comb && maxLen > 0;
  const size = fontSize || Math.max(1, Math.min(height - 2 * padding, isComb ? width / maxLen : room / widthOf(text, font)));
  const baseline = (height + size) / 2 - ASCENT * size;
  const centred = (letter: string, cell: number) => ((cell + 0.5) * width) / maxLen - (size * widthOf(letter, font)) / 2;
  const pieces = isComb
    ? [...text].map((letter, cell) => shownAt(letter, centred(letter, cell), baseline, font))
    : [shownAt(text, padding + ((room - size * widthOf(text, font)) * align) / 2, baseline, font)];
  return clipped(frame, [textObject(pieces, size, textColor)]);
}

/** Starts at `topIndex`, unless the first chosen row would then be out of sight. */
export function listContent(
  { options = [], values, fontSize, textColor }: WidgetFacts,
  topIndex: number,
  frame: FieldFrame,
): string {
  const { width, height, border, font } = frame;
  const size = fontSize || LIST_SIZE;
  const rowHeight = ROW_HEIGHT * size;
  const wholeRows = Math.max(1, Math.floor((height - 2 * border) / rowHeight));
  const chosen = options.findIndex(option => values.includes(option.value));
  const first = Math.max(0, chosen < 0 ? topIndex : Math.min(chosen, Math.max(topIndex, chosen - wholeRows + 1)));
  const rows = options
    .slice(first, first + wholeRows + 1)
    .map((option, row) => ({ ...option, top: height - border - row * rowHeight }));

  const marks = rows.filter(row => values.includes(row.value)).map(({ top }) => `${nums([0, top, width, -rowHeight])} re f`);
  const labels = rows.map(({ label, top }) => shownAt(label, 2 * border, top - 0.9 * size, font));
  return clipped(frame, [`${CHOSEN_ROW_COLOUR} rg`, ...marks, textObject(labels, size, textColor)]);
}

function clipped({ width, height, border }: FieldFrame, lines: string[]): string {
  return ['q', `${nums([border, border, width - 2 * border, height - 2 * border])} re W n`, ...lines, 'Q'].join('\n');
}

function textObject(pieces: string[], size: number, colour: number[]): string {
  return ['BT', `${nums(colour)} rg /${FIELD_FONT} ${nums([size])} Tf`, ...pieces, 'ET'].join('\n');
}

function shownAt(text: string, x: number, y: number, font: Font): string {
  const codes = glyphsOf(text, font).map(glyph => glyph.toString(16).padStart(4, '0'));
  return `1 0 0 1 ${nums([x, y])} Tm <${codes.join('')}> Tj`;
}

/** At size 1. */
function widthOf(text: string, font: Font): number {
  return glyphsOf(text, font).reduce((sum, glyph) => sum + font.advanceGlyph(glyph), 0);
}

/** A letter that the font lacks shows as a question mark, so that nobody takes the rest for the whole. */
function glyphsOf(text: string, font: Font): number[] {
  return [...text].map(letter => font.encodeCharacter(letter.codePointAt(0)!) || font.encodeCharacter('?'));
}
