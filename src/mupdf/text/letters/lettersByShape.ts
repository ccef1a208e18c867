// Letters that a file doesn't tell, or tells wrongly, while their shape shows what they are. Whoever looks at shapes takes as long as for
// reading the whole page, so only pages that may have such letters are looked at.
import type { TextChar, TextLine } from '../../../shared/operations/core';
import { lettersIn } from './texLigatures';

/** What a glyph of the page shows, in place of what the file tells. */
export interface ShapedLetter {
  text: string;
  /** What the file tells. */
  told: string;
  /** Several in one glyph. */
  isJoined: boolean;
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
/** Of a font's letters. */
const MUCH_UNTOLD = 0.1;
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

/** What they tell of their other letters is wrong as well, as the codes of their glyphs. */
function untoldFonts(lines: TextLine[]): Set<string> {
  const counts = new Map<string, { all: number; untold: number }>();
  for (const { chars } of lines) {
    for (const { c, font } of chars) {
      let count = counts.get(font);
      if (!count) counts.set(font, (count = { all: 0, untold: 0 }));
      count.all++;
      if (UNTOLD.test(c)) count.untold++;
    }
  }
  return new Set([...counts].flatMap(([font, { all, untold }]) => (untold > MUCH_UNTOLD * all ? font : [])));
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
  const fonts = untoldFonts(blocks.flat());
  const at = ({ c, font, origin: [x, y] }: TextChar) => {
    const isTold = !UNTOLD.test(c);
    let nearest: ShapedLetter | undefined;
    let least = SAME_PLACE;
    for (const dx of [0, -1, 1])
      for (const dy of [0, -1, 1])
        for (const letter of places.get(cell(x + dx, y + dy)) ?? []) {
          const distance = Math.hypot(letter.origin[0] - x, letter.origin[1] - y);
          if (distance >= least || (isTold && (c !== letter.told || !(letter.isJoined || fonts.has(font))))) continue;
          [nearest, least] = [letter, distance];
        }
    return nearest;
  };
  const read = (line: TextLine): TextLine => {
    const isBesideLetter = (index: number) => [-2, -1, 1, 2].some(step => /\p{L}/u.test(line.chars[index + step]?.c ?? ''));
    const chars = line.chars.flatMap((char, index) => {
      const text = at(char)?.text;
      if (text === undefined || text === char.c) return char;
      // Notes of music have the codes of TeX's ligatures.
      return /^\p{Ll}{2}/u.test(text) && !isBesideLetter(index) && !fonts.has(char.font) ? char : lettersIn(char, text);
    });
    const isSame = chars.length === line.chars.length && chars.every((char, index) => char === line.chars[index]);
    return isSame ? line : { ...line, text: chars.map(({ c }) => c).join(''), chars };
  };
  return blocks.map(lines => lines.map(read));
}
