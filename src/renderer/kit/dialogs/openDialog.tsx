// The modal of the document tools: a dialog that answers a promise.
import type { ReactNode } from 'react';
import { DOUBLE_CLICK_MS } from './Dialog';
import { mountDetachedRoot } from './mountDetachedRoot';
import { PluginDialog } from './PluginDialog';

/** By the titles of those that are open. */
const openedAt = new Map<string, number>();

/** Answers what the content first gives to `close`, and nothing when the dialog is dismissed. A double-click on its button opens one. */
export function openDialog<T = void>(
  title: string,
  render: (close: (value?: T) => void) => ReactNode,
  { wide = false } = {},
): Promise<T | undefined> {
  if (performance.now() - openedAt.get(title)! < DOUBLE_CLICK_MS) return Promise.resolve(undefined);
  openedAt.set(title, performance.now());
  return new Promise(resolve => {
    let closed = false;
    const dialog = <PluginDialog title={title} wide={wide} onClose={() => close()} render={() => render(close)} />;
    const unmount = mountDetachedRoot(dialog, 'tool-dialog-root');

    function close(value?: T): void {
      if (closed) return;
      closed = true;
      openedAt.delete(title);
      unmount();
      resolve(value);
    }
  });
}
