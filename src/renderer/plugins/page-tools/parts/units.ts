// Lengths as the page tools show them, and paper sizes.
import type { PageSize } from '../../../../shared/operations/pages';
import { POINTS_PER_UNIT, type LengthUnit } from '../../../kit/lengths';

/** Into how many parts a unit is divided for showing. */
const SHOWN_PARTS: Record<LengthUnit, number> = { mm: 10, in: 100, pt: 1 };

export function fromPoints(points: number, unit: LengthUnit): number {
  return Math.round((points / POINTS_PER_UNIT[unit]) * SHOWN_PARTS[unit]) / SHOWN_PARTS[unit];
}

export function toPoints(value: number, unit: LengthUnit): number {
  return value * POINTS_PER_UNIT[unit];
}

/** In points, to a hundredth. */
function mm(value: number): number {
  return Math.round(toPoints(value, 'mm') * 100) / 100;
}

/** Upright. */
export const PAPER = {
  A3: [mm(297), mm(420)],
  A4: [mm(210), mm(297)],
  A5: [mm(148), mm(210)],
  Letter: [612, 792],
  Legal: [612, 1008],
  Tabloid: [792, 1224],
} satisfies Record<string, PageSize>;
export type PaperName = keyof typeof PAPER;
export const PAPER_NAMES = Object.keys(PAPER) as PaperName[];

export type Orientation = 'portrait' | 'landscape';

export function paperSize(name: PaperName, orientation: Orientation): PageSize {
  const [width, height] = PAPER[name];
  return orientation === 'landscape' ? [height, width] : [width, height];
}
