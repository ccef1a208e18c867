// TeX's ligatures, where a file tells nothing but their places in the font: MuPDF takes those for control characters.
import type { TextChar, TextLine } from '../../../shared/operations/core';

const LIGATURE = /[\x0b-\x0f](?=\p{Ll})|(?<=\p{Ll})[\x0b-\x0f](?=-)|(?<=\p{Ll})[\x1b-\x1f]|[\x1b-\x1f](?=\p{Ll})/gu;
const LETTERS = ['ff', 'fi', 'fl', 'ffi', 'ffl'];

/** The texts of glyphs that follow each other. */
export function withLigatures(texts: string[]): string[] {
  const found = new Map([...texts.join('').matchAll(LIGATURE)].map(({ 0: sign, index }) => [index, lettersOf(sign)]));
  if (!found.size) return texts;
  let at = 0;
  return texts.map(text => {
    const letters = found.get(at);
    at += text.length;
    return letters ?? text;
  });
}

export function withLettersOfLigatures(line: TextLine): TextLine {
  const before = line.chars.map(({ c }) => c);
  const texts = withLigatures(before);
  if (texts === before) return line;
  const chars = line.chars.flatMap((char, index) => (texts[index] === char.c ? char : lettersIn(char, texts[index]!)));
  return { ...line, text: texts.join(''), chars };
}

/** As MuPDF does it for others, the first letter gets the whole width and the others stand at its end. */
export function lettersIn(ligature: TextChar, letters: string): TextChar[] {
  const [, , right, top, , , end, bottom] = ligature.quad;
  const atEnd: TextChar['quad'] = [right, top, right, top, end, bottom, end, bottom];
  return [...letters].map((c, index) => ({ ...ligature, c, quad: index ? atEnd : ligature.quad }));
}

const lettersOf = (sign: string) => LETTERS[(sign.charCodeAt(0) & 0xf) - 0xb]!;
