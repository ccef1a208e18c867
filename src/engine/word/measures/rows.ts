// What makes a row, whoever asks: entries that stand level, that are short, and that keep their distance.
import type { WordLine } from '../../../shared/word/pageLayout';
import { isNear } from '../../base/numbers';
import { lineText, wordCount } from './texts';

/** In text sizes, three usual spaces: the least room between two figures, or between columns that all lines nearby keep to. */
export const NARROWEST_GUTTER = 0.8;
/** In words for each line, as of "very good" or "12 March": a column of running text has more. */
const SHORT_ENTRY = 2.5;

/** Entries of one row may differ by so much: letters of another script or size stand a little higher or lower in their cells. */
export const standLevel = (baseline: number, other: number, size: number) => isNear(baseline, other, Math.max(2, 0.2 * size));

export const areShortEntries = (lines: readonly WordLine[]) =>
  wordCount(lines.map(lineText).join(' ')) <= SHORT_ENTRY * lines.length;
