// Bytes as text with one character per byte, and back. TextDecoder can't do it: its "latin1" is Windows-1252.

/** Few enough to be the arguments of one call. */
const CHUNK = 8192;
/** Operators and most names: making a view of them takes longer than reading them one by one. */
const SHORT = 12;

export function latinText(bytes: Uint8Array, start = 0, end = bytes.length): string {
  let text = '';
  if (end - start <= SHORT) {
    for (let at = start; at < end; at++) text += String.fromCharCode(bytes[at]!);
    return text;
  }
  for (let at = start; at < end; at += CHUNK)
    text += Reflect.apply(String.fromCharCode, null, bytes.subarray(at, Math.min(end, at + CHUNK)));
  return text;
}

export function latinBytes(text: string): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(text.length);
  for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at);
  return bytes;
}
