// Controls that belong together: toolbars, tabs, panels and a choice among a few.
import { useId, type ComponentProps, type ReactNode } from 'react';
import { Button } from './Button';
import { classNames } from './classNames';

export function Toolbar({ label = 'Tools', className, ...props }: ComponentProps<'div'> & { label?: string }) {
  return <div role="toolbar" aria-label={label} className={classNames('toolbar', className)} {...props} />;
}

/** Its children have the role "tab". A `className` takes the place of the usual look, which is that of a `SegmentedControl`. */
export function Tabs({ className = 'segmented', ...props }: ComponentProps<'div'>) {
  return <div role="tablist" className={className} {...props} />;
}

export function Panel({ title, className, children }: { title: string; className?: string; children?: ReactNode }) {
  const titleId = useId();
  return (
    <section aria-labelledby={titleId} className={classNames('group', className)}>
      <h3 id={titleId} className="panel-title">
        {title}
      </h3>
      {children}
    </section>
  );
}

interface SegmentedControlProps<Option> {
  label: string;
  options: readonly Option[];
  value: Option;
  onChange(option: Option): void;
}

export function SegmentedControl<Option extends string>({ label, options, value, onChange }: SegmentedControlProps<Option>) {
  return (
    <div role="group" aria-label={label} className="segmented">
      {options.map(option => (
        // The browser finds no name in a single letter that is styled as a first letter.
        <Button key={option} aria-label={option} aria-pressed={option === value} onClick={() => onChange(option)}>
          <span>{option}</span>
        </Button>
      ))}
    </div>
  );
}
