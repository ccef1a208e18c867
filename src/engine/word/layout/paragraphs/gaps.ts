// Keeps words where they stand that are far apart on one line, as the heads over the times of a timetable. With mere spaces between
// them they would come to stand over others.
import type { WordLine, WordParagraph, WordRun, WordTable } from '../../../../shared/word/pageLayout';
import { neighbours } from '../../../base/groups';
import { isNear, median } from '../../../base/numbers';
import { withParagraphs } from '../../measures/blocks';
import { CJK, lineText, tabBefore } from '../../measures/texts';
import { isPlainText } from './lineMeasures';
import { piecesOf, wordsOf } from './runCuts';

/** In text sizes: two of Word's own spaces are narrower, and so is one of a typewriter. */
const WIDEST_SPACE = 0.61;
const UNUSUAL = 2;
/** In text sizes. */
const SAME_PITCH = 0.01;
/** Dots that lead to a number, or a line to write on. */
const IS_LEADER = /^[.·…_]+$/;

/** Whether what lies between two words keeps them apart, however narrow it is. */
export type IsGap = (before: PlacedWord, word: PlacedWord) => boolean;
type PlacedWord = Pick<WordRun, 'text' | 'x0' | 'x1' | 'size'>;

/** The middles of the wide spaces, and of those that `isGap` names. */
export function gapsIn(line: WordLine, isGap: IsGap = () => false): number[] {
  if (line.rtl) return [];
  const words = line.runs.flatMap(run => wordsOf(run).map(word => ({ ...word, size: run.size })));
  const pairs = neighbours(words);
  const gapOf = ([before, word]: [PlacedWord, PlacedWord]) => (word.x0 - before.x1) / Math.min(before.size, word.size);
  const usual = median(pairs.map(gapOf));
  // The spaces of a typewriter and of a recognised scan are wide here and there.
  const least = usual > WIDEST_SPACE ? WIDEST_SPACE : Math.max(WIDEST_SPACE, UNUSUAL * usual);
  return pairs.flatMap(([before, word]) => {
    const isWide = gapOf([before, word]) > least && !isTypedBlank(before, word);
    return !IS_LEADER.test(word.text) && (isWide || isGap(before, word)) ? (before.x1 + word.x0) / 2 : [];
  });
}

/** As wide as each letter around it, however wide those of the font are. */
function isTypedBlank(before: PlacedWord, word: PlacedWord): boolean {
  const gap = word.x0 - before.x1;
  return [before, word].every(({ text, x0, x1, size }) => isNear((x1 - x0) / text.length, gap, SAME_PITCH * size));
}

/** With tabs in place of the wide spaces of a single line. */
export function withGapsKept(paragraph: WordParagraph): WordParagraph {
  const { lines, rtl, tabs, marker, align } = paragraph;
  const [line, ...more] = lines;
  if (!line || more.length || rtl || tabs || marker || align === 'right' || line.softEnd || !isPlainText(paragraph))
    return paragraph;
  const [first, ...later] = piecesOf(line, gapsIn(line));
  // The letters of a spread title are no words. Signs, such as a box to tick, belong to what follows, and Chinese blanks are wide.
  const isWords = (piece: WordLine) => /[\p{L}\p{N}]\S*[\p{L}\p{N}]/u.test(lineText(piece)) && !CJK.test(lineText(piece));
  const areNumbers = (piece: WordLine) => /^[\d\s]+$/.test(lineText(piece));
  const isKept = later.length > 0 && ([first!, ...later].every(isWords) || [first!, ...later].every(areNumbers));
  return isKept ? withTabsBetween([first!, ...later], paragraph) : paragraph;
}

/** The pieces are those of its only line. */
export function withTabsBetween([first, ...later]: WordLine[], paragraph: WordParagraph): WordParagraph {
  const runs = [...first!.runs, ...later.flatMap(piece => [tabBefore(piece.runs[0]!), ...piece.runs])];
  const stops = later.map(({ bbox }) => ({ x: bbox[0], align: 'left' as const }));
  return { ...paragraph, lines: [{ ...paragraph.lines[0]!, runs }], align: 'left', tabs: stops, numberStop: undefined };
}

export const withGapsInCells = (table: WordTable): WordTable => ({
  ...table,
  cells: table.cells.map(cell => ({ ...cell, blocks: withParagraphs(cell.blocks, withGapsKept) })),
});
