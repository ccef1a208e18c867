// In which order the letters of a line stand on the page, when some of its words run the other way.
import { isBesideLatin } from '../../../mupdf/text/order/readFromSight';
import type { TextDirection } from '../../../shared/text/paragraphs';
import { RIGHT_TO_LEFT } from '../../base/scripts';
import { loadBidi } from '../shaping/bidi';

interface ReadLetter {
  text: string;
  /** How many stand before it. */
  spaces: number;
  old?: SeenLetter;
}

/** As it stood on the page. */
interface SeenLetter {
  spaces: number;
  /** Among the letters of its line, as they are read. */
  place: number;
  /** The one that stood before it. */
  beside?: SeenLetter;
}

const NUMBER = /^\p{N}/u;
const SIGN = /^[^\p{L}\p{N}]/u;
const AMOUNT_SIGN = /^[-+%\u066a\p{Sc}]$/u;
/** To the rules, a sign that runs as what stands on both of its sides. */
const NEUTRAL = '!';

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
  const told = texts.map((own, index) => {
    // The other half of a name may stand in the next paragraph.
    if (own === '&' && isBesideLatin(texts, index)) return 'a';
    return signOfFigure(letters, index, direction) ?? own;
  });
  let text = '';
  letters.forEach(({ spaces, old }, index) => {
    const isAmidFigure = [index - 1, index].every(at => NUMBER.test(told[at] ?? ''));
    const isAsBefore = old?.spaces === spaces && ranOn(letters, index, direction);
    text += (isAmidFigure && isAsBefore ? told[index]! : ' ').repeat(spaces);
    starts.push(text.length);
    text += told[index]!;
  });
  const { levels } = (await loadBidi()).analyse(text, direction);
  const levelAt = (at: number) => Math.max(0, (levels[at] ?? 0) - (direction === 'rtl' ? 1 : 0));
  return letters.map(({ spaces }, index) => {
    const start = starts[index]!;
    return { level: levelAt(start), gapLevel: levelAt(spaces > 0 ? start - 1 : start) };
  });
}

/**
 * The rules go by the letters before a figure: behind another word, the "3-2" of a clause would turn into "2-3". So a sign that was
 * there stays on its side of the number. Answers what the rules are told in its place, which is a digit if it ran on with the number.
 */
function signOfFigure(letters: readonly ReadLetter[], index: number, direction: TextDirection): string | undefined {
  const { text, spaces, old } = letters[index]!;
  const [before, after] = [index - 1, index + 1].map(at => (NUMBER.test(letters[at]?.text ?? '') ? letters[at] : undefined));
  const isOfAmount = AMOUNT_SIGN.test(text) && ((before && spaces === 0) || after?.spaces === 0);
  if (!old || !SIGN.test(text) || !((before && after) || isOfAmount)) return undefined;
  const seen = [before && ranOn(letters, index, direction), after && ranOn(letters, index + 1, direction)];
  if (seen.includes(true)) return (before ?? after)!.text;
  return seen.includes(false) ? NEUTRAL : undefined;
}

/** Whether the letter stood on the right of the one read before it, as all of a number do. Nothing where that is unknown. */
function ranOn(letters: readonly ReadLetter[], index: number, direction: TextDirection): boolean | undefined {
  // One of the two tells, even if the other has been typed over.
  const [telling, step] = direction === 'rtl' ? [letters[index - 1], 1] : [letters[index], -1];
  return telling?.old && telling.old.beside?.place === telling.old.place + step;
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
