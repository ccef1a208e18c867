// One value out of a list: in a list that drops down, or as radio buttons.
import { useId } from 'react';
import { Check } from './forms';

export type Option<Value> = readonly [value: Value, text: string];

interface ChoiceProps<Value> {
  options: readonly Option<NoInfer<Value>>[];
  value: Value;
  disabled?: boolean;
  onChange(value: NoInfer<Value>): void;
}

/** Inside a `Field` it needs no `label`. */
export function Select<Value extends string | number>({
  label,
  options,
  onChange,
  ...props
}: ChoiceProps<Value> & { label?: string }) {
  return (
    <select {...props} aria-label={label} onChange={event => onChange(options[event.target.selectedIndex]![0])}>
      {options.map(([value, text]) => (
        <option key={value} value={value}>
          {text}
        </option>
      ))}
    </select>
  );
}

/** Only the buttons: what stands around them names them and lays them out. */
export function Radios<Value>({ options, value, disabled, onChange }: ChoiceProps<Value>) {
  const group = useId();
  return options.map(([own, text]) => (
    <Check key={text} radio={group} label={text} checked={own === value} disabled={disabled} onChange={() => onChange(own)} />
  ));
}
