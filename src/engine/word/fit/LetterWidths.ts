// How wide a word processor sets letters. The fonts that come with the app have the measures of Word's commonest ones.
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import type { WordRun } from '../../../shared/word/pageLayout';
import { width } from '../../base/boxes';
import { groupBy } from '../../base/groups';
import { sum, toHalfPoints } from '../../base/numbers';
import { bundledProgram } from '../../text/fonts/catalogue';
import { CJK } from '../measures/texts';

type Face = Pick<WordRun, 'font' | 'bold' | 'italic'>;

const MEASURED_BY = new Map([
  ['Arial', 'Liberation Sans'],
  ['Times New Roman', 'Liberation Serif'],
  ['Courier New', 'Liberation Mono'],
  ['Calibri', 'Carlito'],
  ['Cambria', 'Caladea'],
]);
/** The size of a raised or lowered mark, as a share of its run's. */
const SCRIPT_SIZE = 0.65;
/** Of a capital's size, as Word draws them. */
const SMALL_CAP = 0.8;
const USUAL_EMS = 0.5;

/** Every word processor has the family, or one of the same measures. */
export const isMeasured = (family: string) => MEASURED_BY.has(family);
const faceKey = ({ font, bold, italic }: Face) => `${font} ${bold} ${italic}`;

export class LetterWidths {
  private constructor(private readonly emsByFace: Map<string, Map<string, number>>) {}

  static async of(runs: WordRun[]): Promise<LetterWidths> {
    const measured = runs.filter(({ font }) => isMeasured(font));
    const emsByFace = new Map<string, Map<string, number>>();
    for (const alike of groupBy(measured, faceKey)) {
      emsByFace.set(faceKey(alike[0]!), await measure(alike[0]!, new Set(` ${alike.map(textAsDrawn).join('')}`)));
    }
    return new LetterWidths(emsByFace);
  }

  /** In points, before any narrowing. What is not measured is guessed. */
  width(text: string, run: WordRun): number {
    if (run.shows) return width(run.shows.picture.bbox);
    const known = this.emsByFace.get(faceKey(run));
    const ems = sum([...text].map(letter => (run.smallCaps ? emsOfSmallCap(letter, known) : emsOf(letter, known))));
    return ems * toHalfPoints(run.size) * (run.script ? SCRIPT_SIZE : 1);
  }
}

const textAsDrawn = ({ text, smallCaps }: WordRun) => (smallCaps ? text.toUpperCase() : text);

const emsOf = (letter: string, known?: Map<string, number>) => known?.get(letter) ?? guessedEms(letter);

function emsOfSmallCap(letter: string, known?: Map<string, number>): number {
  const capital = letter.toUpperCase();
  return capital === letter ? emsOf(letter, known) : SMALL_CAP * emsOf(capital, known);
}

function guessedEms(letter: string): number {
  if (/[\p{M}\p{Cf}]/u.test(letter)) return 0;
  if (letter === ' ') return USUAL_EMS / 2;
  return CJK.test(letter) ? 1 : USUAL_EMS;
}

async function measure({ font: family, bold, italic }: Face, letters: Set<string>): Promise<Map<string, number>> {
  const program = await bundledProgram(MEASURED_BY.get(family)!, bold, italic);
  return destroyAfter(new mupdf.Font(family, program), font => {
    const glyphs = [...letters].map(letter => ({ letter, glyph: font.encodeCharacter(letter.codePointAt(0)!) }));
    return new Map(glyphs.filter(({ glyph }) => glyph > 0).map(({ letter, glyph }) => [letter, font.advanceGlyph(glyph)]));
  });
}
