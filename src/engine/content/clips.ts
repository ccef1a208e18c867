// Where the clips of a graphics state lie, which it keeps as content that sets them again in user space.
import type { Point } from '../base/geometry';
import { latinBytes } from '../base/latinText';
import { parseContent } from './syntax/parseContent';

/** Its corners, and the control points of its curves. */
export function clipPoints(clip: string): Point[] {
  return parseContent(latinBytes(clip)).operations.flatMap(({ operator, operands }) => {
    const numbers = operands.map(Number);
    if (operator !== 're') return numbers.flatMap((x, index): Point[] => (index % 2 ? [] : [[x, numbers[index + 1]!]]));
    const [x, y, width, height] = numbers as [number, number, number, number];
    return [
      [x, y],
      [x + width, y],
      [x + width, y + height],
      [x, y + height],
    ];
  });
}
