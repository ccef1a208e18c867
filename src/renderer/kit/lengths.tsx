// The units of lengths. Lengths are points everywhere; a unit is only how a field shows and reads them.
import { Select, type Option } from './choices';
import { readPreference, writePreference } from './preferences';

const UNITS = ['mm', 'in', 'pt'] as const;
export type LengthUnit = (typeof UNITS)[number];

export const POINTS_PER_UNIT: Record<LengthUnit, number> = { mm: 72 / 25.4, in: 72, pt: 1 };
const UNIT_OPTIONS = UNITS.map((unit): Option<LengthUnit> => [unit, unit]);
const UNIT_KEY = 'pellix.units';

/** The last choice, wherever it was made. */
export function storedUnit(usual: LengthUnit = 'mm'): LengthUnit {
  const stored = readPreference(UNIT_KEY);
  return UNITS.find(unit => unit === stored) ?? usual;
}

interface UnitSelectProps {
  label?: string;
  unit: LengthUnit;
  onChange(unit: LengthUnit): void;
}

/** Stands after the last of the lengths that it holds for. */
export function UnitSelect({ label = 'Units', unit, onChange }: UnitSelectProps) {
  function choose(chosen: LengthUnit): void {
    writePreference(UNIT_KEY, chosen);
    onChange(chosen);
  }

  return (
    <span className="units">
      <Select label={label} options={UNIT_OPTIONS} value={unit} onChange={choose} />
    </span>
  );
}
