// Encrypts small secrets under one random key that the system's keyring holds.
// Where no keyring answers, the backend is "basic_text" and the key lies in a file that only the user can read.
import { randomBytes } from 'node:crypto';
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { KEY_BYTES, seal, unseal } from './cipher';
import type { Keyring } from './types';

/** A place for the key, as Base64 text. */
export interface KeyHolder {
  /** Null when it holds no key yet; fails when it does not answer. */
  read(): Promise<string | null>;
  write(key: string): Promise<void>;
}

/** The first byte of encrypted data tells whose key it is under. */
const UNDER_SYSTEM_KEY = 1;
const UNDER_FILE_KEY = 2;

/** Neither loads the native package nor asks the system before the first use. */
export function createKeyring(userData: string, platform: string = process.platform, system = systemKeyring()): Keyring {
  const systemKey = new Key(system);
  const fileKey = new Key(keyFile(join(userData, 'basic-keyring.key')));
  let answer: Promise<boolean> | undefined;
  // Asked once per run: a user who has declined to unlock the keyring is not asked again at every snapshot.
  const systemAnswers = () =>
    (answer ??= systemKey.stored().then(
      () => true,
      () => false,
    ));
  const available = async () => platform === 'linux' || systemAnswers();

  return {
    available,
    backend: async () => ((await systemAnswers()) ? 'system' : 'basic_text'),

    async encrypt(text) {
      if (!(await available())) throw new Error('The keyring of this system does not answer.');
      const [mark, key] = (await systemAnswers()) ? [UNDER_SYSTEM_KEY, systemKey] : [UNDER_FILE_KEY, fileKey];
      return Buffer.concat([Uint8Array.of(mark), seal(await key.storedOrNew(), Buffer.from(text))]);
    },

    async decrypt(bytes) {
      const isUnderFileKey = bytes[0] === UNDER_FILE_KEY;
      const key = await (isUnderFileKey ? fileKey : systemKey).stored();
      if (!key) throw new Error('The key of this data is not in the keyring.');
      return { text: unseal(key, bytes.subarray(1)).toString(), shouldReEncrypt: isUnderFileKey && (await systemAnswers()) };
    },
  };
}

/** The key of one holder, which is asked once per run and given a key only when it surely has none. */
class Key {
  private reading?: Promise<Buffer | null>;
  private making?: Promise<Buffer>;

  constructor(private readonly holder: KeyHolder) {}

  stored(): Promise<Buffer | null> {
    return this.making ?? (this.reading ??= this.read());
  }

  async storedOrNew(): Promise<Buffer> {
    return (await this.stored()) ?? (this.making ??= this.make());
  }

  private async read(): Promise<Buffer | null> {
    const text = await this.holder.read();
    return text ? Buffer.from(text, 'base64') : null;
  }

  private async make(): Promise<Buffer> {
    try {
      // The program may have run with another data folder since this one last looked.
      if (!(await this.read())) await this.holder.write(randomBytes(KEY_BYTES).toString('base64'));
      const key = await this.read();
      if (!key) throw new Error('The keyring did not keep the key.');
      return key;
    } catch (error) {
      this.making = undefined;
      throw error;
    }
  }
}

function systemKeyring(): KeyHolder {
  async function entry() {
    const { AsyncEntry } = await import('@napi-rs/keyring');
    // Left to itself, the package falls back on the kernel's keyring, which forgets the key at the next boot.
    return new AsyncEntry('Pellix PDF', 'Storage key', { linux: { store: 'secret-service' } });
  }
  return { read: async () => (await entry()).getPassword(), write: async key => (await entry()).setPassword(key) };
}

function keyFile(path: string): KeyHolder {
  let hasWarned = false;
  return {
    async read() {
      if (!hasWarned)
        console.warn(`Warning: a key that no keyring protects is in use. Whoever can read ${path} can read what it encrypts.`);
      hasWarned = true;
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
