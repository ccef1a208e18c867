// Tells how an edited paragraph is to be set: in which column, and how far each of its lines may go.
import { clamp } from '../../../shared/clamp';
import { growthAnchor, type GrowthAnchor, type GrowthRoom } from '../../../shared/text/growth';
import type { PageModel } from '../../content/model';
import { COLUMN_GAP } from '../../paragraphs/columns';
import { growthFrame } from '../../paragraphs/growthRoom';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import type { PageLine, PageParagraph } from '../../paragraphs/runs';
import { areInRow, lineRoom } from '../../paragraphs/softEnds';
import type { TextEdit } from '../layout/textEdit';
import type { WordDivisions } from './dividedWords';
import { AMOUNT, type Column, type SetLetter } from './LineSpacing';
import type { OldLine } from './oldLetters';
import { turnedEnds } from './readingSpace';

/** In text sizes: a line that came closer to the next text would be read as one with it. */
const KEPT_CLEAR = COLUMN_GAP + 0.2;
/** In text sizes: how far short of its column's edge ragged text may end. */
const MOST_RAGGED = 3;
/** Of its width: how far a heading may reach into the margin. */
const MOST_INTO_MARGIN = 0.04;
/** "1.250,00 €", "3 250,00 Kč", "-20%", "USD 99.50". */
const FIGURE = /^\s*\P{N}{0,5}\p{N}[\p{N}\s.,'\u2019]*\P{N}{0,5}$/u;

/** Blanks that lead to another cell. */
const TYPED_GAP = /\S {5,}\S/;

/** A paragraph whose text has been edited, before its lines are broken. */
export interface EditedParagraph {
  model: PageModel;
  paragraphs: readonly PageParagraph[];
  paragraph: PageParagraph;
  edit: TextEdit;
  /** As they stand on the page. */
  lines: readonly OldLine[];
  /** For each of them but the last, whether it ended only because it was full. */
  soft: readonly boolean[];
  /** The new text. */
  letters: readonly SetLetter[];
  writing: Pick<Column, 'spaceWidth' | keyof WordDivisions>;
}

export type Span = [start: number, end: number];

/** Lengths are points in reading space. */
export interface ParagraphRoom {
  column: Column;
  /** How far its lines may go. */
  reach: Span;
  /** How much further a single line may go before it collides with something; and, if need be, into the margin. */
  spare: number;
  margin: number;
  /**
   * Beside other text stands a cell or a label, which only looks as if it had room below, or as if its column were as wide as those
   * of the text around the table.
   */
  isInRow: boolean;
  /** Several lines, each of which belongs to the row beside it. */
  areEntries: boolean;
}

/** Behind the x of `edge`, a new letter would be hidden, unless its line has always gone further. */
export function paragraphRoom(edited: EditedParagraph, edge: number): ParagraphRoom {
  const { model, paragraphs, paragraph, edit, lines, soft, letters, writing } = edited;
  const { alignment, leading } = edit;
  const { widthOf, runsOn, ...shown } = lineRoom(model, paragraph, paragraphs);
  // Lines that happen to be of one length were not stretched to it.
  const isBlock = shown.isBlock && soft.includes(true);
  const around = surroundingsOf(edited, edge);
  const side = sideOf(edited, around);
  // So do the entries of a list: with a line more, all below it would stand beside others' rows.
  const areEntries = !isBlock && !soft.includes(true) && Number.isFinite(around.beside) && isTiedToRows(edited);
  const isInRow = around.isInRow || areEntries;
  const frame = frameAsked(edited, around);
  // A line between two breaks that are meant has no text to flow into, as in an address.
  const standsAlone = (index: number) => !isBlock && !soft[index - 1] && !soft[index];
  const columnWidth = (line: PageLine) => {
    if (areEntries) return around.to - around.from;
    return isInRow ? 0 : widthOf(line);
  };
  const rooms = paragraph.lines.map((line, index) => {
    const room = standsAlone(index) ? Math.max(roomToGrow(around, side), columnWidth(line)) : widthOf(line);
    const blanks = side === 'left' ? leadingBlanks(line, lines[index]!, paragraph) : 0;
    const { left, right } = lines[index]!;
    return right > edge ? room - blanks : Math.min(room - blanks, edge - left);
  });
  // Of two ragged lines, the first may have ended early: then others tell how far it may go.
  const mayGoFurther = lines.length === 2 && !isBlock && !frame && side === 'left';
  const furthest = mayGoFurther ? Math.min(around.clear, edge, reachOfColumn(edited, around)) : -Infinity;
  const column: Column = {
    lines,
    full: [...soft, runsOn],
    isMixed: letters.some(letter => letter.level > 0),
    kept: isTurned(paragraph) ? new Set(letters.map(({ old }) => old)) : undefined,
    rooms,
    slack: rooms.map((room, index) => clamp(furthest - lines[index]!.left - room, 0, MOST_RAGGED * paragraph.dominantStyle.size)),
    frame,
    keepsIndents: !isRealigned(edited),
    hangingIndent: lines.length === 1 && side === 'left' ? (paragraph.hangingIndent ?? 0) : 0,
    wasStretched: isBlock,
    runsOn: isBlock && runsOn,
    isBlock: alignment ? alignment === 'justified' : isBlock,
    side,
    size: paragraph.dominantStyle.size,
    leading: leading ?? paragraph.leading,
    keepsSteps: leading === undefined,
    amounts: paragraphs
      .flatMap(other => other.lines)
      .filter(line => AMOUNT.test(line.text.replace(/\s/g, '')))
      .map(line => turnedEnds(line.ends, isTurned(paragraph))),
    ...writing,
  };
  const reaches = lines.map((line, index) => spanHeldAt(side, line, rooms[index]!));
  const reach: Span = [Math.min(...reaches.map(([start]) => start)), Math.max(...reaches.map(([, end]) => end))];
  const { spare, margin } = edit.growth || areEntries ? spareRoom({ ...around, isInRow }) : { spare: 0, margin: 0 };
  return { column, reach, spare, margin, isInRow, areEntries };
}

/** A line more would part it from what stands beside it. The date beside the first line of an address stays there. */
function isTiedToRows({ paragraphs, paragraph }: EditedParagraph): boolean {
  const { lines, dominantStyle } = paragraph;
  const others = paragraphs.flatMap(other => (other.lines === lines ? [] : other.lines));
  return lines.slice(1).some(line => others.some(other => areInRow(line, other, dominantStyle.size)));
}

/** Of this width, around a line that stays where it is held. */
function spanHeldAt(side: GrowthAnchor, { left, right }: OldLine, width: number): Span {
  if (side === 'left') return [left, left + width];
  if (side === 'right') return [right - width, right];
  return [(left + right - width) / 2, (left + right + width) / 2];
}

const isRealigned = ({ edit: { alignment }, paragraph }: EditedParagraph) =>
  alignment !== undefined && alignment !== paragraph.alignment;

const isTurned = ({ direction }: PageParagraph) => direction === 'rtl';

/** At which its lines are held, in reading space. */
function sideOf({ edit: { alignment }, paragraph, lines, letters }: EditedParagraph, around: Surroundings): GrowthAnchor {
  if (alignment === undefined) {
    const widthOf = (some: readonly { width: number }[]) => some.reduce((sum, { width }) => sum + width, 0);
    const longer = widthOf(letters) - widthOf(lines.flatMap(line => line.letters));
    // A row of cells that is one line: only the changed cell moves, for as long as there is room.
    const isRow = TYPED_GAP.test(paragraph.text) && around.to + longer <= around.right;
    if (isRow || letters.some(letter => letter.stop !== undefined)) return 'left';
    if (isFigureAtEnd(paragraph, around)) return 'right';
  }
  const shown = growthAnchor(alignment ?? paragraph.alignment, paragraph.direction);
  if (!isTurned(paragraph) || shown === 'centre') return shown;
  return shown === 'left' ? 'right' : 'left';
}

/** An amount that stands at its cell's end is held there, though a table of one row has no other to show it. */
function isFigureAtEnd({ text, dominantStyle }: PageParagraph, { from, to, left, right, isSingle }: Surroundings): boolean {
  const [before, behind] = [from - left, right - to];
  return isSingle && FIGURE.test(text) && behind <= dominantStyle.size && before > behind + dominantStyle.size;
}

/** What is around a paragraph, in reading space. */
interface Surroundings extends Pick<GrowthRoom, 'from' | 'to' | 'left' | 'right'> {
  /** As far as it may go to the right and still be told from the text there. */
  clear: number;
  /** The page's right edge. */
  sheet: number;
  /** Where the text to the right of it begins. */
  beside: number;
  /** It grows along its line. */
  isSingle: boolean;
  isInRow: boolean;
}

function surroundingsOf({ model, paragraphs, paragraph, edit: { growth } }: EditedParagraph, edge: number): Surroundings {
  const room = turnedRoom(growth ?? growthFrame(model, paragraphs, paragraph), isTurned(paragraph));
  const { from, to, left, textRight = Infinity } = room;
  const right = Math.min(room.right, edge);
  return {
    from,
    to,
    left,
    right,
    clear: Math.min(right, textRight - KEPT_CLEAR * paragraph.dominantStyle.size),
    sheet: isTurned(paragraph) ? 0 : layoutBasis(model).width,
    beside: textRight,
    isSingle: growth !== undefined,
    isInRow: growth !== undefined && Number.isFinite(textRight),
  };
}

function turnedRoom(room: GrowthRoom, turned: boolean): GrowthRoom {
  if (!turned) return room;
  const { from, to, left, right, textLeft } = room;
  return { from: -to, to: -from, left: -right, right: -left, textRight: textLeft === undefined ? undefined : -textLeft };
}

/** How wide a line may become that is held at this side. */
function roomToGrow({ from, to, left, clear }: Surroundings, side: GrowthAnchor): number {
  const middle = (from + to) / 2;
  return { left: clear - from, right: to - left, centre: 2 * Math.min(middle - left, clear - middle) }[side];
}

/** Up to the text beside it, or a little into the margin. */
function spareRoom({ from, to, right, clear, sheet, isInRow }: Surroundings): Pick<ParagraphRoom, 'spare' | 'margin'> {
  const margin = isInRow ? 0 : Math.min(MOST_INTO_MARGIN * (to - from), Math.max(0, sheet - right) / 2);
  return { spare: right - Math.max(clear, to), margin };
}

/** Word draws a tab at the start of a line as a blank, which is no part of what is set anew. */
function leadingBlanks({ layoutBBox: [start, , end] }: PageLine, { left }: OldLine, paragraph: PageParagraph): number {
  return Math.max(0, left - turnedEnds([start, end], isTurned(paragraph))[0]);
}

/** The frame for another width or alignment, and that of an own box. */
function frameAsked(edited: EditedParagraph, around: Surroundings): Column['frame'] {
  const { paragraph, soft, edit } = edited;
  const { width, alignment, growth } = edit;
  const [left, right] = turnedEnds([paragraph.layoutBBox[0], paragraph.layoutBBox[2]], isTurned(paragraph));
  if (width !== undefined) return { left: isTurned(paragraph) ? right - width : left, width };
  // Running text, and a line that stands alone, have their column to stand in.
  if (isRealigned(edited) && (growth || (soft.includes(true) && !paragraph.boxTag)))
    return columnAround(edited, around, growth ? [around.left, around.clear] : [left, right]);
  return !growth && (alignment !== undefined || paragraph.boxTag) ? { left, width: right - left } : undefined;
}

/** How far the lines go that begin where these do. */
function reachOfColumn({ paragraphs, paragraph }: EditedParagraph, { from, to }: Surroundings): number {
  const lines = paragraphs.flatMap(other => other.lines.map(line => turnedEnds(line.ends, isTurned(paragraph))));
  return Math.max(to, ...lines.filter(([start]) => Math.abs(start - from) <= 1).map(([, end]) => end));
}

/** As the lines show that begin where this one does, else all the room that it has. */
function columnAround(
  edited: EditedParagraph,
  around: Surroundings,
  room: [left: number, right: number],
): NonNullable<Column['frame']> {
  const { model, paragraph } = edited;
  const { from, to } = around;
  const { size } = paragraph.dominantStyle;
  const reach = reachOfColumn(edited, around);
  const [left, right] = reach > to + size ? [from, reach] : room;
  // Ragged text ends short of its column's edge: that is as far from the page's edge as the other one.
  const { width } = layoutBasis(model);
  const opposite = (isTurned(paragraph) ? -width : width) - left;
  return { left, width: (opposite > right && opposite <= right + MOST_RAGGED * size ? opposite : right) - left };
}
