// Lengths and paper sizes. Lengths are points everywhere; a unit is only how a dialog shows and reads them.
import type { PageSize } from '../../../../shared/operations/pages';
import { readPreference, writePreference } from '../../../kit/preferences';

export const UNITS = ['mm', 'in', 'pt'] as const;
export type LengthUnit = (typeof UNITS)[number];

const UNIT_KEY = 'pellix.units';
const UNIT_FACTOR: Record<LengthUnit, number> = { mm: 72 / 25.4, in: 72, pt: 1 };
/** Into how many parts a unit is divided for showing. */
const SHOWN_PARTS: Record<LengthUnit, number> = { mm: 10, in: 100, pt: 1 };

export function fromPoints(points: number, unit: LengthUnit): number {
  return Math.round((points / UNIT_FACTOR[unit]) * SHOWN_PARTS[unit]) / SHOWN_PARTS[unit];
}

export function toPoints(value: number, unit: LengthUnit): number {
  return value * UNIT_FACTOR[unit];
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

export function storedUnit(): LengthUnit {
  const stored = readPreference(UNIT_KEY);
  return UNITS.find(unit => unit === stored) ?? 'mm';
}

export function saveUnit(unit: LengthUnit): void {
  writePreference(UNIT_KEY, unit);
}
