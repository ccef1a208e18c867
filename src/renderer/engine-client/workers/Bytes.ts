// The bytes of a file, as they pass between the window and its workers.

/** Nobody changes what is shared, so that any number of workers can read the same bytes, and none needs a copy. */
export type Bytes = ArrayBuffer | SharedArrayBuffer;

export const isOwn = (bytes: Bytes): bytes is ArrayBuffer => bytes instanceof ArrayBuffer;

/** Undefined where workers can't share memory, or none is left. */
export function share(bytes: ArrayBuffer): SharedArrayBuffer | undefined {
  if (!globalThis.crossOriginIsolated) return undefined;
  try {
    const shared = new SharedArrayBuffer(bytes.byteLength);
    new Uint8Array(shared).set(new Uint8Array(bytes));
    return shared;
  } catch {
    return undefined;
  }
}

/** Bytes that can go to a worker while these stay. */
export const forWorker = (bytes: Bytes): Bytes => (isOwn(bytes) ? bytes.slice(0) : bytes);

export function ownCopy(bytes: Bytes): ArrayBuffer {
  const copy = new Uint8Array(bytes.byteLength);
  copy.set(new Uint8Array(bytes));
  return copy.buffer;
}
