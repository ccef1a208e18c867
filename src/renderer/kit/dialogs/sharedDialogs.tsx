// Dialogs that plugins open in one root, which lasts while any of them holds it. They report through their own callbacks.
import type { ReactNode } from 'react';
import { create } from 'zustand';
import type { Dispose } from '../../host/types';
import { mountDetachedRoot } from './mountDetachedRoot';
import { PluginDialog } from './PluginDialog';

export interface DialogEntry {
  id: number;
  title: string;
  render(close: () => void): ReactNode;
  wide: boolean;
}

/** In the order of opening: a later one lies above an earlier one. */
const useDialogs = create<{ entries: DialogEntry[] }>(() => ({ entries: [] }));

let unmountRoot: Dispose | undefined;
let users = 0;
let lastId = 0;

/** Settles when the dialog is closed, by whatever means. A double-click on its button opens one. */
export function openSharedDialog(title: string, render: DialogEntry['render'], { wide = false } = {}): Promise<void> {
  if (useDialogs.getState().entries.at(-1)?.title === title) return Promise.resolve();
  ensureRoot();
  const entry = { id: ++lastId, title, render, wide };
  useDialogs.setState(({ entries }) => ({ entries: [...entries, entry] }));
  return new Promise(resolve => {
    const unsubscribe = useDialogs.subscribe(({ entries }) => {
      if (entries.includes(entry)) return;
      unsubscribe();
      resolve();
    });
  });
}

export function dialogOpen(): boolean {
  return useDialogs.getState().entries.length > 0;
}

/** Takes a hold on the root, and answers its release. The last release closes every dialog. */
export function mountDialogRoot(): Dispose {
  let released = false;
  users++;
  ensureRoot();
  return () => {
    if (released) return;
    released = true;
    if (--users > 0) return;
    unmountRoot?.();
    unmountRoot = undefined;
    useDialogs.setState({ entries: [] });
  };
}

function ensureRoot(): void {
  unmountRoot ??= mountDetachedRoot(<Host />, 'annot-dialog-root');
}

function Host() {
  return useDialogs(state => state.entries).map(({ id, title, render, wide }) => {
    const close = () => useDialogs.setState(({ entries }) => ({ entries: entries.filter(entry => entry.id !== id) }));
    return (
      <PluginDialog key={id} title={title} wide={wide} className="annot-dialog" onClose={close} render={() => render(close)} />
    );
  });
}
