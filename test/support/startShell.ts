// Starts the main process's code on the fake desktop runtime.
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { FakeDesktop } from '../../src/desktop/fake/FakeDesktop';
import type { Application, Sender } from '../../src/desktop/types';
import { startUp } from '../../src/main/startUp';
import { CHANNEL_PREFIX } from '../../src/shared/bridgeMessages';
import type { Answer, Channel } from '../../src/shared/requests';
import { temporaryFolder } from './temporaryFolder';

interface ShellSetting {
  argv?: string[];
  app?: Partial<Application>;
  /** Runs before the start. */
  prepare?(desktop: FakeDesktop): void;
}

export async function startShell({ argv = [], app, prepare }: ShellSetting = {}) {
  const desktop = new FakeDesktop(join(temporaryFolder(), 'data'), app);
  /** As the page would. */
  const ask = async <C extends Channel>(channel: C, payload?: unknown, sender?: Partial<Sender>) =>
    desktop.request(CHANNEL_PREFIX + channel, payload, sender) as Promise<Answer<C>>;
  /** The events that the newest window's page has been sent. */
  const heard = () => desktop.window.sent.map(([channel, ...payload]) => [channel.slice(CHANNEL_PREFIX.length), ...payload]);

  prepare?.(desktop);
  await startUp(desktop, argv);
  // Waits for the writes to the list of recent files, before their folder is removed.
  onTestFinished(() => ask('recent-list').then(ignore, ignore));
  return { desktop, ask, heard };
}

function ignore(): void {}
