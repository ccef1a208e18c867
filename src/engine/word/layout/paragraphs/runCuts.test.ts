/*
 * Checks that cutting a line drops the blanks at the cut and at the line's end.
 */
import { expect, test } from 'vitest';
import type { WordLine, WordRun } from '../../../../shared/word/pageLayout';
import { lineText } from '../../measures/texts';
import { wordFont } from '../../scan/wordFonts';
import { piecesOf } from './runCuts';

test('the pieces of a line keep the spaces between their words, and none around them', () => {
  const look = { ...wordFont(), size: 10, bold: false, italic: false, color: [0, 0, 0], rtl: false } satisfies Partial<WordRun>;
  // One run per character, each 10 wide: the 1 at index 8 covers 80 to 90, and the cut at 75 falls
  // in the second blank before it.
  const runs = [...'27 Sum  1 '].map((text, index): WordRun => ({ ...look, text, x0: 10 * index, x1: 10 * index + 10 }));
  const line: WordLine = { bbox: [0, 0, 100, 10], baseline: 8, runs, rtl: false };
  expect(piecesOf(line, [75]).map(piece => [lineText(piece), piece.bbox[0], piece.bbox[2]])).toEqual([
    ['27 Sum', 0, 60],
    ['1', 80, 90],
  ]);
});
