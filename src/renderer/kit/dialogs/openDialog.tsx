// The modal of the document tools: a dialog that answers a promise.
import type { ReactNode } from 'react';
import { mountDetachedRoot } from './mountDetachedRoot';
import { PluginDialog } from './PluginDialog';

/** Answers what the content first gives to `close`, and nothing when the dialog is dismissed. */
export function openDialog<T = void>(
  title: string,
  render: (close: (value?: T) => void) => ReactNode,
  { wide = false } = {},
): Promise<T | undefined> {
  return new Promise(resolve => {
    let closed = false;
    const dialog = <PluginDialog title={title} wide={wide} onClose={() => close()} render={() => render(close)} />;
    const unmount = mountDetachedRoot(dialog, 'tool-dialog-root');

    function close(value?: T): void {
      if (closed) return;
      closed = true;
      unmount();
      resolve(value);
    }
  });
}
