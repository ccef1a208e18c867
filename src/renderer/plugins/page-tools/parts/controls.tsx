// The lists and the length field of the page tools.
import { useState } from 'react';
import { clamp } from '../../../../shared/clamp';
import type { PaperName } from '../../../../shared/paperSizes';
import type { Option } from '../../../kit/choices';
import { NumberInput } from '../../../kit/inputs';
import type { LengthUnit } from '../../../kit/lengths';
import { fromPoints, PAPER_NAMES, toPoints, type Orientation } from './units';

export const PAPER_OPTIONS = PAPER_NAMES.map((name): Option<PaperName> => [name, name]);
export const ORIENTATION_OPTIONS: Option<Orientation>[] = [
  ['portrait', 'Portrait'],
  ['landscape', 'Landscape'],
];

/** For a field beside a radio button, which its focus chooses. Tab passes it over until then, and so changes no choice. */
export function fieldOfRadio(isChosen: boolean, choose: () => void) {
  return isChosen ? {} : { tabIndex: -1, onFocus: choose };
}

const STEP: Record<LengthUnit, number> = { mm: 0.5, in: 0.05, pt: 1 };
const SAME_WITHIN_POINTS = 0.01;

/** `points`, `min` and `max` are in points. */
interface LengthInputProps {
  label: string;
  points: number;
  unit: LengthUnit;
  min?: number;
  max?: number;
  disabled?: boolean;
  onChange(points: number): void;
}

/** What was typed stays as it is, even out of bounds, until the unit changes or the length is set from outside. */
export function LengthInput({ label, points, unit, min = 0, max = 2000, disabled, onChange }: LengthInputProps) {
  const [typed, setTyped] = useState<{ text: string; unit: LengthUnit; points: number } | null>(null);
  if (typed && (typed.unit !== unit || Math.abs(typed.points - points) > SAME_WITHIN_POINTS)) setTyped(null);

  function take({ value: text, valueAsNumber }: HTMLInputElement): void {
    if (!Number.isFinite(valueAsNumber)) return setTyped({ text, unit, points });
    const passed = clamp(toPoints(valueAsNumber, unit), min, max);
    setTyped({ text, unit, points: passed });
    onChange(passed);
  }

  return (
    <NumberInput
      aria-label={label}
      unit={unit}
      step={STEP[unit]}
      min={fromPoints(min, unit)}
      max={fromPoints(max, unit)}
      disabled={disabled}
      value={typed?.text ?? fromPoints(points, unit)}
      onChange={event => take(event.target)}
    />
  );
}
