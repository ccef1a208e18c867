// Reads structured text straight from MuPDF's memory: its own `walk` is 15 times slower and breaks characters above U+FFFF.
import type { StructuredText } from 'mupdf';
import type { TextChar, TextLine } from '../../../shared/operations/core';
import { isListedAfter, withoutAlike } from '../../../shared/text/alikeSigns';
import { withoutRadicals } from '../../../shared/text/radicals';
import { signOfSymbol } from '../../../shared/text/symbolFont';
import { lib, textAt } from '../../library';
import { withCyrillicLetters } from '../letters/cyrillicLetters';
import { withTexLetters } from '../letters/texLetters';
import { beginsPicture } from '../places/overPictures';

const [TEXT_BLOCK, PICTURE_BLOCK] = [0, 1];
/**
 * Where the library keeps a character, in words of its memory. Those of this build, which `repair.ts` makes sure of. Asking for one after
 * the other takes several calls for each letter of a page.
 */
const CHAR = { bidi: 1, flags: 1, argb: 2, origin: 3, quad: 5, size: 13, font: 14, next: 15 };
/** Among the flags, which share a word with the direction. Photoshop cuts its letters out of a picture, and so they show. */
const CLIPS = 64 << 16;
const BLANKS = new Set([0x20, 0xa0]);
const LAST_CODE_POINT = 0x10ffff;

export interface ColouredChar extends TextChar {
  color: [red: number, green: number, blue: number];
}

/** Those of each block, in MuPDF's own order. `isWanted` gets each line's box before its characters are read. */
export function extractedLines(text: StructuredText, isWanted?: (bbox: TextLine['bbox']) => boolean): TextLine[][] {
  const fontNames = new Map<number, string>();
  const blocks = blocksOfLines(text).map(block =>
    block
      .filter(line => !isWanted || isWanted(isVertical(line) ? readLine(line, fontNames).bbox : boxOf(line)))
      .map(line => readLine(line, fontNames)),
  );
  return withCyrillicLetters(withTexLetters(blocks));
}

/** Whether it holds letters that the page doesn't show, such as those over a recognised scan, or over a picture that they name. */
export function holdsUnseenLetters(text: StructuredText): boolean {
  const isUnseen = (char: number) => isInvisible(char) && !BLANKS.has(lib.HEAP32[char >>> 2]!);
  const fontNames = new Map<number, string>();
  const namesPicture = (line: number) =>
    charPointers(line).some(hasNoWidth) &&
    readLine(line, fontNames).chars.some((char, at, chars) => beginsPicture(char, chars[at - 1]));
  return blocksOfLines(text).some(lines => lines.some(line => charPointers(line).some(isUnseen) || namesPicture(line)));
}

function hasNoWidth(char: number): boolean {
  const at = (char >>> 2) + CHAR.quad;
  return lib.HEAPF32[at] === lib.HEAPF32[at + 2] && lib.HEAPF32[at + 1] === lib.HEAPF32[at + 3];
}

function isInvisible(char: number): boolean {
  const at = char >>> 2;
  return lib.HEAPU32[at + CHAR.argb]! >>> 24 === 0 && !(lib.HEAPU32[at + CHAR.flags]! & CLIPS);
}

/** Every character of the page, with the colour in which it is painted. */
export function colouredChars(text: StructuredText): ColouredChar[] {
  const fontNames = new Map<number, string>();
  return blocksOfLines(text)
    .flat()
    .flatMap(charPointers)
    .map(char => {
      const channel = (shift: number) => ((lib.HEAPU32[(char >>> 2) + CHAR.argb]! >> shift) & 255) / 255;
      return { ...readChar(char, fontNames), color: [channel(16), channel(8), channel(0)] };
    });
}

/** Of a text that was read with them. */
export function pictureBoxes(text: StructuredText): TextLine['bbox'][] {
  const pictures = blocksOf(text).filter(block => lib._wasm_stext_block_get_type(block) === PICTURE_BLOCK);
  return pictures.map(block => floatsAt(lib._wasm_stext_block_get_bbox(block), 4));
}

/** Their pointers, for each block of text. */
function blocksOfLines(text: StructuredText): number[][] {
  const blocks = blocksOf(text).filter(block => lib._wasm_stext_block_get_type(block) === TEXT_BLOCK);
  return blocks.map(block => {
    const lines: number[] = [];
    for (let line = lib._wasm_stext_block_get_first_line(block); line; line = lib._wasm_stext_line_get_next(line))
      lines.push(line);
    return lines;
  });
}

function blocksOf(text: StructuredText): number[] {
  const blocks: number[] = [];
  for (let block = lib._wasm_stext_page_get_first_block(text.pointer); block; block = lib._wasm_stext_block_get_next(block))
    blocks.push(block);
  return blocks;
}

function charPointers(line: number): number[] {
  const found: number[] = [];
  for (let char = lib._wasm_stext_line_get_first_char(line); char; char = lib.HEAPU32[(char >>> 2) + CHAR.next]!)
    found.push(char);
  return found;
}

