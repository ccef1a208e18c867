// The checksum of PNG and ZIP files.

const TABLE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let crc = byte;
  for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? 0xedb88320 ^ (crc >>> 1) : crc >>> 1;
  return crc;
});

/** Of the parts, as if they were one. Between 0 and 2³² − 1. */
export function crc32(...parts: Uint8Array[]): number {
  let crc = ~0;
  for (const part of parts) {
    for (let at = 0; at < part.length; at++) crc = TABLE[(crc ^ part[at]!) & 0xff]! ^ (crc >>> 8);
  }
  return ~crc >>> 0;
}
