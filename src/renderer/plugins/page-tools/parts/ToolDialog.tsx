// The frame of a page tool: its body, and the footer with its action.
import type { FormEvent, ReactNode } from 'react';
import { Button } from '../../../kit/Button';
import { classNames } from '../../../kit/classNames';
import { Dialog } from '../../../kit/dialogs/Dialog';
import { ErrorText } from '../../../kit/messages';
import './parts.css';

interface ToolDialogProps extends FooterProps {
  title: string;
  wide?: boolean;
  className?: string;
  onAction(): unknown;
  children: ReactNode;
}

/** Enter in a field does what the action's button does. */
export function ToolDialog({ title, wide, className, onAction, children, ...footer }: ToolDialogProps) {
  function submit(event: FormEvent): void {
    event.preventDefault();
    onAction();
  }

  return (
    <Dialog title={title} wide={wide} className={classNames('page-tool', className)} onClose={footer.onClose}>
      <form noValidate onSubmit={submit}>
        <div className="body">{children}</div>
        <Footer {...footer} />
      </form>
    </Dialog>
  );
}

interface FooterProps {
  /** The label of the primary button. */
  action: string;
  disabled?: boolean;
  busy?: boolean;
  progress?: string;
  error?: string | null | false;
  /** Further buttons, at the footer's start. */
  extra?: ReactNode;
  onClose(): void;
}

function Footer({ action, disabled, busy, progress, error, extra, onClose }: FooterProps) {
  return (
    <footer>
      <div className="footer-start">
        {extra}
        <ErrorText>{error}</ErrorText>
        {busy && <Working progress={progress} />}
      </div>
      <Button onClick={() => onClose()}>Cancel</Button>
      <Button type="submit" className="primary" disabled={busy || disabled}>
        {action}
      </Button>
    </footer>
  );
}

export function Working({ progress }: { progress?: string }) {
  return (
    <p role="status" className="small muted">
      {progress || 'Working…'}
    </p>
  );
}
