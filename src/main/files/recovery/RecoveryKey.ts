// The key of the encrypted recovery snapshots. On the disk it lies only as the keyring has encrypted it.
import { randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { KEY_BYTES } from '../../../desktop/cipher';
import type { Keyring } from '../../../desktop/types';
import { Queue } from '../../../shared/Queues';
import { makePrivateFolder, setAside, unlessMissing } from '../disk';
import { keyringProtection } from '../keyringProtection';
import { sameBytesAs, saveAtomically } from '../writing/saveAtomically';

export class RecoveryKey {
  /** Two first uses at once would make two keys, and the snapshot under the first could never be read. */
  private readonly queue = new Queue();

  constructor(
    private readonly path: string,
    private readonly keyring: Keyring,
    private readonly platform: string,
  ) {}

  /** Read anew at every use, and made at the first. */
  async get(use: 'reading' | 'writing'): Promise<Buffer> {
    const protection = await keyringProtection(this.keyring, this.platform);
    if (protection === 'none') throw new Error('Secure recovery is unavailable on this device.');
    if (protection === 'locked') throw new Error('Your keyring is locked. Unlock it at the next start.');
    if (protection === 'weak') throw new Error('Secure recovery requires a protected Linux keyring.');
    return this.queue.run(async () => (await this.read(use)) ?? this.make());
  }

  private async read(use: 'reading' | 'writing'): Promise<Buffer | null> {
    try {
      const stored = await unlessMissing(readFile(this.path));
      if (!stored) return null;
      const opened = await this.keyring.decrypt(stored).catch(error => (use === 'writing' ? null : Promise.reject(error)));
      if (opened) return Buffer.from(opened.text, 'base64');
      // The keyring was reset. It will never open this key again, and new snapshots need one.
      await setAside(this.path);
      return null;
    } catch (error) {
      throw new Error('Recovery encryption key could not be read.', { cause: error });
    }
  }

  private async make(): Promise<Buffer> {
    const key = randomBytes(KEY_BYTES);
    const stored = await this.keyring.encrypt(key.toString('base64'));
    await makePrivateFolder(dirname(this.path));
    await saveAtomically(this.path, stored, sameBytesAs(stored, 'Recovery encryption key could not be read.'));
    return key;
  }
}
