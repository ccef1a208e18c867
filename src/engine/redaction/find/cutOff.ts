// Finds words of which an edge or a clip shows only a part, as a narrow cell does with a long name.
import { destroyAfter } from '../../../mupdf/destroyAfter';
import type { TextLine } from '../../../shared/operations/core';
import { CONTENT_TEXT, sightOf } from '../../sight/shownText';
import type { ReadPage } from '../../document/readings';
import { ALL_LETTERS, lettersOf } from '../allLetters';
import { linesOutOfSight } from '../linesOutOfSight';
import { charsWithin, isBlank } from '../textLines';
import type { LineMatch } from './acrossLines';
import type { PageSearch } from './compileSpec';

/** The lines are others than the page's, and each match is the part that is seen. */
export function findCutOff({ pdf, index, read }: ReadPage, search: PageSearch): { lines: TextLine[]; matches: LineMatch[] } {
  const letters = lettersOf(
    read(CONTENT_TEXT)
      .lines.map(({ text }) => text)
      .join(''),
  );
  if (read(ALL_LETTERS).words.replaceAll(' ', '').length <= letters.length) return { lines: [], matches: [] };
  const { lines, isUnseen } = destroyAfter(pdf.loadPage(index), page => linesOutOfSight(page, sightOf({ pdf, index, read })));
  const matches = search(lines).flatMap(match => {
    const { chars } = lines[match.line]!;
    const found = charsWithin({ chars }, match.start, match.end);
    const seen = found.filter(char => !isBlank(char.c) && !isUnseen(char));
    if (!seen.length || !found.some(isUnseen)) return [];
    const lengthBefore = (at: number) => chars.slice(0, at).reduce((sum, { c }) => sum + c.length, 0);
    const [first, last] = [chars.indexOf(seen[0]!), chars.indexOf(seen.at(-1)!)];
    return [{ ...match, start: lengthBefore(first), end: lengthBefore(last + 1) }];
  });
  return { lines, matches };
}
