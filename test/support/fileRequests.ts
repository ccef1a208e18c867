// The main process's file requests without a window: real stores on a real folder, with fake dialogs and a fake keyring.
import { FakeDialogs } from '../../src/desktop/fake/FakeDialogs';
import { FakeKeyring } from '../../src/desktop/fake/FakeKeyring';
import type { Handle } from '../../src/main/handle';
import { FontStore } from '../../src/main/fonts/FontStore';
import { registerFileRequests } from '../../src/main/registerFileRequests';
import type { FileHandle } from '../../src/shared/files';
import { requests, type Answer, type Channel, type Payload } from '../../src/shared/requests';

export function startFileRequests(userData: string, { platform = 'linux', keyring = new FakeKeyring() } = {}) {
  const dialogs = new FakeDialogs();
  const revealed: string[] = [];
  const system = { openLink: async () => {}, showInFolder: async (path: string) => void revealed.push(path) };
  const handlers = new Map<Channel, (payload: never) => unknown>();
  const handle: Handle = (channel, run) => void handlers.set(channel, run);
  const services = registerFileRequests(
    handle,
    { app: { userData, platform }, dialogs, keyring, system },
    new FontStore(platform),
  );

  async function ask<C extends Channel>(channel: C, payload?: Payload<C>): Promise<Answer<C>> {
    return handlers.get(channel)!(requests[channel].payload.parse(payload) as never) as Answer<C>;
  }

  /** Opens a file as the window does. */
  async function open(path: string): Promise<FileHandle> {
    dialogs.answers.open.push([path]);
    const [file] = await ask('open-dialog');
    await ask('read-file', file!.handle);
    await ask('recent-list'); // waits for the writing of that list, which goes on in the background
    return file!.handle;
  }

  return { ...services, dialogs, keyring, revealed, ask, open };
}

/** A copy of the bytes, as the page would send them. */
export function bufferOf(bytes: Uint8Array | string): ArrayBuffer {
  return new Uint8Array(Buffer.from(bytes)).buffer;
}
