// The signatures, initials and stamps that the user keeps for later, in one encrypted file.
import { readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { requests, type Answer, type SignItem } from '../../shared/requests';
import { makePrivateFolder, unlessMissing } from '../files/disk';
import { isRecord } from '../files/jsonFile';
import { Queue } from '../files/Queues';
import { saveAtomically } from '../files/saveAtomically';

export interface EncryptionProvider {
  availability(): Promise<{ ok: true } | { ok: false; reason: string }>;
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
    if (!bytes) return { items: [] };
    const decoded = await decode(bytes).catch(() => null);
    if (!decoded) return { reason: 'Saved signatures could not be decrypted on this account.', items: [] };
    if (decoded.rotate) await write(decoded.items).catch(() => {}); // the next load tries again
    return { items: decoded.items };
  }

  async function load(): Promise<SignStoreLoad> {
    const availability = await provider.availability();
    return availability.ok
      ? { available: true, ...(await read()) }
      : { available: false, reason: availability.reason, items: [] };
  }

  async function save(items: SignItem[]): Promise<SignStoreSave> {
    const availability = await provider.availability();
    if (!availability.ok) return { saved: false, reason: availability.reason };
    await write(itemList.parse(items));
    return { saved: true };
  }

  return { load: () => queue.run(load), save: (items: SignItem[]) => queue.run(() => save(items)) };
}
