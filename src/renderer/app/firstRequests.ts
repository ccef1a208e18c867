// What every window asks the main process for at its start. boot.ts sends it all while the interface is still loading.
import type { FileHandle, LostWork, StartupInfo } from '../../shared/files';
import type { AppSettings } from '../../shared/requests';
import { bridge } from '../bridge';

let sent: Sent | undefined;

export function firstRequests(): Sent {
  return (sent ??= send());
}

/** The first of the files with which the window starts. Null for any other, and when it has been taken. */
export function takeFirstFile(handle: FileHandle): Promise<ArrayBuffer> | null {
  const { first } = sent ?? {};
  if (!sent || first?.handle !== handle) return null;
  sent.first = undefined;
  return first.bytes;
}

interface Sent {
  lostWork: Promise<LostWork[]>;
  settings: Promise<AppSettings>;
  startup: Promise<StartupInfo>;
  first?: { handle: FileHandle; bytes: Promise<ArrayBuffer> };
}

function send(): Sent {
  const sending: Sent = {
    // Asked before a document of this window can take their place in the list.
    lostWork: bridge.recovery.takeLost().catch(() => []),
    settings: bridge.settings.get(),
    startup: bridge.startup(),
  };
  const reading = sending.startup.then(({ files: [file] }) => {
    if (!file) return;
    sending.first = { handle: file.handle, bytes: bridge.readFile(file.handle) };
    sending.first.bytes.catch(() => {}); // told to whoever takes them
  });
  for (const answer of [sending.settings, reading]) answer.catch(() => {}); // likewise
  return sending;
}
