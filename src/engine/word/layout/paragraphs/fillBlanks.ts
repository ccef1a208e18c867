// Writes what was typed on a blank of underscores or dots into that line. Apart, it would be set below it.
import type { WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { overlapX, width } from '../../../base/boxes';
import { isNear } from '../../../base/numbers';
import { runsOf } from '../../measures/texts';
import { isPlainText, withLines } from './lineMeasures';
import { cutAround } from './runCuts';

const BLANK = /^[\s_.…]*$/;
const HAS_BLANK = /[_.…]{3}/;

/** The paragraphs with the values on their blanks, and the values that found none. */
export function fillBlanks(
  values: WordParagraph[],
  paragraphs: WordParagraph[],
): { filled: WordParagraph[]; others: WordParagraph[] } {
  const hasBlank = ({ rtl, runs }: WordLine) => !rtl && runs.some(({ text }) => HAS_BLANK.test(text));
  const blanks = paragraphs.filter(isPlainText).flatMap(({ lines }) => lines.filter(hasBlank));
  /** Several values may stand on one line. */
  const written = new Map(blanks.map(blank => [blank, blank]));
  const others = values.filter(value => {
    for (const [blank, line] of written) {
      const filled = liesOn(value, line) && withValue(line, value);
      if (filled) {
        written.set(blank, filled);
        return false;
      }
    }
    return true;
  });
  return { filled: paragraphs.map(paragraph => withLines(paragraph, line => written.get(line) ?? line)), others };
}

function liesOn({ lines, size, bbox }: WordParagraph, line: WordLine): boolean {
  return (
    lines.length === 1 && isNear(lines[0]!.baseline, line.baseline, 0.7 * size) && overlapX(bbox, line.bbox) > width(bbox) / 2
  );
}

/** Nothing where words stand in its place. */
function withValue(line: WordLine, value: WordParagraph): WordLine | undefined {
  const { cut, within } = cutAround(line, value.bbox[0], value.bbox[2]);
  if (!within.length || !within.every(({ text }) => BLANK.test(text))) return undefined;
  const written = runsOf(value).map(run => ({ ...run, underline: true }));
  return { ...cut, runs: cut.runs.toSpliced(cut.runs.indexOf(within[0]!), within.length, ...written) };
}
