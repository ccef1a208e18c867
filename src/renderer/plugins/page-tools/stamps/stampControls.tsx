// The controls that several stamp dialogs have.
import type { StampFamily } from '../../../../shared/operations/pageStamps';
import { ARABIC_FAMILY } from '../../../../shared/text/fontNames';
import { Select, type Option } from '../../../kit/choices';
import { Check, Field } from '../../../kit/forms';
import { ColorPicker, NumberInput, Slider } from '../../../kit/inputs';
import { LEAST_TEXT_SIZE, type TextStyle } from './textStyle';

const FONT_OPTIONS: Option<StampFamily>[] = [
  ['Helvetica', 'Sans serif (Helvetica)'],
  ['Times', 'Serif (Times)'],
  ['Courier', 'Monospace (Courier)'],
  [ARABIC_FAMILY, 'Arabic (Noto Naskh)'],
];

interface TextStyleLineProps {
  style: TextStyle;
  mostSize: number;
  onChange(change: Partial<TextStyle>): void;
}

export function TextStyleLine({ style: { font, size, color, bold }, mostSize, onChange }: TextStyleLineProps) {
  return (
    <div className="inline">
      <Select label="Font" options={FONT_OPTIONS} value={font} onChange={font => onChange({ font })} />
      <label className="stamp-number">
        Size
        <NumberInput
          aria-label="Text size"
          unit="pt"
          min={LEAST_TEXT_SIZE}
          max={mostSize}
          value={size}
          onChange={event => onChange({ size: event.target.value })}
        />
      </label>
      <ColorPicker aria-label="Text colour" value={color} onChange={event => onChange({ color: event.target.value })} />
      <Check label="Bold" checked={bold} disabled={font === ARABIC_FAMILY} onChange={bold => onChange({ bold })} />
    </div>
  );
}

interface PercentFieldProps {
  label: string;
  /** The slider's own name, where it is not the label. */
  name?: string;
  /** What follows the value. */
  unit?: string;
  value: number;
  onChange(value: number): void;
}

export function PercentField({ label, name = label, unit = '%', value, onChange }: PercentFieldProps) {
  return (
    <Field label={label}>
      <div className="inline stamp-percent">
        <Slider aria-label={name} min={5} max={100} value={value} onChange={event => onChange(Number(event.target.value))} />
        {/* As wide as it is at 100, or the slider would change its length under the pointer. */}
        <span data-widest={`100${unit}`}>{`${value}${unit}`}</span>
      </div>
    </Field>
  );
}
