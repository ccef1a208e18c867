// Makes one bar of the fills that shade a row cell by cell. Apart, one without a whole text of its own would count as art.
import { union } from '../../base/geometry';
import { groupBy, stretches } from '../../base/groups';
import { isNear } from '../../base/numbers';
import type { Fill } from '../../drawn/drawing';

/** They keep the order in which they were painted. */
export function joinFills(fills: Fill[]): Fill[] {
  const rows = groupBy(fills, ({ rect, color }) => [Math.round(rect[1]), Math.round(rect[3]), color].join());
  /** Some programs paint each cell twice. */
  const touches = ({ rect }: Fill, bar: Fill[]) => {
    const last = bar.at(-1)!.rect;
    return isNear(rect[0], last[2], 1) || (isNear(rect[0], last[0], 1) && isNear(rect[2], last[2], 1));
  };
  const bars = rows.flatMap(row => stretches(row, touches));
  const whole = new Map(bars.map(bar => [bar[0]!, bar.map(({ rect }) => rect).reduce(union)]));
  return fills.flatMap(fill => (whole.has(fill) ? { ...fill, rect: whole.get(fill)! } : []));
}
