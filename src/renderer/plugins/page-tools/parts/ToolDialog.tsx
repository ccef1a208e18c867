// The frame of a page tool.
import { classNames } from '../../../kit/classNames';
import { Dialog } from '../../../kit/dialogs/Dialog';
import { DialogForm, type DialogFormProps } from '../../../kit/dialogs/DialogForm';
import './parts.css';

/**
 * Takes whatever DialogForm takes, so a new form property needs no change here.
 */
interface ToolDialogProps extends DialogFormProps {
  title: string;
  wide?: boolean;
  className?: string;
}

/**
 * Keeps the frame's own properties and hands the rest to the form; onClose goes to both.
 */
export function ToolDialog({ title, wide, className, ...form }: ToolDialogProps) {
  return (
    <Dialog title={title} wide={wide} className={classNames('page-tool', className)} onClose={form.onClose}>
      <DialogForm {...form} />
    </Dialog>
  );
}
