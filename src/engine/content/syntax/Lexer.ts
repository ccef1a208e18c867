// Cuts a content stream into values and keywords. Malformed content gives warnings and the best tokens that can be made.
import { latinText } from '../../base/latinText';
import type { PageBudget } from '../PageBudget';
import { CARRIAGE_RETURN, digitValue, isRegular, isWhitespace, LINE_FEED, PERCENT } from './byteClasses';
import { asOperand, hasType, type DictOperand, type NameOperand, type Operand, type StringOperand, type Token } from './operands';
import { knownOps } from './vocabulary';

const MAX_DEPTH = 64;
const MAX_WARNINGS = 100;
/** So many digits make a whole number that a float holds exactly. */
const EXACT_DIGITS = 15;
const POWERS_OF_TEN = Array.from({ length: EXACT_DIGITS + 1 }, (_, power) => Number(`1e${power}`));

const code = (character: string) => character.charCodeAt(0);
const SLASH = code('/');
const BACKSLASH = code('\\');
const PLUS = code('+');
const MINUS = code('-');
const POINT = code('.');
const OPEN_PAREN = code('(');
const CLOSE_PAREN = code(')');
const OPEN_ANGLE = code('<');
const CLOSE_ANGLE = code('>');
const OPEN_BRACKET = code('[');
const CLOSE_BRACKET = code(']');
const OPEN_BRACE = code('{');
const CLOSE_BRACE = code('}');
const ESCAPES = new Map(Object.entries({ n: 10, r: 13, t: 9, b: 8, f: 12 }).map(([letter, byte]) => [code(letter), byte]));

export class Lexer {
  /** The offset of the next byte to read. */
  pos = 0;
  readonly warnings: string[] = [];

  /** Only a spent `budget` can make a lexer fail. */
  constructor(
    readonly bytes: Uint8Array,
    readonly budget?: PageBudget,
  ) {}

  get atEnd(): boolean {
    return this.pos >= this.bytes.length;
  }

  warn(message: string): void {
    if (this.warnings.length < MAX_WARNINGS) this.warnings.push(`${message} at byte ${this.pos}`);
  }

  /** Steps over whitespace and comments. */
  skip(): void {
    const { bytes } = this;
    for (;;) {
      while (isWhitespace(bytes[this.pos])) this.pos++;
      if (bytes[this.pos] !== PERCENT) return;
      while (!this.atEnd && bytes[this.pos] !== LINE_FEED && bytes[this.pos] !== CARRIAGE_RETURN) this.pos++;
    }
  }

  /** The next token. `undefined` at the end of the data, and for a byte that begins no token. */
  token(depth = 0): Token | undefined {
    this.skip();
    if (this.atEnd) return undefined;
    this.budget?.spend('tokens');
    if (depth > MAX_DEPTH) {
      this.warn('Nesting limit exceeded');
      this.pos++;
      return undefined;
    }
    if (isRegular(this.bytes[this.pos])) return this.regular();
    this.budget?.spend('compoundTokens');
    const delimiter = this.bytes[this.pos++];
    if (delimiter === SLASH) return this.name();
    if (delimiter === OPEN_PAREN) return this.literal();
    if (delimiter === OPEN_BRACKET) return this.array(depth + 1);
    if (delimiter === OPEN_ANGLE) return this.take(OPEN_ANGLE) ? this.dict(depth + 1) : this.hexString();
    this.warn(delimiter === OPEN_BRACE || delimiter === CLOSE_BRACE ? 'Unexpected brace' : 'Unexpected closing delimiter');
    return undefined;
  }

  /** Reads a literal string from behind its opening parenthesis. */
  literal(): StringOperand {
    const bytes = new GrowingBytes();
    let level = 1;
    while (!this.atEnd) {
      const byte = this.bytes[this.pos++]!;
      if (byte === OPEN_PAREN) level++;
      if (byte === CLOSE_PAREN && --level === 0) return bytes.toOperand();
      if (byte === BACKSLASH) {
        const escaped = this.escape();
        if (escaped !== undefined) bytes.push(escaped);
      } else bytes.push(this.endsLine(byte) ? LINE_FEED : byte);
    }
    this.warn('Truncated literal string');
    return bytes.toOperand();
  }

  /** Reads a dictionary from behind its "<<". */
  dict(depth: number): DictOperand {
    const entries = new Map<string, Operand>();
    for (this.skip(); !this.atEnd; this.skip()) {
      if (this.bytes[this.pos] === CLOSE_ANGLE && this.bytes[this.pos + 1] === CLOSE_ANGLE) {
        this.pos += 2;
        return { type: 'dict', entries };
      }
      const key = this.token(depth);
      if (!hasType(key, 'name')) {
        this.warn('Dictionary key is not a name');
        continue;
      }
      const value = this.token(depth);
      if (value === undefined) {
        this.warn('Dictionary value missing');
        break;
      }
      entries.set(key.value, asOperand(value));
    }
    this.warn('Truncated dictionary');
    return { type: 'dict', entries };
  }

