// Lets text run on around a box that stands at its side, as around a picture. In one row of a table, neither could break.
import type { WordParagraph, WordTable } from '../../../shared/word/pageLayout';
import { boxAround, byTop, overlapX, overlapY } from '../../base/boxes';
import { isRunningText } from './arrange';
import type { FloatingBlock } from './bands';

const FEWEST_LINES = 4;
/** In text sizes: how far from the text's edge a box still stands at its side. */
const EDGE = 2;

/** Takes such boxes out of the tables. */
export function boxesBesideText(
  tables: WordTable[],
  flow: WordParagraph[],
  body: number,
): { rest: WordTable[]; floats: FloatingBlock[] } {
  const text = flow.filter(({ lines, turned }) => lines.length > 0 && !turned);
  if (!text.length) return { rest: tables, floats: [] };
  const [left, , right] = boxAround([...text, ...tables]);

  const floats = tables.flatMap((table): FloatingBlock[] => {
    const { bbox, cells } = table;
    const isAtSide = bbox[2] > right - EDGE * body || bbox[0] < left + EDGE * body;
    if (cells.length > 1 || !isAtSide) return [];
    const beside = text.filter(other => overlapY(other.bbox, bbox) > 0 && !overlapX(other.lines[0]!.bbox, bbox)).sort(byTop);
    const lines = beside.flatMap(paragraph => paragraph.lines).filter(line => overlapY(line.bbox, bbox) > 0);
    const isRunning = beside.some(isRunningText) && lines.length >= FEWEST_LINES;
    const isCrossed = text.some(other =>
      other.lines.some(line => overlapX(line.bbox, bbox) > 1 && overlapY(line.bbox, bbox) > 1),
    );
    const stacked = tables.some(other => other !== table && overlapY(other.bbox, bbox) > 0);
    const standsInRow = beside.some(a => beside.some(b => overlapY(a.bbox, b.bbox) > 1 && !overlapX(a.bbox, b.bbox)));
    return isRunning && !isCrossed && !stacked && !standsInRow
      ? [{ block: { ...table, float: true }, anchor: beside[0]!.id }]
      : [];
  });
  const taken = new Set(floats.map(({ block }) => block.id));
  return { rest: tables.filter(({ id }) => !taken.has(id)), floats };
}
