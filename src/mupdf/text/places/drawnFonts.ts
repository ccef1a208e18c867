// Fonts that draw their letters (Type 3) may state any size, and no height. Marks over their letters would be flat lines, and no
// gap between them could be told from a blank. Their size is then taken from what they draw.
import type { DisplayList, Page } from 'mupdf';
import type { TextChar, TextLine } from '../../../shared/operations/core';
import type { Quad } from '../../../shared/pageSpaces';
import { extentOf, placeOf } from './linePlaces';
import { withProgramWidths } from './programWidths';

/** With these options MuPDF looks at each glyph, which takes as long again as reading the page. */
const AS_DRAWN = 'accurate-bboxes,use-cid-for-unknown-unicode';

/**
 * No letter covers so many squares of its size. Its height alone tells nothing: in recognised text and on maps, letters are squeezed
 * to their places, by which their size shrinks.
 */
const LARGEST = 4;

/** Above and below the baseline, as shares of the stated size. */
interface Heights {
  ascent: number;
  descent: number;
}

/** Files name the digits of such fonts "/1" to "/9", and MuPDF takes the names for codes. */
const NAMED_DIGIT = /^[\x01-\x09]$/;

/** `extract` reads the lines of the whole page, with further options. */
export function withTrueSizes(
  source: Page | DisplayList,
  stated: TextLine[][],
  extract: (options: string) => TextLine[],
): TextLine[][] {
  const blocks = withProgramWidths(source, stated);
  const fonts = fontsOfUntrueSize(blocks.flat());
  if (!fonts.size) return blocks;
  const sized = sizesAsDrawn(fonts, extract(AS_DRAWN));
  return blocks.map(lines => lines.map(sized));
}

function fontsOfUntrueSize(lines: TextLine[]): Set<string> {
  const fonts = new Set<string>();
  for (const { chars } of lines) {
    for (const { c, quad, size, font } of chars) {
      const area = (quad[2] - quad[0]) * (quad[5] - quad[1]) - (quad[3] - quad[1]) * (quad[4] - quad[0]);
      if (Math.abs(area) > LARGEST * size * size && size > 0 && c.trim()) fonts.add(font);
    }
  }
  return fonts;
}

/** `drawn` holds the lines of the same page, read with `AS_DRAWN`. Answers what gives a line of it the true sizes. */
function sizesAsDrawn(fonts: Set<string>, drawn: TextLine[]): (line: TextLine) => TextLine {
  const heights = new Map<string, Heights>();
  const signs = new Map<number, string[]>();
  const fontsWithDigits = new Set<string>();
  for (const { chars, direction } of drawn) {
    for (const char of chars) {
      if (!fonts.has(char.font)) continue;
      const place = placeOf(char.origin);
      const others = signs.get(place);
      if (others) others.push(char.c);
      else signs.set(place, [char.c]);
      if (/^[1-9]$/.test(char.c)) fontsWithDigits.add(char.font);
      const own = heights.get(char.font) ?? { ascent: 0, descent: 0 };
      heights.set(char.font, own);
      for (const at of [0, 4]) {
        const rise = riseOf(char, at, direction) / char.size;
        own.ascent = Math.max(own.ascent, rise);
        own.descent = Math.min(own.descent, rise);
      }
    }
  }
  return line => {
    if (!line.chars.some(({ font }) => heights.has(font))) return line;
    const chars = line.chars.map(char => {
      const own = heights.get(char.font);
      if (!own) return char;
      const c = signs.get(placeOf(char.origin))?.shift() ?? char.c;
      const isDigit = NAMED_DIGIT.test(c) && !fontsWithDigits.has(char.font);
      return { ...withHeights(char, own, line.direction), c: isDigit ? String(c.charCodeAt(0)) : c };
    });
    return { ...line, text: chars.map(({ c }) => c).join(''), chars, bbox: extentOf(chars) };
  };
}

/** How far a corner of its box lies above the baseline. */
function riseOf({ quad, origin: [x, y] }: TextChar, at: number, [dx, dy]: TextLine['direction']): number {
  return (quad[at]! - x) * dy - (quad[at + 1]! - y) * dx;
}

/** The width stays. Some of these fonts are drawn upside down, and so were their boxes. */
function withHeights(char: TextChar, { ascent, descent }: Heights, [dx, dy]: TextLine['direction']): TextChar {
  const { quad, origin, size } = char;
  const alongs = [0, 2, 4, 6].map(at => (quad[at]! - origin[0]) * dx + (quad[at + 1]! - origin[1]) * dy);
  const [start, end] = [Math.min(...alongs), Math.max(...alongs)];
  const corner = (along: number, rise: number) =>
    [origin[0] + along * dx + rise * size * dy, origin[1] + along * dy - rise * size * dx] as const;
  const corners = [corner(start, ascent), corner(end, ascent), corner(start, descent), corner(end, descent)];
  return { ...char, quad: corners.flat() as Quad<'shown'>, size: (ascent - descent) * size };
}
