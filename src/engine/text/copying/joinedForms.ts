// Arabic letters change their shape with their neighbours. A shape is copied from where the page has the letter between such neighbours.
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
const JOINS_BACK_AT_END = /[\u0622\u0623\u0625\u0627]\p{M}*$/u;
const TATWEEL = '\u0640';

const joinsNext = (text: string) =>
  text.startsWith(TATWEEL) ||
  (ARABIC.test(text) && !JOINS_NONE.test(text) && !JOINS_BACK.test(text) && !(text.length > 1 && JOINS_BACK_AT_END.test(text)));
const joinsLast = (text: string) => text.startsWith(TATWEEL) || (ARABIC.test(text) && !JOINS_NONE.test(text));

/** The letter, and for an Arabic one whether it is joined to its neighbours. */
export function shapeOf(letters: readonly Neighbour[], index: number): string {
  const { text, spaces } = letters[index]!;
  if (!ARABIC.test(text)) return text;
  const [before, after] = [letters[index - 1], letters[index + 1]];
  const isJoinedBefore = before && spaces === 0 && joinsNext(before.text) && joinsLast(text);
  const isJoinedAfter = after?.spaces === 0 && joinsNext(text) && joinsLast(after.text);
  return `${isJoinedBefore ? '<' : ''}${text}${isJoinedAfter ? '>' : ''}`;
}
