// How text that we wrote ourselves is told from a page's own.
import type { ParagraphRun } from './paragraphs';

/** With 32 hexadecimal digits behind it, the tag of the marked content around a text box. */
export const TEXT_BOX_PREFIX = 'PellixTextBox_';

/** A font without italic letters is slanted by 12 degrees. */
export const simulatedItalicShear = Math.tan(Math.PI / 15);

export function boxTagOf({ markedContent }: Pick<ParagraphRun, 'markedContent'>): string | undefined {
  return markedContent.find(tag => tag.startsWith(TEXT_BOX_PREFIX));
}

/** The slant is measured against the run's own baseline, so it is found on a turned page too. */
export function hasSimulatedItalic(run: Pick<ParagraphRun, 'markedContent' | 'textMatrix'>): boolean {
  const [a, b, c, d] = run.textMatrix;
  const slant = (a * c + b * d) / (a * d - b * c);
  return boxTagOf(run) !== undefined && Math.abs(slant - simulatedItalicShear) < 1e-4;
}
