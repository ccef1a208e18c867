// The editor sends a paragraph's old line ends as line breaks. These rules keep such lines looking as they did.
import { commonMargin, isKeptLine } from './lineFitting';
import type { Matrix } from '../../base/geometry';
import type { PageParagraph } from '../../paragraphs/runs';
import { withoutTrailingSpace } from './breakLines';
import { lineEnds } from '../../paragraphs/growthRoom';

/** The lines of the text that the edit has left alone or only corrected: the end of each, by its start. */
export function keptLinesOf(paragraph: PageParagraph, text: string): Map<number, number> {
  const oldLines = paragraph.lines.map(line => line.text.trim());
  const lines = [...text.matchAll(/^.+$/gm)];
  const kept = lines.filter(([line], place) => isKeptLine(line.trim(), place, oldLines));
  return new Map(kept.map(({ 0: line, index }) => [index, withoutTrailingSpace(text, index, index + line.length)]));
}

/** What `measure` answers for each line of the text, by the line's start. */
export function byLineStart<Value>(text: string, measure: (lines: string[]) => Value[]): Map<number, Value> {
  const starts = [0, ...Array.from(text.matchAll(/\n/g), ({ index }) => index + 1)];
  return new Map(measure(text.split('\n')).map((value, place) => [starts[place]!, value]));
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
  return commonMargin(margins, dominantStyle.size);
}
