// Letters that a file doesn't tell, or tells wrongly, while their shape shows what they are. Whoever looks at shapes takes as long as for
// reading the whole page, so only pages that may have such letters are looked at.
import type { TextChar, TextLine } from '../../../shared/operations/core';
import { withSeenBlanks } from '../order/seenLines';
import { lettersIn } from './texLigatures';

/** What a glyph of the page shows, in place of what the file tells: nothing, if it leaves no ink. */
export interface ShapedLetter {
  text: string;
  /** What the file tells, if that is wrong. Else the letter only stands for one that MuPDF can't tell. */
  told?: string;
  origin: TextChar['origin'];
}

const UNTOLD = /[\ufffd\ue000-\uf8ff]/;
/** Private codes elsewhere are bullets and tick boxes. */
const UNTOLD_IN_WORD = /\ufffd|\p{Ll}[\ue000-\uf8ff]|[\ue000-\uf8ff]\p{Ll}/u;
/** Amid small letters no such sign stands by itself: Macs call the "ti" of some fonts so. TeX draws no blanks around its quotes. */
const SIGN_IN_WORD = /\p{Ll}["!#$%](?=\p{Ll})/u;
/** The letters as which a file may tell a ligature. */
const JOINED = 'filtT';
const NO_WIDTH = 0.02;
/** A letter's width against that of its narrowest glyph in the same font. */
const MUCH_WIDER = 1.3;
/** In points. */
const SAME_PLACE = 0.5;

const widthOf = ({ quad }: TextChar) => Math.hypot(quad[2] - quad[0], quad[3] - quad[1]);

interface Widths {
  narrowest: Map<string, number>;
  widest: Map<string, number>;
}

/** A joined "fi" that is told as "f" is wider than all others of its font. */
function holdsWideLetters(lines: TextLine[]): boolean {
  const fonts = new Map<string, Widths>();
  for (const { chars } of lines) {
    chars.forEach((char, at) => {
      const { c, font, size } = char;
      if (!JOINED.includes(c)) return;
      const share = widthOf(char) / size;
      const next = chars[at + 1];
      // The further letters of a ligature that is told rightly have no width.
      if (share < NO_WIDTH || (next && widthOf(next) < NO_WIDTH * size)) return;
      let widths = fonts.get(font);
      if (!widths) fonts.set(font, (widths = { narrowest: new Map(), widest: new Map() }));
      if (!(share >= widths.narrowest.get(c)!)) widths.narrowest.set(c, share);
      if (!(share <= widths.widest.get(c)!)) widths.widest.set(c, share);
    });
  }
  return [...fonts.values()].some(({ narrowest, widest }) => {
    const wide = [...widest].filter(([c, width]) => width > MUCH_WIDER * narrowest.get(c)!);
    // More are wide where a text is stretched, or in small capitals.
    return wide.length === 1;
  });
}

/** Whether a text lacks letters that its page may show. */
export const holdsUntold = (text: string): boolean => UNTOLD_IN_WORD.test(text) || SIGN_IN_WORD.test(text);

/** A letter with which some data sheets fill the cells of their tables: "ÎÎÎÎÎÎ". It may draw nothing. */
export const holdsFill = (text: string): boolean => /([À-ÖØ-Þ])\1\1/.test(text);

export function mayShowOthers(blocks: TextLine[][]): boolean {
  const lines = blocks.flat();
  const holdsSignInWord = (line: TextLine) => SIGN_IN_WORD.test(line.text) && SIGN_IN_WORD.test(withSeenBlanks(line).text);
  return (
    lines.some(line => UNTOLD_IN_WORD.test(line.text) || holdsFill(line.text) || holdsSignInWord(line)) || holdsWideLetters(lines)
  );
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
  const isLeft = ({ chars }: TextLine, at: number, lines: TextLine[]) => chars.length > 0 || !lines[at]!.chars.length;
  return blocks.map(lines => lines.map(read).filter((line, at) => isLeft(line, at, lines)));
}
