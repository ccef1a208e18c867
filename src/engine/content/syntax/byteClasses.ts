// The kinds of bytes in a content stream. A read beyond the data gives `undefined`, which is of no kind.
import { latinBytes } from '../../base/latinText';

const REGULAR = 0;
const WHITESPACE = 1;
const DELIMITER = 2;

const classes = new Uint8Array(256);
for (const byte of latinBytes('\0\t\n\f\r ')) classes[byte] = WHITESPACE;
for (const byte of latinBytes('()<>[]{}/%')) classes[byte] = DELIMITER;

export const LINE_FEED = 10;
export const CARRIAGE_RETURN = 13;
export const SPACE = 32;
export const PERCENT = 37;

export const isWhitespace = (byte: number | undefined): boolean => byte !== undefined && classes[byte] === WHITESPACE;
export const isRegular = (byte: number | undefined): boolean => byte !== undefined && classes[byte] === REGULAR;

/** The value of a digit in a base up to 16, or -1. */
export function digitValue(byte: number | undefined, base: 8 | 10 | 16): number {
  if (byte === undefined) return -1;
  const letter = byte | 0x20;
  let value = -1;
  if (byte >= 0x30 && byte <= 0x39) value = byte - 0x30;
  else if (letter >= 0x61 && letter <= 0x66) value = letter - 0x61 + 10;
  return value < base ? value : -1;
}
