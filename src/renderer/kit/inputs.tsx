// Fields for numbers and colours. Name each with a `<label>` or with `aria-label`.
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
