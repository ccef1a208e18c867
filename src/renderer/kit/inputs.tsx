// Fields for numbers and colours. Name each with a `<label>` or with `aria-label`.
import { Button } from './Button';
import { useState, type ComponentProps, type CSSProperties } from 'react';

type InputProps = Omit<ComponentProps<'input'>, 'type'>;

export function NumberInput({ unit, ...props }: InputProps & { unit?: string }) {
  const input = <input type="number" {...props} />;
  if (!unit) return input;
  return (
    <span className="with-unit">
      {input}
      <span>{unit}</span>
    </span>
  );
}

export function Slider({ style, onChange, ...props }: InputProps) {
  const min = Number(props.min ?? 0);
  const max = Number(props.max ?? 100);
  // A slider that is given no `value` holds its own, and the filled part of its track must follow that.
  const [ownValue, setOwnValue] = useState(props.defaultValue ?? (min + max) / 2);
  const filled = max > min ? (Number(props.value ?? ownValue) - min) / (max - min) : 0;
  return (
    <input
      type="range"
      style={{ '--value': `${filled * 100}%`, ...style } as CSSProperties}
      onChange={event => {
        setOwnValue(event.target.value);
        onChange?.(event);
      }}
      {...props}
    />
  );
}

/** Its value is "#" and six hexadecimal digits. */
export function ColorPicker(props: InputProps) {
  return <input type="color" {...props} />;
}

interface SwatchProps {
  label: string;
  /** Without one it stands for no colour. */
  color?: string;
  /** The tooltip, where it is not the label. */
  title?: string;
  /** What the colour is called, where the label doesn't say it. */
  colorName?: string;
  chosen: boolean;
  onClick(): void;
}

/** One colour to choose. It stands in an element of the class "swatches". */
export function Swatch({ label, color, title = label, colorName, chosen, onClick }: SwatchProps) {
  return (
    <Button
      aria-label={label}
      aria-description={colorName}
      title={title}
      aria-pressed={chosen}
      className={color ? undefined : 'none'}
      style={{ background: color }}
      onClick={onClick}
    />
  );
}
