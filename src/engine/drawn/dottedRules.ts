// Makes rules of the squares in which browsers draw dotted lines. As art, each would take the text beside it into a picture.
import { height, width } from '../base/boxes';
import { union } from '../base/geometry';
import { groupBy, stretches } from '../base/groups';
import type { Drawing, Fill } from './drawing';
import { ruleAlong, THICKEST_RULE } from './sortPath';

/** Under the "c." of a date stand no more. */
const FEWEST_DOTS = 3;
/** In dots. */
const WIDEST_GAP = 2.5;

/** Changes the drawing. */
export function dottedRules(drawing: Drawing): void {
  for (const axis of [0, 1] as const) {
    const dots = drawing.fills.filter(({ rect }) => width(rect) <= THICKEST_RULE && height(rect) <= THICKEST_RULE);
    const across = 1 - axis;
    const lines = groupBy(dots, ({ rect, color }) => [rect[across]!.toFixed(1), rect[across + 2]!.toFixed(1), color].join());
    const goesOn = ({ rect }: Fill, line: Fill[]) => {
      const last = line.at(-1)!.rect;
      return rect[axis] - last[axis + 2]! <= WIDEST_GAP * (last[across + 2]! - last[across]!);
    };
    const found = lines
      .flatMap(line =>
        stretches(
          line.sort((a, b) => a.rect[axis] - b.rect[axis]),
          goesOn,
        ),
      )
      .filter(line => line.length >= FEWEST_DOTS);
    for (const line of found) {
      const rect = line.map(dot => dot.rect).reduce(union);
      drawing.rules.push(ruleAlong(rect, Math.min(width(rect), height(rect)), line[0]!.color));
    }
    const taken = new Set(found.flat());
    drawing.fills = drawing.fills.filter(fill => !taken.has(fill));
  }
}
