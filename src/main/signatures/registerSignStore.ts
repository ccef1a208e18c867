// The requests for the saved signatures, which the keyring of the user's account protects.
import { join } from 'node:path';
import type { Keyring } from '../../desktop/types';
import { keyringProtection } from '../files/keyringProtection';
import type { Handle } from '../handle';
import { createSignStore, type EncryptionProvider } from './createSignStore';

const LOCKED = 'Your keyring is locked. Your saved signatures are there again when you unlock it at the next start.';

export function registerSignStore(
  handle: Handle,
  { userData, platform }: { userData: string; platform: string },
  keyring: Keyring,
): void {
  const store = createSignStore(join(userData, 'fill-sign', 'store.bin'), keyringProvider(keyring, platform));
  handle('sign-store-load', store.load);
  handle('sign-store-save', store.save);
}

function keyringProvider(keyring: Keyring, platform: string): EncryptionProvider {
  return {
    async availability() {
      const protection = await keyringProtection(keyring, platform);
      if (protection === 'none') return { ok: false, reason: 'This computer cannot encrypt saved signatures.' };
      if (protection === 'full' || process.env.PELLIX_ALLOW_BASIC_TEXT_KEYRING === '1') return { ok: true };
      return { ok: false, reason: protection === 'locked' ? LOCKED : 'Saving signatures needs a protected system keyring.' };
    },
    async whyUnreadable() {
      const isLocked = (await keyringProtection(keyring, platform)) === 'locked';
      return isLocked ? LOCKED : 'Saved signatures could not be decrypted on this account.';
    },
    encrypt: text => keyring.encrypt(text),
    async decrypt(bytes) {
      const { text, shouldReEncrypt } = await keyring.decrypt(bytes);
      return { plain: text, rotate: shouldReEncrypt };
    },
  };
}
