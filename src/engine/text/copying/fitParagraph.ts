// Flows an edited paragraph into the room that it has on its page, with as little harm as can be.
import { growthAnchor } from '../../../shared/text/growth';
import type { PageModel } from '../../content/model';
import { standsBelow } from '../editing/overlap';
import { growthFrame } from '../layout/growthRoom';
import { lineRoom } from '../layout/softEnds';
import type { TextEdit } from '../layout/textEdit';
import { COLUMN_GAP } from '../paragraphs/columns';
import { layoutBasis } from '../paragraphs/layoutBasis';
import type { PageParagraph } from '../paragraphs/runs';
import { flowLines, NO_STRAIN, type Column, type Flow, type SetLetter, type Strain } from './flowLines';
import type { OldLine } from './oldLetters';

export interface FittedParagraph {
  flow: Flow;
  /** It now runs into something else, or out of its room. */
  collides: boolean;
}

/** In text sizes: a line that came closer to the next text would be read as one with it. */
const KEPT_CLEAR = COLUMN_GAP + 0.2;
/** Of its width: how much further a ragged line may reach; and of the free space beside it. */
const MOST_REACH = 0.1;
const MOST_OF_FREE_SPACE = 0.3;
/** What is tried, one after the other, before a line is added above something else. */
const TIGHTER: Pick<Strain, 'spaces' | 'letters'>[] = [
  { spaces: 1, letters: 1 },
  { spaces: 0.65, letters: 0.985 },
  { spaces: 0.55, letters: 0.97 },
];
/** A single line has nowhere to send a word to. */
const TIGHTER_FOR_ONE_LINE = [...TIGHTER, { spaces: 0.55, letters: 0.9 }];
/** What is tried where a new line would harm nothing, but a letter more should not cost one. */
const HARDLY_TIGHTER = [TIGHTER[0]!, { spaces: 0.8, letters: 0.985 }];
/** So many lines can tighter ones save at most. */
const MOST_SAVED = 2;
/** Of its width: how far a heading may reach into the margin. */
const MOST_INTO_MARGIN = 0.04;

/** `soft` tells which of the old lines end softly. */
export function fitParagraph(
  model: PageModel,
  paragraphs: readonly PageParagraph[],
  edit: TextEdit,
  paragraph: PageParagraph,
  lines: readonly OldLine[],
  soft: readonly boolean[],
  letters: readonly SetLetter[],
  writing: Pick<Column, 'spaceWidth' | 'isDividedWord'>,
): FittedParagraph {
  const { growth, width, alignment, leading } = edit;
  const basis = layoutBasis(model);
  const { size } = paragraph.dominantStyle;
  const [frameLeft, , frameRight] = paragraph.layoutBBox;
  const { widthOf: roomOf, ...column } = lineRoom(paragraph, paragraphs, basis.userToLayout);
  // Lines that happen to be of one length were not stretched to it.
  const isBlock = column.isBlock && soft.includes(true);
  const side = growthAnchor(alignment ?? paragraph.alignment, paragraph.direction);
  const { from, to, left, right, textRight = Infinity } = growth ?? growthFrame(model, paragraphs, paragraph);
  const clear = Math.min(right, textRight - KEPT_CLEAR * size);
  const middle = (from + to) / 2;
  const roomToGrow = { left: clear - from, right: to - left, centre: 2 * Math.min(middle - left, clear - middle) }[side];
  // A line between two breaks that are meant has no text to flow into, as in an address.
  const standsAlone = (index: number) => !isBlock && !soft[index - 1] && !soft[index];
  const isAsked = width !== undefined || (alignment !== undefined && lines.length > 1);
  const setting: Column = {
    lines,
    rooms: paragraph.lines.map((line, index) => (standsAlone(index) ? Math.max(roomToGrow, roomOf(line)) : roomOf(line))),
    frame: isAsked ? { left: frameLeft, width: width ?? frameRight - frameLeft } : undefined,
    wasStretched: isBlock,
    isBlock: alignment ? alignment === 'justified' : isBlock,
    side,
    size,
    leading: leading ?? paragraph.leading,
    keepsSteps: leading === undefined,
    ...writing,
  };
  const relaxed = flowLines(letters, setting, NO_STRAIN);
  const overflows = (flow: Flow) => flow.lines.some(line => line.overflows);
  const meetsOthers = ({ lines: flown }: Flow) => {
    const { baseline } = flown.at(-1)!;
    const sides: [number, number] = [Math.min(...flown.map(line => line.left)), Math.max(...flown.map(line => line.right))];
    const isLower = baseline > lines.at(-1)!.baseline + 0.5;
    return isLower && standsBelow(model, paragraph, paragraph.layoutBBox[3], sides, baseline, baseline + 0.25 * size);
  };
  // Beside other text stands a cell or a label, which only looks as if it had room below.
  const isInRow = growth !== undefined && Number.isFinite(textRight);
  const isTight = overflows(relaxed) || (relaxed.added > 0 && (isInRow || meetsOthers(relaxed)));
  if (!isAsked && relaxed.added <= MOST_SAVED && (isTight || (relaxed.added > 0 && !isBlock))) {
    const free = right - (growth ? clear : to);
    const most = Math.max(0, Math.min(MOST_REACH * Math.max(...setting.rooms), MOST_OF_FREE_SPACE * free));
    const margin = isInRow ? 0 : Math.min(MOST_INTO_MARGIN * (to - from), Math.max(0, basis.width - right) / 2);
    const reach = growth ? free + margin : isBlock ? 0 : most;
    const steps = growth ? TIGHTER_FOR_ONE_LINE : TIGHTER;
    for (const tighter of isTight ? steps : HARDLY_TIGHTER) {
      const flow = flowLines(letters, setting, { reach, ...tighter });
      if (flow.added === 0 && !overflows(flow)) return { flow, collides: meetsOthers(flow) };
    }
  }
  return { flow: relaxed, collides: overflows(relaxed) || meetsOthers(relaxed) };
}
