// The revision of a page's content: sixteen hex digits that change with any of its bytes.

/** Two 32-bit hashes in the manner of FNV-1a. Each chunk's length counts, so it matters where the chunks are cut. */
export function fingerprint(chunks: Uint8Array[]): string {
  let a = 2166136261 | 0;
  let b = 2654435769 | 0;
  for (const chunk of chunks) {
    for (let at = 0; at < chunk.length; at++) {
      a = Math.imul(a ^ chunk[at]!, 16777619);
      b = Math.imul(b ^ chunk[at]!, 2246822507);
    }
    a = Math.imul(a ^ chunk.length, 16777619);
    b = Math.imul(b ^ chunk.length, 3266489909);
  }
  return [a, b].map(hash => (hash >>> 0).toString(16).padStart(8, '0')).join('');
}
