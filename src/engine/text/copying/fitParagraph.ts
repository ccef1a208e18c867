// Flows an edited paragraph into the room that it has on its page, with as little harm as can be.
import { growthAnchor, type GrowthRoom } from '../../../shared/text/growth';
import type { PageModel } from '../../content/model';
import { standsBelow } from '../editing/overlap';
import { growthFrame } from '../../paragraphs/growthRoom';
import { lineRoom } from '../../paragraphs/softEnds';
import type { TextEdit } from '../layout/textEdit';
import { COLUMN_GAP } from '../../paragraphs/columns';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { paragraphRuns, type PageLine, type PageParagraph } from '../../paragraphs/runs';
import type { WordDivisions } from './dividedWords';
import { flowLines, type Flow } from './flowLines';
import { type Column, type SetLetter, type Strain } from './LineSpacing';
import type { OldLine } from './oldLetters';
import { turnedEnds } from './readingSpace';

export interface FittedParagraph {
  flow: Flow;
  /** The frame that the lines were set in, where that was asked for. */
  frame?: Column['frame'];
  /** How far its lines may go, in reading space. */
  reach: number;
  /** It now runs into something else, or out of its room. */
  collides: boolean;
}

/** In text sizes: a line that came closer to the next text would be read as one with it. */
const KEPT_CLEAR = COLUMN_GAP + 0.2;
/** In leadings: paragraphs that stand further apart are told from each other by that. */
const LEAST_APART = 1.1;
/** In text sizes: how far apart the baselines of one line may lie, and by how much letters that meet may reach into each other. */
const [SAME_LINE, ON_TEXT] = [0.5, 0.2];
/** Of the text size: other text is never read as one with this. */
const SAME_SIZE = 0.15;
/** The share to which spaces may be narrowed beside others that were stretched. It spares the wide ones of a typewriter's font. */
const TIGHT_SPACES = 0.6;
/**
 * What the lines of a block bear without a person seeing it, and those of ragged text: these give no word away for want of a hair's
 * breadth, and still don't look as if they had been made to fit.
 */
const EASY_IN_BLOCK: Strain = { reach: 0, spaces: TIGHT_SPACES, letters: 0.985 };
const EASY: Strain = { reach: 0, spaces: 0.92, letters: 1 };
/** What they bear where a new line would harm nothing, but a letter more should not cost one. */
const HARDLY_TIGHTER = { spaces: 0.8, letters: 0.985 };
/** Where a new line would lie on other text. A single line has nowhere to send a word to. */
const TIGHTEST = { spaces: TIGHT_SPACES, letters: 0.94 };
const TIGHTEST_FOR_ONE_LINE = { spaces: TIGHT_SPACES, letters: 0.9 };
/** So many lines can tighter ones save at most. */
const MOST_SAVED = 2;
/** In text sizes: how far short of its column's edge ragged text may end. */
const MOST_RAGGED = 3;
/** Of its width: how far a heading may reach into the margin. */
const MOST_INTO_MARGIN = 0.04;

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

