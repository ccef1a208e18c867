// The rows that the forms of the document tools are made of.
import { useId, useLayoutEffect, useRef, type CSSProperties, type ReactNode } from 'react';
import { Button } from './Button';
import { classNames } from './classNames';

interface FieldProps {
  label: string;
  /** The label stands above the control instead of beside it. */
  stacked?: boolean;
  /** The control, and after it a `<small>` with help or an `ErrorText`. */
  children: ReactNode;
}

export function Field({ label, stacked, children }: FieldProps) {
  const labelId = useId();
  const ref = useRef<HTMLDivElement>(null);
  const controls = () => [...ref.current!.querySelectorAll<HTMLInputElement>('input, select, textarea')];
  // A group's name is not its control's, and nobody should have to write the label twice.
  useLayoutEffect(() => {
    for (const control of controls()) if (!hasName(control)) control.setAttribute('aria-labelledby', labelId);
  });
  return (
    <div ref={ref} role="group" aria-labelledby={labelId} className={classNames('field', stacked && 'stacked')}>
      <span id={labelId} className="label" onClick={() => controls()[0]?.focus()}>
        {label}
      </span>
      {children}
    </div>
  );
}

function hasName(control: HTMLInputElement): boolean {
  return control.matches('[aria-label], [aria-labelledby]') || Boolean(control.labels?.length);
}

export function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <fieldset>
      <legend>{title}</legend>
      {children}
    </fieldset>
  );
}

interface CheckProps {
  label: string;
  checked: boolean;
  onChange(checked: boolean): void;
  help?: string;
  count?: number;
  disabled?: boolean;
  /** Makes it one of a choice: the name that it shares with the others. */
  radio?: string;
  testId?: string;
}

export function Check({ label, checked, onChange, help, count, disabled, radio, testId }: CheckProps) {
  return (
    <label className="check">
      <input
        type={radio ? 'radio' : 'checkbox'}
        name={radio}
        checked={checked}
        disabled={disabled}
        data-testid={testId}
        onChange={event => onChange(event.target.checked)}
      />
      <span>
        {label}
        {count !== undefined && <span className="count"> {count}</span>}
        {help && <small>{help}</small>}
      </span>
    </label>
  );
}

interface ProgressProps {
  label: string;
  done: number;
  /** 0 while it isn't known. */
  total: number;
  onCancel?(): void;
}

export function Progress({ label, done, total, onCancel }: ProgressProps) {
  const percent = total > 0 ? Math.min(100, Math.round((done / total) * 100)) : 0;
  return (
    <div role="status" aria-live="polite" className="progress">
      <span>
        {label}
        {total > 0 && (
          <span className="count">
            {' '}
            {done} of {total}
          </span>
        )}
      </span>
      {onCancel && <Button onClick={() => onCancel()}>Cancel</Button>}
      <div
        role="progressbar"
        aria-label={label}
        aria-valuenow={percent}
        className={classNames('bar', total === 0 && 'endless')}
        style={{ '--value': `${percent}%` } as CSSProperties}
      />
    </div>
  );
}
