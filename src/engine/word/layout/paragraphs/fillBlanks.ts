// Writes what was typed on a blank of underscores or dots into that line. Apart, it would be set below it.
import type { WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { overlapX, width } from '../../measures/boxes';
import { isNear } from '../../measures/numbers';
import { runsOf } from '../../measures/texts';
import { isPlainText } from './lineMeasures';
import { runsWithin } from './runCuts';

const BLANK = /^[\s_.…]*$/;
const HAS_BLANK = /[_.…]{3}/;

/** Changes the lines that take a value, and answers the values that found none. */
export function fillBlanks(values: WordParagraph[], paragraphs: WordParagraph[]): WordParagraph[] {
  const blanks = paragraphs
    .filter(isPlainText)
    .flatMap(({ lines }) => lines)
    .filter(({ rtl, runs }) => !rtl && runs.some(({ text }) => HAS_BLANK.test(text)));
  return values.filter(value => !blanks.some(line => liesOn(value, line) && fill(line, value)));
}

function liesOn({ lines, size, bbox }: WordParagraph, line: WordLine): boolean {
  return (
    lines.length === 1 && isNear(lines[0]!.baseline, line.baseline, 0.7 * size) && overlapX(bbox, line.bbox) > width(bbox) / 2
  );
}

function fill(line: WordLine, value: WordParagraph): boolean {
  const covered = runsWithin(line, value.bbox[0], value.bbox[2]);
  if (!covered.length || !covered.every(({ text }) => BLANK.test(text))) return false;
  const written = runsOf(value).map(run => ({ ...run, underline: true }));
  line.runs.splice(line.runs.indexOf(covered[0]!), covered.length, ...written);
  return true;
}
