// A last look at a page's layout: whether each of its lines can still be read as the page has it. It only tells.
import type { PageLayout } from '../../../shared/word/pageLayout';
import { expand } from '../../base/geometry';
import { blocksOf, formulasOf, noteParagraphsOf, paragraphsOf, picturesIn, withMarkerAsText } from '../measures/blocks';
import { meet, overlapX } from '../../base/boxes';
import { stretches } from '../../base/groups';
import { lineText } from '../measures/texts';
import type { ReadLetter } from '../scan/primitives';

/** What changes the sense of a line when it is lost. Leaders, bullets and boxes are written anew. */
const TELLING = /[\p{L}\p{N}+=<>≤≥≠±×÷√%]/gu;
/** Between two signs of a line: raised marks are lines of their own to the PDF library, and stand in their words in Word. */
const MOST_BETWEEN = 3;
/** In text sizes: what stands further apart, also with dots between, may be in two cells. */
const APART = 1.6;

/** Counts the lines that may read otherwise. */
export function linesReadOtherwise(page: PageLayout, lines: ReadLetter[][]): number {
  const written = tellingOf(
    [...paragraphsOf(page), ...noteParagraphsOf(page)]
      .flatMap(paragraph => withMarkerAsText(paragraph).lines.map(lineText))
      .join(''),
  );
  const drawn = [
    ...picturesIn(blocksOf(page)),
    ...formulasOf(page),
    ...(page.overlays ?? []),
    ...(page.ground ?? []).filter(({ drawing }) => drawing),
  ];
  // The signs of roots and brackets hang below the place that their font gives them.
  const isDrawn = (letter: ReadLetter) => drawn.some(({ bbox }) => meet(bbox, letter.bbox));

  const isWritten = (letters: ReadLetter[]) => standsIn(written, tellingOf(letters.map(({ text }) => text).join('')));
  const cellsOf = (line: ReadLetter[]) =>
    stretches(line, ({ bbox, size }, cell) => overlapX(expand(bbox, APART * size), cell.at(-1)!.bbox) > 0);
  const isKept = (line: ReadLetter[]) => isWritten(line) || cellsOf(line).every(isWritten);
  const telling = lines.map(line => line.filter(({ text }) => tellingOf(text).length > 0));
  return telling.filter(line => !isKept(line) && !isKept(line.filter(letter => !isDrawn(letter)))).length;
}

/** Without accents, which may be signs of their own. The PDF library reads "≅" as it is drawn: as "∼" over "=". */
const tellingOf = (text: string) => text.normalize('NFKD').replaceAll('≅', '=').match(TELLING) ?? [];

/** In order, and nearly without other signs between. */
function standsIn(written: string[], line: string[]): boolean {
  let reached: number[] | undefined;
  for (const sign of line) {
    const next = new Set<number>();
    if (!reached) written.forEach((other, at) => other === sign && next.add(at));
    for (const from of reached ?? [])
      for (let at = from + 1; at <= from + 1 + MOST_BETWEEN; at++) if (written[at] === sign) next.add(at);
    if (!next.size) return false;
    reached = [...next];
  }
  return true;
}
