// What the window tells the user in a sentence.
import { CircleAlert, LoaderCircle, TriangleAlert, type LucideIcon } from 'lucide-react';
import { Children, type ReactNode } from 'react';
import { Button } from './Button';
import { classNames } from './classNames';
import { hintText } from './shortcutHints';

/** Stands in for an empty list: one sentence, which names the next step where there is one. */
export function EmptyState({ icon: Icon, children }: { icon: LucideIcon; children: ReactNode }) {
  return (
    <div className="empty">
      <Icon />
      {withHints(children)}
    </div>
  );
}

/** With `onClose` it stays until the user closes it. */
export function Toast({ children, onClose }: { children: ReactNode; onClose?(): void }) {
  return (
    <div role="status" className="toast">
      {withHints(children)}
      {onClose && (
        <Button className="link" onClick={onClose}>
          Close
        </Button>
      )}
    </div>
  );
}

/** In a low window, the field that it stands at may be the last one in view. */
function comeIntoView(error: HTMLElement | null): void {
  error?.scrollIntoView({ block: 'nearest' });
}

/** Stands at a field or in a dialog's footer. Draws nothing while there is no error. */
export function ErrorText({ children }: { children?: ReactNode }) {
  if (!children) return null;
  return (
    <p ref={comeIntoView} role="alert" className="error">
      <CircleAlert />
      {children}
    </p>
  );
}

/** A quiet remark on what a dialog will do. */
export function Note({ children }: { children: ReactNode }) {
  return <p className="note">{children}</p>;
}

/** What the user should know before going on. */
export function Notice({ children }: { children: ReactNode }) {
  return (
    <p className="notice" role="status">
      <TriangleAlert />
      {children}
    </p>
  );
}

/** Stands in a dialog's footer while its action is under way. */
export function Working({ progress }: { progress?: string }) {
  return (
    <p role="status" className="working">
      <LoaderCircle />
      {progress || 'Working…'}
    </p>
  );
}

/** A word or two that mark a row. */
export function Tag({ tone, children }: { tone?: 'warning' | 'success'; children: ReactNode }) {
  return <span className={classNames('tag', tone)}>{children}</span>;
}

function withHints(children: ReactNode): ReactNode {
  return Children.map(children, child => (typeof child === 'string' ? hintText(child) : child));
}
