// Letters that a file doesn't tell, or tells wrongly, while their shape shows what they are. Whoever looks at shapes takes as long as for
// reading the whole page, so only pages that may have such letters are looked at.
import type { TextChar, TextLine } from '../../../shared/operations/core';
import { lettersIn } from './texLigatures';

/** What a glyph of the page shows, in place of what the file tells. */
export interface ShapedLetter {
  text: string;
  /** What the file tells, if that is wrong. Else the letter only stands for one that MuPDF can't tell. */
  told?: string;
  origin: TextChar['origin'];
}

const UNTOLD = /[\ufffd\ue000-\uf8ff]/;
/** Private codes elsewhere are bullets and tick boxes. */
const UNTOLD_IN_WORD = /\ufffd|\p{Ll}[\ue000-\uf8ff]|[\ue000-\uf8ff]\p{Ll}/u;
/** Amid small letters no such sign stands by itself: Macs call the "ti" of some fonts so. */
const SIGN_IN_WORD = /\p{Ll}["!#$%](?=\p{Ll})/u;
const LETTER = /^[A-Za-z]$/;
const NO_WIDTH = 0.02;
/** A letter's width against that of its narrowest glyph in the same font. */
const MUCH_WIDER = 1.3;
/** Letters of a font that are told for joined ones. More are wide where a text is stretched, or in small capitals. */
const MOST_JOINED = 2;
/** In points. */
const SAME_PLACE = 0.5;

const widthOf = ({ quad }: TextChar) => Math.hypot(quad[2] - quad[0], quad[3] - quad[1]);

/** A joined "fi" that is told as "f" is wider than all others of its font. */
function holdsWideLetters(lines: TextLine[]): boolean {
  const narrowest = new Map<string, Map<string, number>>();
  const widest = new Map<string, Map<string, number>>();
  for (const { chars } of lines) {
    for (let at = 0; at < chars.length; at++) {
      const { c, font, size } = chars[at]!;
      if (!LETTER.test(c)) continue;
      const width = widthOf(chars[at]!);
      // The further letters of a ligature that is told rightly have no width.
      if (width < NO_WIDTH * size || (at + 1 < chars.length && widthOf(chars[at + 1]!) < NO_WIDTH * size)) continue;
      let least = narrowest.get(font);
      let most = widest.get(font);
      if (!least || !most) {
        narrowest.set(font, (least = new Map<string, number>()));
        widest.set(font, (most = new Map<string, number>()));
      }
      const share = width / size;
      const [low, high] = [least.get(c), most.get(c)];
      if (low === undefined || share < low) least.set(c, share);
      if (high === undefined || share > high) most.set(c, share);
    }
  }
  for (const [font, most] of widest) {
    const least = narrowest.get(font)!;
    const wide = [...most].filter(([c, width]) => width > MUCH_WIDER * least.get(c)!);
    if (wide.length > 0 && wide.length <= MOST_JOINED) return true;
  }
  return false;
}

/** Whether a text lacks letters that its page may show. */
export const holdsUntold = (text: string): boolean => UNTOLD_IN_WORD.test(text) || SIGN_IN_WORD.test(text);

export function mayShowOthers(blocks: TextLine[][]): boolean {
  const lines = blocks.flat();
  return lines.some(({ text }) => holdsUntold(text)) || holdsWideLetters(lines);
}

export function withLettersByShape(blocks: TextLine[][], letters: ShapedLetter[]): TextLine[][] {
  if (!letters.length) return blocks;
  const places = new Map<string, ShapedLetter[]>();
  const cell = (x: number, y: number) => `${Math.round(x)} ${Math.round(y)}`;
  for (const letter of letters) {
    const key = cell(letter.origin[0], letter.origin[1]);
    const others = places.get(key);
    if (others) others.push(letter);
    else places.set(key, [letter]);
  }
  const letterAt = ({ c, origin: [x, y] }: TextChar) => {
    const isUntold = UNTOLD.test(c);
    let nearest: ShapedLetter | undefined;
    let least = SAME_PLACE;
    for (const dx of [0, -1, 1])
      for (const dy of [0, -1, 1])
        for (const letter of places.get(cell(x + dx, y + dy)) ?? []) {
          const distance = Math.hypot(letter.origin[0] - x, letter.origin[1] - y);
          if (distance < least && (isUntold || c === letter.told)) [nearest, least] = [letter, distance];
        }
    return nearest;
  };
  const read = (line: TextLine): TextLine => {
    const texts = line.chars.map(char => letterAt(char)?.text ?? char.c);
    if (texts.every((text, at) => text === line.chars[at]!.c)) return line;
    const chars = line.chars.flatMap((char, at) => (texts[at] === char.c ? char : lettersIn(char, texts[at]!)));
    return { ...line, text: texts.join(''), chars };
  };
  return blocks.map(lines => lines.map(read));
}
