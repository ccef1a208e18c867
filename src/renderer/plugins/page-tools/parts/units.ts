// Lengths as the page tools show them, and the paper sizes that they offer.
import type { PageSize } from '../../../../shared/operations/pages';
import { PAPER, type PaperName } from '../../../../shared/paperSizes';
import { POINTS_PER_UNIT, type LengthUnit } from '../../../kit/lengths';

/** Into how many parts a unit is divided for showing. */
const SHOWN_PARTS: Record<LengthUnit, number> = { mm: 10, in: 100, pt: 1 };

export function fromPoints(points: number, unit: LengthUnit): number {
  return Math.round((points / POINTS_PER_UNIT[unit]) * SHOWN_PARTS[unit]) / SHOWN_PARTS[unit];
}

export function toPoints(value: number, unit: LengthUnit): number {
  return value * POINTS_PER_UNIT[unit];
}

export const PAPER_NAMES = Object.keys(PAPER) as PaperName[];

export type Orientation = 'portrait' | 'landscape';

export function paperSize(name: PaperName, orientation: Orientation): PageSize {
  const [width, height] = PAPER[name];
  return orientation === 'landscape' ? [height, width] : [width, height];
}
