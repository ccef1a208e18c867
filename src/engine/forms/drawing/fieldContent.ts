// The text of a field and the rows of a list box as content.
import { DESCENT, linesOf } from '../../../shared/boxText';
import { FIELD_ROW_HEIGHT, fittingSize, LARGEST_FITTED, roomIn, type FieldRoom } from '../../../shared/fieldTextSize';
import type { BoxFonts } from '../../annots/drawing/BoxFonts';
import type { LineWriter } from '../../annots/drawing/LineWriter';
import { alignOf, layoutsFor, lettersOf, rowsOf } from '../../annots/drawing/setText';
import { nums } from '../../edit/contentText';
import type { LineLayout } from '../../text/shaping/layoutLine';
import type { WidgetFacts } from '../describeWidget';

type Reach = [below: number, above: number];

export interface FieldFrame extends FieldRoom {
  fonts: BoxFonts;
  /** The resource name of the font that the field asks for. */
  font: string;
  writer: LineWriter;
}

/** In font sizes. */
const ASCENT = 0.8;
const CHOSEN_ROW_COLOUR = '.6 .76 .86';
const CAPITAL_WITH_ACCENT = /\p{Lu}\p{M}/u;

export function lineContent(text: string, facts: WidgetFacts, frame: FieldFrame): string {
  const { textColor, align, comb, maxLen } = facts;
  const { width } = frame;
  const layout = layoutsFor(text, frame);
  const isComb = comb && maxLen > 0;
  const { size, baseline } = standingIn(frame, fittedSize(text, facts, frame).size, reachOf(text, layout(text, 1)));
  const side = alignOf(text, align);
  function inCells(letters: string[]): string[] {
    const first = Math.floor((Math.max(0, maxLen - letters.length) * side) / 2);
    return letters.map((letter, index) => {
      const line = layout(letter, size);
      return frame.writer.write(line, ((first + index + 0.5) * width) / maxLen - line.width / 2, baseline);
    });
  }
  const pieces = isComb ? inCells(lettersOf(text, frame)) : [aligned(layout(text, size), side, baseline, frame)];
  return clipped(frame, [`${nums(textColor)} rg`, ...pieces]);
}

/** Text of automatic size always does. */
export function fitsInLine(text: string, { fontSize, comb, maxLen }: WidgetFacts, frame: FieldFrame): boolean {
  return comb && maxLen ? text.length <= maxLen : fontSize * layoutsFor(text, frame)(text, 1).width <= roomIn(frame);
}

/** In a low field, a line moves down as far as its accents need, and is set smaller when there is no room for it. */
function standingIn({ height, edge }: FieldFrame, wanted: number, [below, above]: Reach): { size: number; baseline: number } {
  const size = Math.min(wanted, (height - 2 * edge) / (above + below));
  const middle = (height + size) / 2 - ASCENT * size;
  return { size, baseline: Math.max(edge + below * size, Math.min(middle, height - edge - above * size)) };
}

/** How far the line's ink reaches below and above the baseline, in font sizes. The standard fonts don't tell. */
function reachOf(text: string, { runs }: LineLayout): Reach {
  const usual = [DESCENT, CAPITAL_WITH_ACCENT.test(text.normalize('NFD')) ? 0.95 : 0.75];
  const reaches = runs.flatMap(({ font: { reach }, glyphs }) =>
    glyphs.map(({ code, y }) => {
      const [below, above] = reach?.(code) ?? usual;
      return [below! - y, above! + y] as const;
    }),
  );
  return [Math.max(DESCENT, ...reaches.map(([below]) => below)), Math.max(0.75, ...reaches.map(([, above]) => above))];
}

/** A size that the field asks for isn't changed for blank rows at the end. */
export function fittedSize(text: string, facts: WidgetFacts, frame: FieldFrame) {
  const layout = layoutsFor(text, frame);
  const seen = facts.multiline && facts.fontSize ? text.trimEnd() : text;
  return fittingSize(seen, facts, frame, (part, size) => layout(part, size).width);
}

export function paragraphsContent(text: string, facts: WidgetFacts, frame: FieldFrame): string {
  const { textColor, align } = facts;
  const { size } = fittedSize(text, facts, frame);
  const firstBaseline = frame.height - 2 * frame.border - size;
  const pieces = rowsOf(linesOf(text), size, align, roomIn(frame), frame).map(({ line, align: side }, row) =>
    aligned(line, side, firstBaseline - row * FIELD_ROW_HEIGHT * size, frame),
  );
  return clipped(frame, [`${nums(textColor)} rg`, ...pieces]);
}

/** Starts at `topIndex`, unless the first chosen row would then be out of sight. */
export function listContent(
  { options = [], values, fontSize, textColor }: WidgetFacts,
  topIndex: number,
  frame: FieldFrame,
): string {
  const { width, height, border } = frame;
  const size = fontSize || LARGEST_FITTED;
  const rowHeight = FIELD_ROW_HEIGHT * size;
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

function aligned(line: LineLayout, align: number, baseline: number, frame: FieldFrame): string {
  return frame.writer.write(line, 2 * frame.border + ((roomIn(frame) - line.width) * align) / 2, baseline);
}

function clipped({ width, height, edge }: FieldFrame, lines: string[]): string {
  return ['q', `${nums([edge, edge, width - 2 * edge, height - 2 * edge])} re W n`, ...lines, 'Q'].join('\n');
}
