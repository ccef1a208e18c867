// 32-bit FNV-1a. Given one hash as the seed of the next, several pieces hash as one.
const OFFSET_BASIS = 0x811c9dc5;
const PRIME = 0x01000193;

export function hashBytes(bytes: Uint8Array, seed = OFFSET_BASIS): number {
  let hash = seed;
  for (let at = 0; at < bytes.length; at++) hash = Math.imul(hash ^ bytes[at]!, PRIME);
  return hash >>> 0;
}

/** Takes each UTF-16 unit whole. */
export function hashString(text: string, seed = OFFSET_BASIS): number {
  let hash = seed;
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), PRIME);
  return hash >>> 0;
}
