// The fields for colour, opacity and sizes, which the inspector and the tool options share.
import { useState, type ComponentProps } from 'react';
import type { RGB } from '../../../../shared/operations/annots';
import { hexToRgb, rgbToHex } from '../../../kit/colors';
import { Field } from '../../../kit/forms';
import { NumberInput, Slider, Swatch } from '../../../kit/inputs';
import { SettledColorPicker } from '../../../kit/settledInputs';
import './panels.css';

const SWATCHES: { name: string; color: RGB }[] = [
  { name: 'yellow', color: [1, 0.85, 0.2] },
  { name: 'green', color: [0.55, 0.85, 0.35] },
  { name: 'light blue', color: [0.4, 0.75, 1] },
  { name: 'pink', color: [1, 0.55, 0.75] },
  { name: 'red', color: [0.83, 0.13, 0.15] },
  { name: 'blue', color: [0.12, 0.3, 0.85] },
  { name: 'dark green', color: [0.1, 0.55, 0.22] },
  { name: 'black', color: [0, 0, 0] },
];

interface SwatchesProps {
  title: string;
  /** The name that is read aloud. */
  label?: string;
  value: RGB | null;
  onChange(color: RGB): void;
  /** With it, "None" is offered. */
  onNone?(): void;
}

export function Swatches({ title, label = title, value, onChange, onNone }: SwatchesProps) {
  const chosen = value && rgbToHex(value);
  return (
    <Field label={title} stacked>
      <div role="group" aria-label={label} className="swatches">
        {onNone && <Swatch label={`${label}: none`} title="None" chosen={!value} onClick={onNone} />}
        {SWATCHES.map(({ name, color }) => {
          const hex = rgbToHex(color);
          return (
            <Swatch
              key={hex}
              label={`${label} ${hex}`}
              title={hex}
              colorName={name}
              color={hex}
              chosen={hex === chosen}
              onClick={() => onChange(color)}
            />
          );
        })}
        <SettledColorPicker
          aria-label={`${label}: custom`}
          value={chosen ?? '#000000'}
          onSettle={hex => onChange(hexToRgb(hex))}
        />
      </div>
    </Field>
  );
}

export function OpacityField({ label, value, onChange }: { label: string; value: number; onChange(opacity: number): void }) {
  const percent = Math.round(value * 100);
  return (
    <Field label={`Opacity ${percent}%`}>
      <Slider
        aria-label={label}
        min={10}
        max={100}
        step={5}
        value={percent}
        onChange={event => onChange(event.target.valueAsNumber / 100)}
      />
    </Field>
  );
}

type SizeProps = Omit<ComponentProps<'input'>, 'onChange'> & { label: string; value: number; onChange(size: number): void };

/** Shows what is typed while it has the focus, and tells every number on the way; NaN for an empty field. */
export function SizeField({ label, value, onChange, ...props }: SizeProps) {
  const [typed, setTyped] = useState<string>();
  return (
    <Field label={label}>
      <NumberInput
        {...props}
        unit="pt"
        value={typed ?? Number(value.toFixed(2))}
        onBlur={() => setTyped(undefined)}
        onChange={({ target }) => {
          setTyped(target.value);
          onChange(target.valueAsNumber);
        }}
      />
    </Field>
  );
}
