// Writes the blanks between East Asian letters that stand wide apart, as between the parts of a date to fill in. These letters need no
// blanks to part their words, so the text has none where they aren't drawn, or one, however wide the gap is.
import { IDEOGRAPH } from '../../../../shared/text/softEnds';
import type { WordLine, WordRun } from '../../../../shared/word/pageLayout';
import { UNDRAWN_IDEOGRAPHIC_SPACE } from '../../scan/readParagraph';

/** As wide as a letter. */
const BLANK = '\u3000';

export const withWideBlanks = (line: WordLine): WordLine => ({ ...line, runs: line.runs.map(withBlanks) });

function withBlanks(run: WordRun): WordRun {
  const { text, xs, size, pitch } = run;
  if (pitch || xs?.length !== text.length || !IDEOGRAPH.test(text)) return run;
  const isLetter = (letter = '') => IDEOGRAPH.test(letter) && letter.trim() !== '';
  /** What stands for a letter and the gap behind it, or for a blank. */
  const written = (letter: string, at: number) => {
    const [before, next, end] = [text[at - 1], text[at + 1], xs[at + 1]];
    if (end === undefined || !isLetter(next)) return letter;
    const across = (end - xs[at]!) / size;
    if (isLetter(letter) && across >= 1 + UNDRAWN_IDEOGRAPHIC_SPACE) return letter + BLANK.repeat(Math.round(across - 1));
    return letter === ' ' && isLetter(before) && across >= 1.5 ? BLANK.repeat(Math.round(across)) : letter;
  };
  const pieces = text.split('').map(written);
  if (pieces.join('') === text) return run;
  return {
    ...run,
    text: pieces.join(''),
    xs: pieces.flatMap((piece, at) => Array.from(piece, (_, index) => xs[at]! + index * size)),
  };
}
