// The content of a dialog that ends in one action: its body, and the footer with Cancel and that action.
import type { ReactNode, Ref, SyntheticEvent } from 'react';
import { Button } from '../Button';
import { classNames } from '../classNames';
import { ErrorText, Working } from '../messages';

export interface DialogFormProps {
  /** The label of the primary button. */
  action: string;
  /** The action destroys for good. */
  destroys?: boolean;
  disabled?: boolean;
  /** The action is under way: the footer says so, in the words of `progress` where there are any. */
  busy?: boolean;
  progress?: string;
  /** Closing the dialog ends that work. Other work goes on, so "Cancel" would be untrue. */
  stoppable?: boolean;
  error?: string | null | false;
  /** Further buttons, at the footer's start. */
  extra?: ReactNode;
  /** The browser refuses numbers that are out of their fields' bounds. Without it, the dialog has its own sentences. */
  checksBounds?: boolean;
  bodyClassName?: string;
  ref?: Ref<HTMLFormElement>;
  onAction(): unknown;
  onClose(): void;
  children: ReactNode;
}

/** Enter in a field does what the action's button does. */
export function DialogForm({ checksBounds, bodyClassName, ref, onAction, children, ...footer }: DialogFormProps) {
  const { action, destroys, disabled, busy, progress, stoppable, error, extra, onClose } = footer;

  function submit(event: SyntheticEvent): void {
    event.preventDefault();
    onAction();
  }

  return (
    <form ref={ref} noValidate={!checksBounds} onSubmit={submit}>
      <div className={classNames('body', bodyClassName)}>{children}</div>
      <footer>
        <div className="footer-start">
          {extra}
          <ErrorText>{error}</ErrorText>
          {busy && <Working progress={progress} />}
        </div>
        <Button onClick={() => onClose()}>{busy && !stoppable ? 'Close' : 'Cancel'}</Button>
        <Button type="submit" className={classNames('primary', destroys && 'danger')} disabled={busy || disabled}>
          {action}
        </Button>
      </footer>
    </form>
  );
}
