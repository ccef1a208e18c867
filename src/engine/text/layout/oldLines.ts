// The editor sends a paragraph's old line ends as line breaks. These rules keep such lines looking as they did.
import type { Matrix } from '../../base/geometry';
import { commonEnds } from '../commonEnds';
import type { PageParagraph } from '../paragraphs/runs';
import { withoutTrailingSpace } from './breakLines';
import { lineEnds } from './growthRoom';

/** A line that has gained no more letters than this was corrected, not extended. */
const CORRECTION = 2;

/** The lines of the text that the edit has left alone or only corrected: the end of each, by its start. */
export function keptLinesOf(paragraph: PageParagraph, text: string): Map<number, number> {
  const oldLines = paragraph.lines.map(line => line.text.trim());
  const lines = [...text.matchAll(/^.+$/gm)];
  const isCorrected = (line: string, old = '') => {
    const { prefix, suffix } = commonEnds(old, line);
    return line.length <= old.length + CORRECTION && prefix + suffix >= old.length / 2;
  };
  const kept = lines.filter(([line], place) => oldLines.includes(line.trim()) || isCorrected(line.trim(), oldLines[place]));
  return new Map(kept.map(({ 0: line, index }) => [index, withoutTrailingSpace(text, index, index + line.length)]));
}

/**
 * How far inside its frame the lines of a block of text end, when nearly all but the last end at the same place.
 * Nothing for ragged text.
 */
export function flushMargin(
  { lines, layoutBBox, direction, dominantStyle }: PageParagraph,
  userToLayout: Matrix,
): number | undefined {
  const margins = lines.slice(0, -1).map(line => {
    const [left, right] = lineEnds(line, userToLayout);
    return direction === 'rtl' ? left - layoutBBox[0] : layoutBBox[2] - right;
  });
  const middle = margins.toSorted((a, b) => a - b)[margins.length >> 1] ?? 0;
  const flush = margins.filter(margin => Math.abs(margin - middle) <= 0.5).length;
  return flush >= 2 && flush >= 0.75 * margins.length && middle <= dominantStyle.size ? middle : undefined;
}
