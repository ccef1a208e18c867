// In which order the letters of a line stand on the page, when some of its words run the other way.
import { isBesideLatin } from '../../../mupdf/text/order/readFromSight';
import type { TextDirection } from '../../../shared/text/paragraphs';
import { RIGHT_TO_LEFT } from '../../base/scripts';
import { loadBidi } from '../shaping/bidi';

interface ReadLetter {
  text: string;
  /** How many stand before it. */
  spaces: number;
  /** "hard" where a line of its own begins with it. */
  after?: string;
  old?: SeenLetter;
}

/** As it stands on the page. */
interface SeenLetter {
  text: string;
  spaces: number;
  line: number;
  place: number;
  beside?: SeenLetter;
  x: number;
}

const LETTER = /\p{L}/u;
const NUMBER = /^\p{N}/u;
const AMOUNT_SIGN = /^[-+%\u066a\p{Sc}]$/u;

interface OldFigure {
  text: string;
  gap: string;
  raised: number;
  gapRaised: number;
}

/** An odd level runs against the paragraph. */
export interface Level {
  level: number;
  /** Of the spaces before it. */
  gapLevel: number;
}

export interface Seat {
  /** Its place among the letters as read. */
  index: number;
  /** How many spaces stand before it. */
  spaces: number;
}

export function runOneWay(letters: readonly { text: string }[], direction: TextDirection): boolean {
  if (direction === 'ltr') return !letters.some(({ text }) => RIGHT_TO_LEFT.test(text));
  // Numbers run from left to right, in Arabic digits too.
  return letters.every(({ text }) => !/\p{N}/u.test(text) && (RIGHT_TO_LEFT.test(text) || !/\p{L}/u.test(text)));
}

/** Nothing when all run one way. */
export async function levelsOf(letters: readonly ReadLetter[], direction: TextDirection): Promise<Level[] | undefined> {
  if (runOneWay(letters, direction)) return undefined;
  const starts: number[] = [];
  const texts = letters.map(letter => letter.text);
  const figures = oldFigures(letters, direction);
  let text = '';
  letters.forEach((letter, index) => {
    const figure = figures.get(index);
    // Behind an end that is meant, no letter of the line before tells how a number runs.
    text += letter.after === 'hard' ? '\n' : (figure?.gap ?? ' ').repeat(letter.spaces);
    starts.push(text.length);
    // The other half of a name may stand in the next paragraph.
    const isOfName = letter.text === '&' && isBesideLatin(texts, index);
    text += isOfName ? 'a' : (figure?.text ?? letter.text);
  });
  const { levels } = (await loadBidi()).analyse(text, direction);
  const levelAt = (at: number) => Math.max(0, (levels[at] ?? 0) - (direction === 'rtl' ? 1 : 0));
  return letters.map((letter, index) => {
    const start = starts[index]!;
    const { raised = 0, gapRaised = 0 } = figures.get(index) ?? {};
    return { level: levelAt(start) + raised, gapLevel: levelAt(letter.spaces > 0 ? start - 1 : start) + gapRaised };
  });
}

/**
 * A figure that nobody touched, as a date or an amount with its sign, stays as it was seen, whatever letters stand before it now: it is
 * one number to the rules, within which some signs run the other way. Answers what stands for each of its letters there, and how far
 * that, and the gap before it, are raised.
 */
function oldFigures(letters: readonly ReadLetter[], direction: TextDirection): Map<number, OldFigure> {
  const figures = new Map<number, OldFigure>();
  const linkAt = (index: number) => {
    const [before, { old, spaces, after }] = [letters[index - 1]?.old, letters[index]!];
    const follows = before && old?.line === before.line && old.place === before.place + 1 && old.spaces === spaces && !after;
    return spaces > 0 || index === 0 ? (follows ? '_' : '|') : follows ? '-' : '!';
  };
  const kindOf = ({ text }: ReadLetter) =>
    NUMBER.test(text) ? 'n' : AMOUNT_SIGN.test(text) ? 's' : LETTER.test(text) ? 'l' : 'o';
  const marks = letters.map((letter, index) => linkAt(index) + kindOf(letter)).join('');
  for (const { 0: figure, index } of marks.matchAll(/(?:(?<!!)s-)?n(?:(?:[-_][nso])*[-_]n)?(?:-s(?!!))?/g)) {
    const from = (index - 1) / 2;
    const own = letters.slice(from, from + (figure.length + 1) / 2).map(({ old }) => old);
    if (own.length < 2 || own.filter(old => !old?.beside || !own.includes(old.beside)).length > 1) continue;
    const runsOn = own.map((old, at) => at > 0 && old!.x < own[at - 1]!.x === (direction === 'rtl'));
    const isTurned = runsOn.includes(false, 1);
    if (isTurned && [marks[index - 1], marks[index + figure.length]].includes('!')) continue;
    const digit = own.find(old => NUMBER.test(old!.text))!.text;
    own.forEach((old, at) => {
      const isNumber = NUMBER.test(old!.text);
      const isOn = isNumber || runsOn[at] || runsOn[at + 1];
      figures.set(from + at, {
        text: isNumber ? old!.text : digit,
        gap: at > 0 ? digit : ' ',
        raised: !isTurned ? 0 : isOn ? 2 : 1,
        gapRaised: !isTurned || at === 0 ? 0 : runsOn[at] ? 2 : 1,
      });
    });
  }
  return figures;
}

/** From where the line begins to where it ends. */
export function seatsOf(letters: readonly (Level & { spaces: number })[]): Seat[] {
  const items = letters.flatMap(({ level, gapLevel, spaces }, index) => [
    ...(index > 0 && spaces > 0 ? [{ index: -1, spaces, level: gapLevel }] : []),
    { index, spaces: 0, level },
  ]);
  for (let least = Math.max(0, ...items.map(item => item.level)); least > 0; least--) {
    for (let from = 0; from < items.length; from++) {
      let to = from;
      while (to < items.length && items[to]!.level >= least) to++;
      if (to > from + 1) items.splice(from, to - from, ...items.slice(from, to).reverse());
      from = to;
    }
  }
  const seats: Seat[] = [];
  let spaces = 0;
  for (const item of items) {
    if (item.index < 0) spaces += item.spaces;
    else {
      seats.push({ index: item.index, spaces });
      spaces = 0;
    }
  }
  return seats;
}
