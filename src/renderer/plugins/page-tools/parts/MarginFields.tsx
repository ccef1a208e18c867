// The four lengths of a page's margins side by side.
import type { Margins } from '../../../../shared/operations/pages';
import { Field } from '../../../kit/forms';
import type { LengthUnit } from '../../../kit/lengths';
import { LengthInput } from './controls';

/**
 * In the order shown. The assertion keeps the names as literals, so they can index the margins and
 * be passed to onChange.
 */
const SIDES = [
  ['top', 'Top'],
  ['bottom', 'Bottom'],
  ['left', 'Left'],
  ['right', 'Right'],
] as const;

interface MarginFieldsProps {
  margins: Margins;
  /**
   * Only for showing and typing; the margins and what onChange reports stay in points.
   */
  unit: LengthUnit;
  /** In points. */
  max?: number;
  /**
   * Reports one side; the owner merges it into its margins.
   */
  onChange(side: keyof Margins, points: number): void;
}

export function MarginFields({ margins, unit, max, onChange }: MarginFieldsProps) {
  return (
    <div className="margin-fields">
      {SIDES.map(([side, label]) => (
        <Field key={side} label={label} stacked>
          <LengthInput label={label} points={margins[side]} unit={unit} max={max} onChange={points => onChange(side, points)} />
        </Field>
      ))}
    </div>
  );
}
