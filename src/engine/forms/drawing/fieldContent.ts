// The text of a field and the rows of a list box as content, placed where MuPDF puts Latin text.
import { OUTSIDE_FIELD_FONTS } from '../../../shared/standardLetters';
import { nums } from '../../edit/contentText';
import { rtlText } from '../../edit/writing/insertText';
import { breakLines } from '../../text/layout/breakLines';
import { drawLine } from '../../text/shaping/drawLine';
import { layoutLine, type FontUse, type LineLayout } from '../../text/shaping/layoutLine';
import type { WidgetFacts } from '../describeWidget';
import type { FieldFonts } from './FieldFonts';

export interface FieldFrame {
  width: number;
  height: number;
  border: number;
  fonts: FieldFonts;
  /** Enters the font in the appearance's resources. */
  fontName(use: FontUse): string;
}

/** Both in font sizes. */
const ASCENT = 0.8;
export const ROW_HEIGHT = 1.15;
/** Of lists and of several lines, where the field leaves the size to the reader. */
export const USUAL_SIZE = 12;
const CHOSEN_ROW_COLOUR = '.6 .76 .86';
const NO_TEXT = { start: 0, end: 0 };
const UNDRAWABLE = new RegExp(OUTSIDE_FIELD_FONTS, 'gu');

export function lineContent(text: string, { fontSize, textColor, align, comb, maxLen }: WidgetFacts, frame: FieldFrame): string {
  const { width, height, border } = frame;
  const layout = layoutsFor(text, frame);
  const isComb = comb && maxLen > 0;
  const fittingSize = isComb ? width / maxLen : roomIn(frame) / layout(text, 1).width;
  const size = fontSize || Math.max(1, Math.min(height - 4 * border, Math.abs(fittingSize)));
  const baseline = (height + size) / 2 - ASCENT * size;
  function inCell(letter: string, cell: number): string {
    const line = layout(letter, size);
    return drawLine(line, ((cell + 0.5) * width) / maxLen - line.width / 2, baseline, frame.fontName);
  }
  const pieces = isComb ? [...text].map(inCell) : [aligned(layout(text, size), alignOf(text, align), baseline, frame)];
  return clipped(frame, [`${nums(textColor)} rg`, ...pieces]);
}

export function paragraphsContent(text: string, { fontSize, textColor, align }: WidgetFacts, frame: FieldFrame): string {
  const size = fontSize || USUAL_SIZE;
  const paragraphs = text.replaceAll('\t', ' ').split(/\r\n?|\n/);
  const rows = paragraphs.flatMap(paragraph => {
    const layout = layoutsFor(paragraph, frame);
    const lineOf = (start: number, end: number) => layout(paragraph.slice(start, end), size);
    const ranges = paragraph ? breakLines(paragraph, (start, end) => lineOf(start, end).width <= roomIn(frame)) : [NO_TEXT];
    return ranges.map(({ start, end }) => ({ line: lineOf(start, end), align: alignOf(paragraph, align) }));
  });
  const firstBaseline = frame.height - 2 * frame.border - size;
  const pieces = rows.map(({ line, align }, row) => aligned(line, align, firstBaseline - row * ROW_HEIGHT * size, frame));
  return clipped(frame, [`${nums(textColor)} rg`, ...pieces]);
}

/** Starts at `topIndex`, unless the first chosen row would then be out of sight. */
export function listContent(
  { options = [], values, fontSize, textColor }: WidgetFacts,
  topIndex: number,
  frame: FieldFrame,
): string {
  const { width, height, border } = frame;
  const size = fontSize || USUAL_SIZE;
  const rowHeight = ROW_HEIGHT * size;
  const wholeRows = Math.max(1, Math.floor((height - 2 * border) / rowHeight));
  const chosen = options.findIndex(option => values.includes(option.value));
  const first = Math.max(0, chosen < 0 ? topIndex : Math.min(chosen, Math.max(topIndex, chosen - wholeRows + 1)));
  const rows = options
    .slice(first, first + wholeRows + 1)
    .map((option, row) => ({ ...option, top: height - border - row * rowHeight }));

  const marks = rows.filter(row => values.includes(row.value)).map(({ top }) => `${nums([0, top, width, -rowHeight])} re f`);
  const labels = rows.map(({ label, top }) => aligned(layoutsFor(label, frame)(label, size), 0, top - 0.9 * size, frame));
  return clipped(frame, [`${CHOSEN_ROW_COLOUR} rg`, ...marks, `${nums(textColor)} rg`, ...labels]);
}

/** Lays out parts of `whole`, in its fonts and its direction. Letters that no font has are left out. */
function layoutsFor(whole: string, { fonts }: FieldFrame): (part: string, size: number) => LineLayout {
  const lineFonts = fonts.forText(whole);
  const direction = rtlText(whole) ? 'rtl' : 'ltr';
  return (part, size) => layoutLine(lineFonts, part.replace(UNDRAWABLE, '').replace(/[\t\r\n]/g, ' '), { size, direction });
}

/** Text that runs from right to left begins at the right, as it did while it was typed. */
function alignOf(text: string, align: number): number {
  return align === 0 && rtlText(text) ? 2 : align;
}

function aligned(line: LineLayout, align: number, baseline: number, frame: FieldFrame): string {
  return drawLine(line, 2 * frame.border + ((roomIn(frame) - line.width) * align) / 2, baseline, frame.fontName);
}

function roomIn({ width, border }: FieldFrame): number {
  return width - 4 * border;
}

function clipped({ width, height, border }: FieldFrame, lines: string[]): string {
  return ['q', `${nums([border, border, width - 2 * border, height - 2 * border])} re W n`, ...lines, 'Q'].join('\n');
}
