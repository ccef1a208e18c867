// Digests and comparisons of whole files in memory.
import { createHash } from 'node:crypto';
import { setImmediate as nextTurn } from 'node:timers/promises';

/** Large data is worked through in parts of this size, between which the process answers other requests. */
export const PART_BYTES = 4 * 2 ** 20;

export const PNG_SIGNATURE = Uint8Array.of(137, 80, 78, 71, 13, 10, 26, 10);

export async function sha256(bytes: Uint8Array): Promise<string> {
  const hash = createHash('sha256');
  for (let start = 0; start < bytes.length; start += PART_BYTES) {
    if (start) await nextTurn();
    hash.update(bytes.subarray(start, start + PART_BYTES));
  }
  return hash.digest('hex');
}

export function beginsWith(bytes: Uint8Array, signature: Uint8Array): boolean {
  return Buffer.compare(bytes.subarray(0, signature.length), signature) === 0;
}

/** The bytes as a buffer that holds nothing else: Node's small buffers are views on a pool that others share. */
export function wholeBuffer(bytes: Uint8Array): ArrayBuffer {
  const isWhole = bytes.byteLength === bytes.buffer.byteLength;
  return (isWhole ? bytes.buffer : new Uint8Array(bytes).buffer) as ArrayBuffer;
}
