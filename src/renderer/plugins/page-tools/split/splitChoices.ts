// From what is chosen and typed in "Split document" to the request for the engine.
import { MOST_FILES } from '../../../../shared/limits';
import type { SplitMode, SplitOptions, SplitPart } from '../../../../shared/operations/pages';
import { parsePageRange } from '../../../../shared/pages/pageRange';
import { rangeError } from '../../../services/pages/pageTexts';
import { wholeNumber } from '../parts/typedNumbers';

const USUAL_PAGES_PER_FILE = 10;
/**
 * Also the lower bound of the dialog's field. It comes to 10,486 bytes.
 */
export const LEAST_MEGABYTES = 0.01;

/** The texts as typed. */
export interface SplitChoices {
  mode: SplitMode;
  every: string;
  megabytes: string;
  before: string;
  pattern: string;
}

/**
 * From two pages on, the start gives at least two files: 7 pages start at 4 per file, 10 at 5, and
 * 11 at 10.
 */
export function startingChoices(pageCount: number): SplitChoices {
  const every = pageCount > USUAL_PAGES_PER_FILE ? USUAL_PAGES_PER_FILE : Math.ceil(pageCount / 2);
  return { mode: 'every', every: String(every), megabytes: '5', before: '', pattern: '' };
}

export function inputProblem({ mode, every, megabytes, before }: SplitChoices, pageCount: number): string | null {
  if (pageCount < 2) return 'This document has only one page, so there is nothing to split.';
  if (mode === 'every' && !wholeNumber(every, 1)) return 'Enter a whole number of pages.';
  // Negated so that NaN from a text that is no number fails too. An empty text counts as 0 and
  // fails as well.
  if (mode === 'size' && !(Number(megabytes) >= LEAST_MEGABYTES)) return 'Enter a size in MB.';
  // Blank is checked apart, because as a range it means all pages and is no error.
  if (mode === 'before' && (!before.trim() || rangeError(before, pageCount))) return 'Enter page numbers like 5, 12, 30.';
  return null;
}

/** For choices without a problem. */
export function splitRule(choices: SplitChoices, pageCount: number): Omit<SplitOptions, 'docId' | 'baseName'> {
  const { mode } = choices;
  // A pattern of spaces only counts as none.
  const common = { mode, pattern: choices.pattern.trim() || undefined };
  if (mode === 'every') return { ...common, every: Number(choices.every) };
  if (mode === 'size') return { ...common, maxBytes: Math.round(Number(choices.megabytes) * 2 ** 20) };
  // Parsing gives 0-based indices and the request takes page numbers: "5, 12" becomes [4, 11] and
  // then [5, 12].
  if (mode === 'before') return { ...common, before: parsePageRange(choices.before, pageCount).map(index => index + 1) };
  return common;
}

/**
 * Judges the plan and not the input, since the number of files is known only once the parts have
 * come.
 */
export function planProblem(parts: SplitPart[]): string | null {
  if (parts.length < 2) return 'This would make only one file. Choose smaller parts.';
  if (parts.length > MOST_FILES) return `This would make more than ${MOST_FILES.toLocaleString()} files. Choose larger parts.`;
  return null;
}
