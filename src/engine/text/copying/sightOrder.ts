// In which order the letters of a line stand on the page, when some of its words run the other way.
import { isBesideLatin } from '../../../mupdf/text/order/readFromSight';
import type { TextDirection } from '../../../shared/text/paragraphs';
import { RIGHT_TO_LEFT } from '../../base/scripts';
import { loadBidi } from '../shaping/bidi';

interface ReadLetter {
  text: string;
  /** How many stand before it. */
  spaces: number;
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
  let text = '';
  letters.forEach((letter, index) => {
    text += ' '.repeat(letter.spaces);
    starts.push(text.length);
    // The other half of a name may stand in the next paragraph.
    text += letter.text === '&' && isBesideLatin(texts, index) ? 'a' : letter.text;
  });
  const { levels } = (await loadBidi()).analyse(text, direction);
  const levelAt = (at: number) => Math.max(0, (levels[at] ?? 0) - (direction === 'rtl' ? 1 : 0));
  return letters.map((letter, index) => {
    const start = starts[index]!;
    return { level: levelAt(start), gapLevel: levelAt(letter.spaces > 0 ? start - 1 : start) };
  });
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
