// The window's one plugin host, joined to the store, the engine and the window's messages.
import { useSyncExternalStore } from 'react';
import { bridge } from '../bridge';
import { PluginHost } from '../host/PluginHost';
import { documentChanges, engine, transaction } from './engine';
import { activeTab, documentRef, useApp } from './store';
import { notify, reportFailure, request, toast } from './ui';

export const host = new PluginHost({
  engine,
  transaction,
  active() {
    const tab = activeTab();
    return tab ? documentRef(tab) : null;
  },
  getSettings: () => useApp.getState().settings,
  async setSettings(patch) {
    useApp.setState({ settings: await bridge.settings.set(patch) });
  },
  ui: {
    toast,
    notify,
    prompt: (message, initial) => request('prompt', message, initial),
    confirm: async message => (await request('confirm', message)) === 'yes',
    async dialog(content, title) {
      await request('dialog', title || 'Pellix PDF', undefined, content);
    },
  },
  report: reportFailure,
});

documentChanges.add(document => {
  host.emitDocument('changed', document);
  host.emit();
});

/** Redraws the component whenever the host changes. Answers the host's version, for lists of dependencies. */
export function useHostVersion(): number {
  return useSyncExternalStore(host.subscribe, host.snapshot);
}

/** Redraws only when the picked value changes. It must be a plain value or one that the host holds, not a fresh list. */
export function useHost<T>(pick: (current: PluginHost) => T): T {
  return useSyncExternalStore(host.subscribe, () => pick(host));
}
