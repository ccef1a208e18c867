// Arabic letters change their shape with their neighbours. A shape is copied from where the page has the letter between such neighbours,
// else written as the character that stands for just this shape, which most fonts have for the sake of old programs.
import { ARABIC } from '../../base/scripts';

/** A letter in its word, as it is read. */
interface Neighbour {
  text: string;
  spaces: number;
}

/** Those that join only the letter before them, and those that join none. */
const JOINS_BACK =
  /^[\u0622-\u0625\u0627\u0629\u062f-\u0632\u0648\u0671-\u0673\u0675-\u0677\u0688-\u0699\u06c0\u06c3-\u06cb\u06cd\u06cf\u06d2\u06d3\u06d5\u06ee\u06ef]/;
const JOINS_NONE = /^[\u0621\u0674\u06d4]|^\P{L}/u;
/** Such as the alef of a lam, and a half-space. */
const JOINS_BACK_AT_END = /[\u0622\u0623\u0625\u0627]\p{M}*$|\u200c$/u;
const TATWEEL = '\u0640';
/** A Thai one is drawn higher over another, and further left beside a long stem. */
export const THAI_SIGN = /^[\u0e31\u0e34-\u0e3a\u0e47-\u0e4e]/;
const SIGN_ABOVE = /[\u0e31\u0e34-\u0e37\u0e47-\u0e4e]/;
const LONG_STEM = /[\u0e1b\u0e1d\u0e1f\u0e2c]/;

const joinsNext = (text: string) =>
  text.startsWith(TATWEEL) ||
  (ARABIC.test(text) && !JOINS_NONE.test(text) && !JOINS_BACK.test(text) && !(text.length > 1 && JOINS_BACK_AT_END.test(text)));
const joinsLast = (text: string) => text.startsWith(TATWEEL) || (ARABIC.test(text) && !JOINS_NONE.test(text));

/** The letter, and for an Arabic one whether it is joined to its neighbours, for a Thai sign what it stands over. */
export function shapeOf(letters: readonly Neighbour[], index: number): string {
  const { text, spaces } = letters[index]!;
  if (THAI_SIGN.test(text)) {
    const under = letters.slice(0, index).findLastIndex(letter => !THAI_SIGN.test(letter.text));
    const isOverSign = letters.slice(under + 1, index).some(letter => SIGN_ABOVE.test(letter.text));
    return `${text}${isOverSign ? '^' : ''}${LONG_STEM.test(letters[under]?.text ?? '') ? '|' : ''}`;
  }
  if (!ARABIC.test(text)) return text;
  const [before, after] = [letters[index - 1], letters[index + 1]];
  const isJoinedBefore = before && spaces === 0 && joinsNext(before.text) && joinsLast(text);
  const isJoinedAfter = after?.spaces === 0 && joinsNext(text) && joinsLast(after.text);
  return `${isJoinedBefore ? '<' : ''}${text}${isJoinedAfter ? '>' : ''}`;
}

/** With the letters that it joins, for fonts in which these tell the shape, too. */
export function shapeAmong(letters: readonly Neighbour[], index: number): string {
  const shape = shapeOf(letters, index);
  return `${shape.startsWith('<') ? letters[index - 1]!.text : ''}${shape}${shape.endsWith('>') ? letters[index + 1]!.text : ''}`;
}

/** For each letter: by itself, joined to the last, to the next, and to both. */
let forms: Map<string, string[]> | undefined;

/** The character of a shape, or the letter itself where it has none. */
export function formOf(shape: string): string {
  if (!ARABIC.test(shape)) return shape;
  if (!forms) {
    forms = new Map();
    // In this order, the forms of each letter come as they are told above.
    for (const [first, last] of [
      [0xfe80, 0xfefc],
      [0xfb50, 0xfbff],
    ] as const) {
      for (let code = first; code <= last; code++) {
        const form = String.fromCharCode(code);
        const letter = form.normalize('NFKC');
        forms.set(letter, [...(forms.get(letter) ?? []), form]);
      }
    }
  }
  const [, before, letter, after] = /^(<?)(.+?)(>?)$/su.exec(shape)!;
  return forms.get(letter!)?.[(before ? 1 : 0) + (after ? 2 : 0)] ?? letter!;
}
