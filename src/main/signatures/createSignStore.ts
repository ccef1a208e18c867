// The signatures, initials and stamps that the user keeps for later, in one encrypted file.
import { readFile, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { Queue } from '../../shared/Queues';
import { requests, type Answer, type SignItem } from '../../shared/requests';
import { makePrivateFolder, setAside, unlessMissing, whatWasSetAside } from '../files/disk';
import { isRecord } from '../files/jsonFile';
import { saveAtomically } from '../files/writing/saveAtomically';

export interface EncryptionProvider {
  availability(): Promise<{ ok: true } | { ok: false; reason: string }>;
  /** Why `decrypt` fails, in a sentence for the user. */
  whyUnreadable(): Promise<string>;
  encrypt(text: string): Promise<Uint8Array>;
  /** `rotate`: the data should be encrypted again. */
  decrypt(bytes: Uint8Array): Promise<{ plain: string; rotate: boolean }>;
}

export type SignStoreLoad = Answer<'sign-store-load'>;
export type SignStoreSave = Answer<'sign-store-save'>;

const VERSION = 1;
const itemList = requests['sign-store-save'].payload;

export function createSignStore(path: string, provider: EncryptionProvider) {
  /** Each save holds the whole list, so an earlier one must never finish after a later one. */
  const queue = new Queue();
  /** Such a list may be readable again with another keyring, so no save writes over it. */
  let isUnreadable = false;

  async function decode(bytes: Uint8Array): Promise<{ items: SignItem[]; rotate: boolean }> {
    const { plain, rotate } = await provider.decrypt(bytes);
    const stored: unknown = JSON.parse(plain);
    if (!isRecord(stored) || stored.version !== VERSION) throw new Error('Unknown saved signature format.');
    return { items: itemList.parse(stored.items), rotate };
  }

  async function write(items: SignItem[]): Promise<void> {
    const bytes = await provider.encrypt(JSON.stringify({ version: VERSION, items }));
    await makePrivateFolder(dirname(path));
    await saveAtomically(path, bytes, async written => {
      const readBack = await decode(written);
      if (JSON.stringify(readBack.items) !== JSON.stringify(items)) throw new Error('Encrypted signature store did not verify.');
    });
  }

  async function read(): Promise<Omit<SignStoreLoad, 'available'>> {
    let bytes;
    try {
      bytes = await unlessMissing(readFile(path));
    } catch {
      return { reason: 'Saved signatures could not be read.', items: [] };
    }
    const stored = bytes ? await decode(bytes).catch(() => null) : { items: [], rotate: false };
    if (!stored) return { reason: await provider.whyUnreadable(), items: [] };
    const { items, takenIn } = await withReadableAgain(stored.items);
    if (stored.rotate || takenIn.length) {
      await write(items)
        .then(() => Promise.all(takenIn.map(old => rm(old))))
        .catch(() => {}); // the next load tries again
    }
    return { items };
  }

  /** Lists that a save had set aside may be readable by now: then the keyring had only been locked. */
  async function withReadableAgain(items: SignItem[]): Promise<{ items: SignItem[]; takenIn: string[] }> {
    const takenIn: string[] = [];
    for (const old of await whatWasSetAside(path)) {
      const earlier = await readFile(old)
        .then(decode)
        .catch(() => null);
      if (!earlier) continue;
      const known = new Set(items.map(({ id }) => id));
      const all = [...earlier.items.filter(({ id }) => !known.has(id)), ...items];
      if (!itemList.safeParse(all).success) continue; // more than are kept
      items = all;
      takenIn.push(old);
    }
    return { items, takenIn };
  }

  async function load(): Promise<SignStoreLoad> {
    const availability = await provider.availability();
    if (!availability.ok) return { available: false, reason: availability.reason, items: [] };
    const stored = await read();
    isUnreadable = stored.reason !== undefined;
    return { available: true, ...stored };
  }

  async function save(items: SignItem[]): Promise<SignStoreSave> {
    const availability = await provider.availability();
    if (!availability.ok) return { saved: false, reason: availability.reason };
    const checked = itemList.parse(items);
    if (isUnreadable) await setAside(path);
    isUnreadable = false;
    await write(checked);
    return { saved: true };
  }

  return { load: () => queue.run(load), save: (items: SignItem[]) => queue.run(() => save(items)) };
}
