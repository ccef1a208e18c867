// Joins lines into the blocks that become paragraphs: by size, spacing, indent and look.
import type { Line } from './lines';
import { isListStart } from './listMarkers';
import { lookChanges } from './looks';
import { drawnLeading } from './runs';

/** From top to bottom; never empty. */
export type Block = Line[];
/** Whether something stands between two lines that would otherwise join. */
export type AreDivided = (above: Line, below: Line) => boolean;

/** In leadings: a longer step ends a paragraph. */
const LONGEST_STEP = 1.6;
const MOST_OPEN = 64;

/** The lines must be sorted by baseline. The blocks come in the order in which they began. */
export function blocksOf(lines: readonly Line[], areDivided: AreDivided = () => false): Block[] {
  const blocks: Block[] = [];
  const boxes = new Map<string, Block>();
  let open: Block[] = [];
  for (const line of lines) {
    if (open.length > MOST_OPEN) open = open.filter(block => isInReach(block.at(-1)!, line));
    const takesLine = (block: Block) => continues(block, line) && !areDivided(block.at(-1)!, line);
    const continued = line.boxTag ? boxes.get(line.boxTag) : open.findLast(takesLine);
    if (continued) {
      continued.push(line);
      continue;
    }
    const block = [line];
    blocks.push(block);
    if (line.boxTag) boxes.set(line.boxTag, block);
    else open.push(block);
  }
  return blocks.flatMap(block => (block[0]!.boxTag ? [block] : cutAtHeadings(block)));
}

/** The mean step between the baselines of at least two lines. */
export function meanStep(lines: readonly Line[]): number {
  return (lines.at(-1)!.baseline - lines[0]!.baseline) / (lines.length - 1);
}

function continues(block: Block, line: Line): boolean {
  const last = block.at(-1)!;
  return !line.role && last.role !== 'bullet' && canJoin(last, line) && !startsNewBlock(block, line);
}

function isInReach({ baseline, wordRun }: Line, next: Line): boolean {
  return next.baseline - baseline <= LONGEST_STEP * Math.min(drawnLeading(wordRun), 2.5 * wordRun.userSize);
}

function canJoin(previous: Line, next: Line): boolean {
  const size = previous.wordRun.userSize;
  if (Math.abs(next.wordRun.userSize - size) > 0.15 * size || previous.direction !== next.direction) return false;
  if (next.baseline - previous.baseline <= 0.3 * size || !isInReach(previous, next)) return false;
  const [left, , right] = previous.box;
  const [nextLeft, , nextRight] = next.box;
  const overlap = Math.min(right, nextRight) - Math.max(left, nextLeft);
  if (overlap < 0.25 * Math.min(right - left, nextRight - nextLeft)) return false;
  const indent = previous.direction === 'rtl' ? right - nextRight : nextLeft - left;
  return Math.abs(indent) <= (isListStart(previous.text) ? 2 : 1.2) * size;
}

const isUneven = (step: number, leading: number) => Math.abs(step - leading) > 0.12 * leading;

function startsNewBlock(block: Block, next: Line): boolean {
  const previous = block.at(-1)!;
  const changes = lookChanges(previous.look, next.look);
  if (changes > 1) return true;
  if (block.length === 1) return false;
  const step = next.baseline - previous.baseline;
  return step > LONGEST_STEP * meanStep(block) || (changes === 1 && isUneven(step, meanStep(block)));
}

/** A heading of one line is joined before the step of the text below it is known. */
function cutAtHeadings(block: Block): Block[] {
  const pieces: Block[] = [];
  let rest = block;
  for (let cut = headingCut(rest); cut > 0; cut = headingCut(rest)) {
    pieces.push(rest.slice(0, cut));
    rest = rest.slice(cut);
  }
  return [...pieces, rest];
}

function headingCut(lines: Block): number {
  return lines.findIndex((line, index) => {
    const above = lines[index - 1];
    if (!above || lookChanges(above.look, line.look) !== 1) return false;
    let end = index + 1;
    while (end < lines.length && lookChanges(line.look, lines[end]!.look) === 0) end++;
    return end - index > 1 && isUneven(line.baseline - above.baseline, meanStep(lines.slice(index, end)));
  });
}
