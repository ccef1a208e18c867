// The editor sends a paragraph's old line ends as line breaks. These rules keep such lines looking as they did.
import { commonMargin, isKeptLine, keptIndents } from '../../../shared/text/lineFitting';
import type { Matrix } from '../../base/geometry';
import type { PageParagraph } from '../paragraphs/runs';
import { withoutTrailingSpace } from './breakLines';
import { lineEnds } from './growthRoom';

/** The lines of the text that the edit has left alone or only corrected: the end of each, by its start. */
export function keptLinesOf(paragraph: PageParagraph, text: string): Map<number, number> {
  const oldLines = paragraph.lines.map(line => line.text.trim());
  const lines = [...text.matchAll(/^.+$/gm)];
  const kept = lines.filter(([line], place) => isKeptLine(line.trim(), place, oldLines));
  return new Map(kept.map(({ 0: line, index }) => [index, withoutTrailingSpace(text, index, index + line.length)]));
}

/** The indents that the text's lines take over from the old ones, by the start of each line. */
export function indentsOf(paragraph: PageParagraph, text: string): Map<number, number | undefined> {
  const lines = [...text.matchAll(/^.+$/gm)];
  const indents = keptIndents(
    paragraph,
    lines.map(([line]) => line),
  );
  return new Map(lines.map(({ index }, place) => [index, indents[place]]));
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
