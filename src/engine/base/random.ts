// The engine's random source for names written into documents. Never for secrets: during a call it follows a 32-bit seed.

let installed: (() => number) | undefined;

/** The most that the platform fills at once. */
const PLATFORM_LIMIT = 65536;

export function fillRandom<Bytes extends Uint8Array<ArrayBuffer>>(bytes: Bytes): Bytes {
  if (installed) for (let at = 0; at < bytes.length; at++) bytes[at] = Math.floor(installed() * 256);
  else for (let at = 0; at < bytes.length; at += PLATFORM_LIMIT) crypto.getRandomValues(bytes.subarray(at, at + PLATFORM_LIMIT));
  return bytes;
}

/** `count` lowercase hexadecimal digits. */
export function randomHex(count: number): string {
  const bytes = fillRandom(new Uint8Array(Math.ceil(count / 2)));
  const digits = Array.from(bytes, byte => byte.toString(16).padStart(2, '0'));
  return digits.join('').slice(0, count);
}

/** Makes `next`, which answers numbers from 0 up to 1, the random source while `work` runs. */
export async function seededBy<Result>(next: () => number, work: () => Result | Promise<Result>): Promise<Result> {
  const before = installed;
  installed = next;
  try {
    return await work();
  } finally {
    installed = before;
  }
}
