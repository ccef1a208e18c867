// Signs that a page draws between its letters without being letters themselves: they are put where they are seen.
import type { TextChar, TextLine } from '../../../shared/operations/core';
import type { PlacedLetter } from '../../../shared/text/placedLetters';
import { extentOf, placed } from '../places/linePlaces';

export interface DrawnSign {
  text: string;
  origin: TextChar['origin'];
  direction: TextLine['direction'];
  size: number;
  /** In points, to where the next letter may begin. */
  advance: number;
}

/** Shares of the letters' size. */
const [SAME_BASELINE, BESIDE] = [0.1, 0.3];
const [ASCENT, DESCENT] = [0.8, 0.2];

/** Each beside the letter that it touches, else as a line of its own. */
export function withDrawnSigns(blocks: TextLine[][], signs: readonly DrawnSign[]): TextLine[][] {
  if (!signs.length) return blocks;
  const read = blocks.map(lines => [...lines]);
  let left = [...signs];
  // Several may follow each other.
  for (let count = 0; count !== left.length;) {
    count = left.length;
    left = left.filter(sign => !isPutBeside(sign, read));
  }
  return [...read, ...left.map(sign => [lineOf([charOf(sign)], sign.direction)])];
}

function isPutBeside(sign: DrawnSign, blocks: TextLine[][]): boolean {
  const char = charOf(sign);
  const own = placed(char, sign.direction);
  const [left, top, right, foot] = extentOf([char]);
  const reach = BESIDE * sign.size;
  const isNear = ([x0, y0, x1, y1]: TextLine['bbox']) =>
    x0 < right + reach && x1 > left - reach && y0 < foot + reach && y1 > top - reach;
  let nearest: { lines: TextLine[]; line: number; at: number } | undefined;
  let least = BESIDE * sign.size;
  for (const lines of blocks) {
    for (const [line, { chars, direction, bbox }] of lines.entries()) {
      if (!isNear(bbox) || direction[0] * sign.direction[0] + direction[1] * sign.direction[1] < 0.999) continue;
      for (const [at, other] of chars.entries()) {
        const { baseline, start, end } = placed(other, direction);
        if (Math.abs(baseline - own.baseline) > SAME_BASELINE * sign.size) continue;
        for (const [gap, place] of [
          [Math.abs(start - own.end), at],
          [Math.abs(own.start - end), at + 1],
        ] as const)
          if (gap < least) [nearest, least] = [{ lines, line, at: place }, gap];
      }
    }
  }
  if (!nearest) return false;
  const { lines, line, at } = nearest;
  const whole = lines[line]!.chars.toSpliced(at, 0, char);
  // Without the sign between them, a power stood too far from its number.
  const base = at ? undefined : lines[line - 1];
  const isPower = base?.chars.length && isRaisedBehind(placed(base.chars.at(-1)!, sign.direction), own);
  if (isPower) lines.splice(line - 1, 2, lineOf([...base.chars, ...whole], sign.direction));
  else lines[line] = lineOf(whole, sign.direction);
  return true;
}

const isRaisedBehind = (base: PlacedLetter, sign: PlacedLetter) =>
  sign.size < base.size &&
  sign.baseline < base.baseline &&
  sign.baseline > base.baseline - base.size &&
  Math.abs(sign.start - base.end) < BESIDE * base.size;

function charOf({ text, origin: [x, y], direction: [dx, dy], size, advance }: DrawnSign): TextChar {
  const corner = (along: number, up: number) => [x + along * dx + up * dy, y + along * dy - up * dx] as const;
  const [top, foot] = [ASCENT * size, -DESCENT * size];
  const quad: TextChar['quad'] = [...corner(0, top), ...corner(advance, top), ...corner(0, foot), ...corner(advance, foot)];
  return { c: text, origin: [x, y], quad, font: '', size, bidi: 0 };
}

const lineOf = (chars: TextChar[], direction: TextLine['direction']): TextLine => ({
  text: chars.map(({ c }) => c).join(''),
  bbox: extentOf(chars),
  direction,
  chars,
});