function readLine(line: number, fontNames: Map<number, string>): TextLine {
  const drawnAlong: TextLine['direction'] = floatsAt(lib._wasm_stext_line_get_dir(line), 2);
  const drawn = withoutListed(charPointers(line).map(char => readChar(char, fontNames)));
  const mirrored = isMirrored(drawn, drawnAlong);
  const direction: TextLine['direction'] = mirrored ? [0 - drawnAlong[0], 0 - drawnAlong[1]] : drawnAlong;
  const chars = mirrored ? asWritten(drawn) : drawn.map(char => withFeetDown(char, drawnAlong));
  const text = chars.map(char => char.c).join('');
  if (!isVertical(line) || !chars.length) return { text, bbox: boxOf(line), direction, chars };
  const placed = chars.map(char => onItsGlyph(char, direction));
  const [xs, ys] = [0, 1].map(axis => placed.flatMap(({ quad }) => quad.filter((_, at) => at % 2 === axis)));
  return { text, bbox: [Math.min(...xs!), Math.min(...ys!), Math.max(...xs!), Math.max(...ys!)], direction, chars: placed };
}

/** Of the characters for which one glyph stands, MuPDF gives the first the whole width, and the others none. */
function withoutListed(chars: TextChar[]): TextChar[] {
  const isListed = ({ c, quad }: TextChar, at: number) =>
    at > 0 && quad[0] === quad[2] && quad[1] === quad[3] && isListedAfter(chars[at - 1]!.c, c);
  if (!chars.some(isListed)) return chars;
  const listed = chars.map(isListed);
  return chars.flatMap((char, at) => {
    if (listed[at]) return [];
    return listed[at + 1] ? { ...char, c: withoutAlike(char.c + chars[at + 1]!.c) } : char;
  });
}

function isVertical(line: number): boolean {
  return lib._wasm_stext_line_get_wmode(line) === 1;
}

function boxOf(line: number): TextLine['bbox'] {
  return floatsAt(lib._wasm_stext_line_get_bbox(line), 4);
}

/** On recognised scans, programs write Hebrew and Arabic in mirrored letters that nobody sees, each word from its right end. */
function isMirrored(chars: TextChar[], direction: TextLine['direction']): boolean {
  return chars.some(({ bidi }) => bidi % 2) && chars.every(char => char.isInvisible && isTurnedOver(char, direction));
}

/** MuPDF takes each stretch from right to left for one that was drawn from the left, and turns its letters round. */
function asWritten(chars: TextChar[]): TextChar[] {
  const stretches: TextChar[][] = [];
  for (const char of chars) {
    const [x0, y0, x1, y1, x2, y2, x3, y3] = char.quad;
    const upright: TextChar = { ...char, quad: [x1, y1, x0, y0, x3, y3, x2, y2] };
    const stretch = stretches.at(-1);
    if (char.bidi % 2 && stretch && stretch[0]!.bidi % 2) stretch.unshift(upright);
    else stretches.push([upright]);
  }
  return stretches.flat();
}

const isTurnedOver = ({ quad }: TextChar, [dx, dy]: TextLine['direction']) =>
  (quad[5] - quad[1]) * dx - (quad[4] - quad[0]) * dy < 0;

/** Fonts that draw their letters may do so from the top down. MuPDF then takes their feet for their tops. */
function withFeetDown(char: TextChar, direction: TextLine['direction']): TextChar {
  const { quad } = char;
  if (!isTurnedOver(char, direction)) return char;
  return { ...char, quad: [quad[4], quad[5], quad[6], quad[7], quad[0], quad[1], quad[2], quad[3]] };
}

/** In vertical writing MuPDF takes the advance with the wrong sign: it turns a character's quad over, onto the next glyph. */
function onItsGlyph(char: TextChar, [alongX, alongY]: TextLine['direction']): TextChar {
  const [fromX, fromY, toX, toY, , , otherX, otherY] = char.quad;
  const [backX, backY] = [toX - fromX, toY - fromY];
  if (backX * alongX + backY * alongY >= 0) return char;
  return {
    ...char,
    origin: [char.origin[0] + backX, char.origin[1] + backY],
    quad: [toX + backX, toY + backY, toX, toY, otherX + backX, otherY + backY, otherX, otherY],
  };
}

/** Some programs tell only the first half of a character beyond the first 65,536, such as the letters of formulas. */
const isHalf = (code: number) => code >= 0xd800 && code < 0xe000;

function readChar(char: number, fontNames: Map<number, string>): TextChar {
  const at = char >>> 2;
  const font = lib.HEAPU32[at + CHAR.font]!;
  if (!fontNames.has(font)) fontNames.set(font, textAt(lib._wasm_font_get_name(font)));
  const { HEAP32: words, HEAPF32: floats } = lib;
  const code = words[at]!; // whatever the file's own map says
  const [origin, quad] = [at + CHAR.origin, at + CHAR.quad];
  const read: TextChar = {
    c: code >= 0 && code <= LAST_CODE_POINT && !isHalf(code) ? withoutRadicals(String.fromCodePoint(code)) : '\ufffd',
    origin: [floats[origin]!, floats[origin + 1]!],
    // prettier-ignore
    quad: [
      floats[quad]!, floats[quad + 1]!, floats[quad + 2]!, floats[quad + 3]!,
      floats[quad + 4]!, floats[quad + 5]!, floats[quad + 6]!, floats[quad + 7]!,
    ],
    font: fontNames.get(font)!,
    size: floats[at + CHAR.size]!,
    bidi: words[at + CHAR.bidi]! & 0xffff,
  };
  read.c = signOfSymbol(read.font, read.c) ?? read.c;
  if (isInvisible(char)) read.isInvisible = true;
  return read;
}

function floatsAt<Floats extends number[]>(address: number, count: Floats['length']): Floats {
  // Of their final length: one that grows takes room for 16 more, for each of a page's letters.
  const floats = new Array<number>(count);
  for (let index = 0; index < count; index++) floats[index] = lib.HEAPF32[(address >>> 2) + index]!;
  return floats as Floats;
}
