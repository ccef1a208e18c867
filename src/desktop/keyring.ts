// Encrypts small secrets under one random key that the system's keyring holds.
// Where no keyring answers, the backend is "basic_text" and the key lies in a file that only the user can read.
import { randomBytes } from 'node:crypto';
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { KEY_BYTES, seal, unseal } from './cipher';
import { messageOf } from '../shared/errorCodes';
import type { Keyring } from './types';

export class KeyringLocked extends Error {}

/** A place for the key, as Base64 text. */
export interface KeyHolder {
  /** Null when it holds no key yet; fails when it does not answer, and with `KeyringLocked` when the user has declined. */
  read(): Promise<string | null>;
  write(key: string): Promise<void>;
}

/** The first byte of encrypted data tells whose key it is under. */
const UNDER_SYSTEM_KEY = 1;
const UNDER_FILE_KEY = 2;

/** Neither loads the native package nor asks the system before the first use. */
export function createKeyring(userData: string, platform: string = process.platform, system = systemKeyring()): Keyring {
  // Asked once per run: a user who has declined to unlock the keyring is not asked again at every snapshot.
  const systemKey = once(() => keyOf(system));
  const fileKey = once(() => keyOf(keyFile(join(userData, 'basic-keyring.key'))));
  const systemAnswers = () => systemKey().then(Boolean, () => false);
  const available = async () => platform === 'linux' || systemAnswers();

  return {
    available,
    backend: () =>
      systemKey().then(
        () => 'system',
        error => (error instanceof KeyringLocked ? 'locked' : 'basic_text'),
      ),

    async encrypt(text) {
      if (!(await available())) throw new Error('The keyring of this system does not answer.');
      const [mark, key] = (await systemAnswers()) ? [UNDER_SYSTEM_KEY, systemKey] : [UNDER_FILE_KEY, fileKey];
      return Buffer.concat([Uint8Array.of(mark), seal(await key(), Buffer.from(text))]);
    },

    async decrypt(bytes) {
      const isUnderFileKey = bytes[0] === UNDER_FILE_KEY;
      const key = await (isUnderFileKey ? fileKey() : systemKey());
      return { text: unseal(key, bytes.subarray(1)).toString(), shouldReEncrypt: isUnderFileKey && (await systemAnswers()) };
    },
  };
}

function once<T>(make: () => T): () => T {
  let made: T | undefined;
  return () => (made ??= make());
}

/** Makes the key when there is none. Only that shows whether a keyring works: one without a collection answers, but keeps nothing. */
async function keyOf(holder: KeyHolder): Promise<Buffer> {
  if (!(await holder.read())) await holder.write(randomBytes(KEY_BYTES).toString('base64'));
  const key = await holder.read();
  if (!key) throw new Error('The keyring did not keep the key.');
  return Buffer.from(key, 'base64');
}

function systemKeyring(): KeyHolder {
  async function entry() {
    const { AsyncEntry } = await import('@napi-rs/keyring');
    // Left to itself, the package falls back on the kernel's keyring, which forgets the key at the next boot.
    return new AsyncEntry('Pellix PDF', 'Storage key', { linux: { store: 'secret-service' } });
  }
  return {
    async read() {
      try {
        return await (await entry()).getPassword();
      } catch (cause) {
        if (/prompt was dismissed|is locked/i.test(messageOf(cause)))
          throw new KeyringLocked('The keyring is locked.', { cause });
        throw cause;
      }
    },
    write: async key => (await entry()).setPassword(key),
  };
}

function keyFile(path: string): KeyHolder {
  console.warn(`Warning: a key that no keyring protects is in use. Whoever can read ${path} can read what it encrypts.`);
  return {
    async read() {
      try {
        return await readFile(path, 'utf8');
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
        throw error;
      }
    },
    async write(key) {
      await mkdir(dirname(path), { recursive: true, mode: 0o700 });
      await writeFile(`${path}.new`, key, { mode: 0o600, flush: true });
      await rename(`${path}.new`, path);
    },
  };
}