/** Behind the x of `edge`, a new letter would be hidden. */
export function fitParagraph(edited: EditedParagraph, edge = Infinity): FittedParagraph {
  const { model, paragraphs, paragraph, edit, lines, soft, letters, writing } = edited;
  const { width, alignment, leading } = edit;
  const basis = layoutBasis(model);
  const { size } = paragraph.dominantStyle;
  const isTurned = paragraph.direction === 'rtl';
  const [frameLeft, frameRight] = turnedEnds([paragraph.layoutBBox[0], paragraph.layoutBBox[2]], isTurned);
  const { widthOf: roomOf, ...column } = lineRoom(model, paragraph, paragraphs);
  // Lines that happen to be of one length were not stretched to it.
  const isBlock = column.isBlock && soft.includes(true);
  const shownSide = growthAnchor(alignment ?? paragraph.alignment, paragraph.direction);
  const side = isTurned && shownSide !== 'centre' ? (shownSide === 'left' ? 'right' : 'left') : shownSide;
  const growth = edit.growth && turnedRoom(edit.growth, isTurned);
  const around = growth ?? turnedRoom(growthFrame(model, paragraphs, paragraph), isTurned);
  const { from, to, left, textRight = Infinity } = around;
  const right = Math.min(around.right, edge);
  const clear = Math.min(right, textRight - KEPT_CLEAR * size);
  const middle = (from + to) / 2;
  const roomToGrow = { left: clear - from, right: to - left, centre: 2 * Math.min(middle - left, clear - middle) }[side];
  // Beside other text stands a cell or a label, which only looks as if it had room below, or as if its column were as wide as those
  // of the text around the table.
  const isInRow = growth !== undefined && Number.isFinite(textRight);
  // A line between two breaks that are meant has no text to flow into, as in an address.
  const standsAlone = (index: number) => !isBlock && !soft[index - 1] && !soft[index];
  const isRealigned = alignment !== undefined && alignment !== paragraph.alignment;
  const frameAsked = (): Column['frame'] => {
    if (width !== undefined) return { left: isTurned ? -paragraph.layoutBBox[0] - width : frameLeft, width };
    // Running text, and a line that stands alone, have their column to stand in.
    if (isRealigned && (growth || (soft.includes(true) && !paragraph.boxTag))) {
      const ends = paragraphs.flatMap(other => other.lines.map(line => turnedEnds(line.ends, isTurned)));
      const room: [number, number] = growth ? [left, clear] : [frameLeft, frameRight];
      return columnAround([from, to], room, ends, isTurned ? -basis.width : basis.width, size);
    }
    return !growth && (alignment !== undefined || paragraph.boxTag)
      ? { left: frameLeft, width: frameRight - frameLeft }
      : undefined;
  };
  const frame = frameAsked();
  // Word draws a tab at the start of a line as a blank, which is no part of what is set anew.
  const leadingBlanks = ({ layoutBBox: [start, , end] }: PageLine, { left }: OldLine) =>
    side === 'left' ? Math.max(0, left - turnedEnds([start, end], isTurned)[0]) : 0;
  const rooms = paragraph.lines.map((line, index) => {
    const room = standsAlone(index) ? Math.max(roomToGrow, isInRow ? 0 : roomOf(line)) : roomOf(line);
    return Math.min(room - leadingBlanks(line, lines[index]!), edge - lines[index]!.left);
  });
  const setting: Column = {
    lines,
    full: [...soft, column.runsOn],
    isMixed: letters.some(letter => letter.level > 0),
    rooms,
    frame,
    keepsIndents: !isRealigned,
    hangingIndent: lines.length === 1 && side === 'left' ? (paragraph.hangingIndent ?? 0) : 0,
    wasStretched: isBlock,
    runsOn: isBlock && column.runsOn,
    isBlock: alignment ? alignment === 'justified' : isBlock,
    side,
    size,
    leading: leading ?? paragraph.leading,
    keepsSteps: leading === undefined,
    ...writing,
  };
  const reach = frame ? frame.left + frame.width : Math.max(...lines.map((line, index) => line.left + rooms[index]!));
  // Letters that were narrowed before are not narrowed again.
  const narrowed = Math.min(1, ...paragraphRuns(paragraph).map(run => run.hScale / 100));
  const flowWith = (strain: Strain) =>
    flowLines(letters, setting, { ...strain, letters: Math.min(1, strain.letters / narrowed) });
  const relaxed = flowWith(setting.isBlock ? EASY_IN_BLOCK : EASY);
  const overflows = (flow: Flow) => flow.lines.some(line => line.overflows);
  // What stood apart below would be read as one with this text, and could not be told from it again.
  const takesDistance = ([before, now]: [number, number], [left, right]: [number, number], least: number) =>
    paragraphs.some(
      other =>
        other !== paragraph &&
        Math.abs(other.dominantStyle.size - size) <= SAME_SIZE * size &&
        other.lines.some(
          ({ layoutBaseline: next, layoutBBox: box }) =>
            next - before > least && next > now && next - now <= least && box[0] < right && box[2] > left,
        ),
    );
  // Words set in a frame stand in a gap of the line, and the next column begins behind it.
  const linesOnText = (places: { baseline: number; ends: [number, number] }[]) =>
    places.filter(({ baseline, ends: [start, end] }) =>
      paragraphs.some(
        other =>
          other !== paragraph &&
          other.lines.some(
            ({ layoutBaseline, ends: [left, right] }) =>
              Math.abs(layoutBaseline - baseline) < SAME_LINE * size &&
              Math.min(end, right) - Math.max(start, left) > ON_TEXT * size,
          ),
      ),
    ).length;
  const onText = linesOnText(paragraph.lines.map(({ layoutBaseline, ends }) => ({ baseline: layoutBaseline, ends })));
  const runsIntoText = ({ lines: flown }: Flow) =>
    linesOnText(flown.map(({ baseline, left, right }) => ({ baseline, ends: turnedEnds([left, right], isTurned) }))) > onText;
  const meetsOthers = (flow: Flow) => {
    if (runsIntoText(flow)) return true;
    const { lines: flown } = flow;
    const { baseline } = flown.at(-1)!;
    const sides = turnedEnds([Math.min(...flown.map(line => line.left)), Math.max(...flown.map(line => line.right))], isTurned);
    const isLower = baseline > lines.at(-1)!.baseline + 0.5;
    if (!isLower) return false;
    const { layoutBBox: box, leading } = paragraph;
    return (
      standsBelow(model, paragraph, { from: box[3], sides, lastBaseline: baseline, size }) ||
      takesDistance([lines.at(-1)!.baseline, baseline], sides, LEAST_APART * leading)
    );
  };
  // In a book, the next paragraph may be read as one with this: its lines must stay where they are as well.
  const holdsOthers = isBlock && soft.includes(false);
  const isTight =
    overflows(relaxed) || runsIntoText(relaxed) || (relaxed.added > 0 && (isInRow || holdsOthers || meetsOthers(relaxed)));
  if (!frame && relaxed.added <= MOST_SAVED && (isTight || relaxed.added > 0)) {
    const free = right - Math.max(clear, to);
    const beyond = isTurned ? -right : basis.width - right;
    const margin = isInRow ? 0 : Math.min(MOST_INTO_MARGIN * (to - from), Math.max(0, beyond) / 2);
    const tighter = !isTight ? HARDLY_TIGHTER : growth ? TIGHTEST_FOR_ONE_LINE : TIGHTEST;
    const flow = flowWith({ reach: growth ? free + margin : 0, ...tighter });
    if (flow.added === 0 && !overflows(flow)) return { flow, reach, collides: meetsOthers(flow) };
  }
  return { flow: relaxed, frame, reach, collides: overflows(relaxed) || meetsOthers(relaxed) };
}

function turnedRoom(room: GrowthRoom, isTurned: boolean): GrowthRoom {
  if (!isTurned) return room;
  const { from, to, left, right, textLeft } = room;
  return { from: -to, to: -from, left: -right, right: -left, textRight: textLeft === undefined ? undefined : -textLeft };
}

/** As the lines show that begin where this one does, else all the room that it has. `sheet` is the page's other edge. */
function columnAround(
  [from, to]: [from: number, to: number],
  room: [left: number, right: number],
  lines: readonly [left: number, right: number][],
  sheet: number,
  size: number,
): NonNullable<Column['frame']> {
  const reach = Math.max(to, ...lines.filter(([start]) => Math.abs(start - from) <= 1).map(([, end]) => end));
  const [left, right] = reach > to + size ? [from, reach] : room;
  // Ragged text ends short of its column's edge: that is as far from the page's edge as the other one.
  const opposite = sheet - left;
  return { left, width: (opposite > right && opposite <= right + MOST_RAGGED * size ? opposite : right) - left };
}
