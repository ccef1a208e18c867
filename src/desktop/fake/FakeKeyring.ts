// A keyring whose state a test sets. Each one has a key of its own, like each account.
import { randomBytes } from 'node:crypto';
import { KEY_BYTES, seal, unseal } from '../cipher';
import type { Keyring } from '../types';

export class FakeKeyring implements Keyring {
  readonly state = { available: true, backend: 'system', shouldReEncrypt: false };
  private readonly key = randomBytes(KEY_BYTES);

  async available() {
    return this.state.available;
  }
  async backend() {
    return this.state.backend;
  }
  async encrypt(text: string): Promise<Uint8Array> {
    return seal(this.key, Buffer.from(text));
  }
  async decrypt(bytes: Uint8Array) {
    return { text: unseal(this.key, bytes).toString(), shouldReEncrypt: this.state.shouldReEncrypt };
  }
}
