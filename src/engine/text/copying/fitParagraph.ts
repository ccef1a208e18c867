// Flows an edited paragraph into the room that it has on its page, with as little harm as can be.
import { paragraphRuns } from '../../paragraphs/runs';
import { flowLines, type Flow } from './flowLines';
import type { Column, Strain } from './LineSpacing';
import { meetsOthers, runsIntoText } from './meetingOthers';
import { paragraphRoom, type EditedParagraph, type Span } from './paragraphRoom';

export interface FittedParagraph {
  flow: Flow;
  /** The frame that the lines were set in, where that was asked for. */
  frame?: Column['frame'];
  /** How far its lines may go, in reading space. */
  reach: Span;
  /** It now runs into something else, or out of its room. */
  collides: boolean;
}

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

/** Behind the x of `edge`, a new letter would be hidden. */
export function fitParagraph(edited: EditedParagraph, edge = Infinity): FittedParagraph {
  const { column, reach, spare, margin, isInRow, areEntries } = paragraphRoom(edited, edge);
  const { frame } = column;
  // Letters that were narrowed before are not narrowed again.
  const narrowed = Math.min(1, ...paragraphRuns(edited.paragraph).map(run => run.hScale / 100));
  const flowWith = (strain: Strain) =>
    flowLines(edited.letters, column, { ...strain, letters: Math.min(1, strain.letters / narrowed) });

  const relaxed = flowWith(column.isBlock ? EASY_IN_BLOCK : EASY);
  // In a book, the next paragraph may be read as one with this: its lines must stay where they are as well.
  const holdsOthers = column.wasStretched && edited.soft.includes(false);
  const isTight =
    overflows(relaxed) ||
    runsIntoText(edited, relaxed) ||
    (relaxed.added > 0 && (isInRow || holdsOthers || meetsOthers(edited, relaxed)));
  if (!frame && relaxed.added <= MOST_SAVED && (isTight || relaxed.added > 0)) {
    const tighter = isTight ? TIGHTEST : HARDLY_TIGHTER;
    const tightestOfOne = edited.edit.growth && isTight ? TIGHTEST_FOR_ONE_LINE : tighter;
    // The text around shows where the margin begins, so a line goes no further there than it must.
    const strains = [0, margin / 2, margin].map((into, index) => ({ reach: spare + into, ...(index ? tightestOfOne : tighter) }));
    for (const strain of margin ? strains : [{ reach: spare, ...tightestOfOne }]) {
      const flow = flowWith(strain);
      if (flow.added === 0 && !overflows(flow)) return { flow, reach, collides: meetsOthers(edited, flow) };
    }
  }
  const leavesRow = areEntries && relaxed.added > 0;
  return { flow: relaxed, frame, reach, collides: leavesRow || overflows(relaxed) || meetsOthers(edited, relaxed) };
}

const overflows = ({ lines }: Flow) => lines.some(line => line.overflows);
