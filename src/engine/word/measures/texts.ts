// Questions about the text of runs, lines and paragraphs.
import type { WordLine, WordParagraph, WordRun } from '../../../shared/word/pageLayout';

/** How high capitals are, in text sizes. */
export const CAPITAL = 0.7;
/** Square letters, between any two of which a line may break. */
export const CJK = /[\u2e80-\u9fff\uac00-\ud7af\uf900-\ufaff\uff00-\uffef]/;
export const LETTER_OR_DIGIT = /[\p{L}\p{N}]/u;
/** Latin, Arabic-Indic or Extended Arabic-Indic. */
export const DIGIT = '[0-9\u0660-\u0669\u06f0-\u06f9]';
/** Amounts, dates and the like. */
export const FIGURES = /^[\d\s.,:%£$€¥₹₪+\-\u2212\u2013()]+$/;
export const ENDS_IN_HYPHEN = /[-\u2010\u00ad]$/;

export const lineText = (line: WordLine) => line.runs.map(run => run.text).join('');
export const paragraphText = ({ lines }: WordParagraph) => lines.map(lineText).join(' ');
export const runsOf = ({ lines }: Pick<WordParagraph, 'lines'>) => lines.flatMap(line => line.runs);
export const hasInk = (run: Pick<WordRun, 'text'>) => /\S/.test(run.text);
export const hasLetters = (run: WordRun) => LETTER_OR_DIGIT.test(run.text);
export const isFigure = (text: string) => FIGURES.test(text) && /\d/.test(text);
export const inkCount = (text: string) => text.replace(/\s/g, '').length;
export const wordCount = (text: string) => text.split(/\s+/).filter(piece => LETTER_OR_DIGIT.test(piece)).length;
export const wordsIn = (paragraph: WordParagraph) => wordCount(paragraphText(paragraph));

/** The number that digits of any of the three sets write. In each, the last four bits are the digit's value. */
export function toNumber(digits: string): number {
  return Number([...digits].map(digit => digit.charCodeAt(0) & 0xf).join(''));
}

export function withSpaceBehind(run: WordRun): WordRun {
  return { ...run, text: `${run.text} `, xs: run.xs && [...run.xs, run.x1] };
}

/** A tab in the look of the run that follows it. */
export function tabBefore(run: WordRun): WordRun {
  return {
    ...run,
    text: '\t',
    x1: run.x0,
    xs: undefined,
    underline: undefined,
    link: undefined,
    field: undefined,
    shows: undefined,
  };
}