  private take(byte: number): boolean {
    if (this.bytes[this.pos] !== byte) return false;
    this.pos++;
    return true;
  }

  /** Whether the byte just read ends a line. The line feed after a carriage return is taken with it. */
  private endsLine(byte: number): boolean {
    if (byte === CARRIAGE_RETURN) this.take(LINE_FEED);
    return byte === CARRIAGE_RETURN || byte === LINE_FEED;
  }

  /** The byte that the escape after a backslash stands for, if any. */
  private escape(): number | undefined {
    if (this.atEnd) return undefined;
    const byte = this.bytes[this.pos++]!;
    if (this.endsLine(byte)) return undefined;
    let value = digitValue(byte, 8);
    if (value < 0) return ESCAPES.get(byte) ?? byte;
    for (let digits = 1; digits < 3 && digitValue(this.bytes[this.pos], 8) >= 0; digits++)
      value = value * 8 + digitValue(this.bytes[this.pos++], 8);
    return value % 256;
  }

  private name(): NameOperand {
    const start = this.pos;
    while (isRegular(this.bytes[this.pos])) this.pos++;
    const text = latinText(this.bytes, start, this.pos);
    if (!text.includes('#')) return { type: 'name', value: text };
    return { type: 'name', value: text.replace(/#([\da-f]{2})/gi, (_, hex: string) => String.fromCharCode(parseInt(hex, 16))) };
  }

  private hexString(): StringOperand {
    const bytes = new GrowingBytes();
    let high = -1;
    while (!this.atEnd && this.bytes[this.pos] !== CLOSE_ANGLE) {
      const byte = this.bytes[this.pos++];
      const digit = digitValue(byte, 16);
      if (digit < 0) {
        if (!isWhitespace(byte)) this.warn('Invalid hex-string character');
      } else if (high < 0) high = digit;
      else {
        bytes.push(high * 16 + digit);
        high = -1;
      }
    }
    if (high >= 0) bytes.push(high * 16);
    if (!this.take(CLOSE_ANGLE)) this.warn('Truncated hex string');
    return bytes.toOperand();
  }

  private array(depth: number): Operand[] {
    const elements: Operand[] = [];
    for (this.skip(); !this.atEnd; this.skip()) {
      if (this.take(CLOSE_BRACKET)) return elements;
      const element = this.token(depth);
      if (element !== undefined) elements.push(asOperand(element));
    }
    this.warn('Truncated array');
    return elements;
  }

  private regular(): Token {
    const { bytes, pos: start } = this;
    const number = this.number();
    let end = this.pos;
    while (isRegular(bytes[end])) end++;
    // An operator may be written against its last operand: "0g".
    if (number !== undefined && (end === this.pos || knownOps.has(latinText(bytes, this.pos, end)))) {
      if (Number.isFinite(number)) return number;
      this.warn('Number out of range');
      return 0;
    }
    this.pos = end;
    const word = latinText(bytes, start, end);
    if (word === 'true' || word === 'false') return word === 'true';
    return word === 'null' ? null : { type: 'keyword', value: word };
  }

  /** Reads as far as the bytes look like a number. Most of a stream is numbers, so short ones never become text. */
  private number(): number | undefined {
    const start = this.pos;
    const negative = this.take(MINUS);
    if (!negative) this.take(PLUS);
    let whole = 0;
    let digits = 0;
    let digitsBeforePoint: number | undefined;
    for (; ; this.pos++) {
      const byte = this.bytes[this.pos];
      const digit = digitValue(byte, 10);
      if (digit >= 0) {
        whole = whole * 10 + digit;
        digits++;
      } else if (byte === POINT && digitsBeforePoint === undefined) digitsBeforePoint = digits;
      else break;
    }
    if (digits === 0) return undefined;
    if (digits > EXACT_DIGITS) return Number(latinText(this.bytes, start, this.pos));
    // Both sides of the division are exact, so it rounds to the float nearest to the decimal.
    return (negative ? -whole : whole) / POWERS_OF_TEN[digits - (digitsBeforePoint ?? digits)]!;
  }
}

/** A list of numbers would take eight times the room. */
class GrowingBytes {
  private bytes = new Uint8Array(32);
  private length = 0;

  push(byte: number): void {
    if (this.length === this.bytes.length) {
      const larger = new Uint8Array(this.length * 2);
      larger.set(this.bytes);
      this.bytes = larger;
    }
    this.bytes[this.length++] = byte;
  }

  toOperand(): StringOperand {
    return { type: 'string', bytes: this.bytes.slice(0, this.length) };
  }
}
