// Fields that tell their value once, when the person has settled on it, and otherwise show the value that they are given.
import { useEffect, useEffectEvent, useRef, useState, type ComponentProps } from 'react';
import { ColorPicker, NumberInput } from './inputs';

type Settled<Props, Value> = Omit<Props, 'value' | 'onChange'> & { value: Value; onSettle(value: Value): unknown };

export type SettledNumberProps = Settled<ComponentProps<typeof NumberInput>, number>;

/** Settles when it loses the focus, which Enter makes it do. What is no number is dropped, and Escape drops what was typed. */
export function SettledNumberInput({ value, onSettle, ...props }: SettledNumberProps) {
  const [draft, setDraft] = useState<string>();
  return (
    <NumberInput
      {...props}
      value={draft ?? value}
      onChange={event => setDraft(event.target.value)}
      onKeyDown={event => {
        if (event.key === 'Enter') event.currentTarget.blur();
        if (event.key === 'Escape') setDraft(undefined);
      }}
      onBlur={({ target: { valueAsNumber } }) => {
        setDraft(undefined);
        if (Number.isFinite(valueAsNumber) && valueAsNumber !== value) onSettle(valueAsNumber);
      }}
    />
  );
}

/** React's `onChange` comes with each shade under the pointer; the element's own "change" only with the chosen one. */
export function SettledColorPicker({ value, onSettle, ...props }: Settled<ComponentProps<typeof ColorPicker>, string>) {
  const input = useRef<HTMLInputElement>(null);
  const [draft, setDraft] = useState<string>();
  const settle = useEffectEvent(async (chosen: string) => {
    if (chosen !== value) await onSettle(chosen);
    setDraft(undefined);
  });
  useEffect(() => {
    const element = input.current!;
    const onChange = () => void settle(element.value);
    element.addEventListener('change', onChange);
    return () => element.removeEventListener('change', onChange);
  }, []);
  return <ColorPicker {...props} ref={input} value={draft ?? value} onChange={event => setDraft(event.target.value)} />;
}
