// Names for each family that does not come with Word one that does, and whose letters are as wide as those on the pages.
// Word would choose one that it has, whose wider letters push the text from page to page.
import type { FontKind, PageLayout, WordRun } from '../../../shared/word/pageLayout';
import { groupBy } from '../../base/groups';
import { best, sum } from '../../base/numbers';
import { paragraphsOf } from '../measures/blocks';
import { inkCount, runsOf } from '../measures/texts';
import { wordFont, type WordFont } from '../scan/wordFonts';
import { LetterWidths } from './LetterWidths';

const STAND_INS: Record<FontKind, string[]> = {
  sans: ['Arial', 'Calibri'],
  serif: ['Times New Roman', 'Cambria'],
  fixed: ['Courier New'],
};
/** Latin, Greek and Cyrillic. Fonts for other scripts, and for signs, have no stand-in. */
const USUAL = /[\0-\u052f\u1e00-\u1fff\u2010-\u2044\u20ac\ufb00-\ufb06]/g;
const MOST_WORDS = 2000;

interface MeasuredWord {
  text: string;
  run: WordRun;
  width: number;
}

/** Changes the pages. */
export async function nameStandIns(pages: PageLayout[]): Promise<void> {
  const paragraphs = pages.flatMap(paragraphsOf);
  const foreign = paragraphs.flatMap(runsOf).filter(({ kind }) => kind);
  const chosen = new Map<string, WordFont>();
  for (const runs of groupBy(foreign, ({ font }) => font)) {
    const texts = runs.map(({ text }) => text).join('');
    const isUsual = 2 * inkCount(texts.match(USUAL)?.join('') ?? '') > inkCount(texts);
    if (isUsual) chosen.set(runs[0]!.font, await standInFor(runs));
  }
  for (const look of [...paragraphs, ...foreign]) {
    const standIn = look.kind && chosen.get(look.font);
    if (standIn) Object.assign(look, standIn);
    delete look.kind;
  }
}

async function standInFor(runs: WordRun[]): Promise<WordFont> {
  const words = runs.flatMap(wordsOf).slice(0, MOST_WORDS);
  const kinds = groupBy(runs, ({ kind }) => kind);
  const { kind = 'sans' } = best(kinds, alike => sum(alike.map(({ text }) => text.length)))![0]!;
  const measured = await Promise.all(
    STAND_INS[kind].map(async font => {
      const widths = await LetterWidths.of(words.map(({ run }) => ({ ...run, font })));
      const error = sum(words.map(({ text, run, width }) => Math.abs(widths.width(text, { ...run, font }) - width)));
      return { font, error };
    }),
  );
  return namedFont(best(measured, ({ error }) => -error)!.font);
}

const namedFont = (baseName: string): WordFont => wordFont({ baseName, fixedPitch: false, serif: false, ascent: 0, descent: 0 });

function wordsOf(run: WordRun): MeasuredWord[] {
  const { text, xs, x1 } = run;
  if (xs?.length !== text.length) return [];
  return [...text.matchAll(/\S+/g)].map(({ 0: word, index }) => ({
    text: word,
    run,
    width: (xs[index + word.length] ?? x1) - xs[index]!,
  }));
}
