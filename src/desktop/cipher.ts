// AES-256-GCM in the form in which it is stored: initialisation vector, ciphertext, authentication tag.
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';

const ALGORITHM = 'aes-256-gcm';
const VECTOR_BYTES = 12;
const TAG_BYTES = 16;

export const KEY_BYTES = 32;

export function seal(key: Uint8Array, plain: Uint8Array): Buffer {
  const vector = randomBytes(VECTOR_BYTES);
  const cipher = createCipheriv(ALGORITHM, key, vector);
  return Buffer.concat([vector, cipher.update(plain), cipher.final(), cipher.getAuthTag()]);
}

/** Fails when the key is another one or a byte was changed. */
export function unseal(key: Uint8Array, sealed: Uint8Array): Buffer {
  const decipher = createDecipheriv(ALGORITHM, key, sealed.subarray(0, VECTOR_BYTES), { authTagLength: TAG_BYTES });
  decipher.setAuthTag(sealed.subarray(-TAG_BYTES));
  const plain = decipher.update(sealed.subarray(VECTOR_BYTES, -TAG_BYTES));
  decipher.final(); // checks the tag; in this mode it adds no bytes
  return plain;
}
