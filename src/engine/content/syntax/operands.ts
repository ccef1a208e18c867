// The values of a content stream, and how they are written.

export interface NameOperand {
  type: 'name';
  /** One character per byte, escapes undone, without the slash. */
  value: string;
}

export interface StringOperand {
  type: 'string';
  bytes: Uint8Array;
}

export interface DictOperand {
  type: 'dict';
  entries: Map<string, Operand>;
}

export type Operand = number | boolean | null | NameOperand | StringOperand | DictOperand | Operand[];

/** A bare word. At the top level of a stream it is an operator. */
export interface Keyword {
  type: 'keyword';
  value: string;
}

export type Token = Operand | Keyword;
type TypedToken = Extract<Token, { type: string }>;

export function hasType<Type extends TypedToken['type']>(
  token: Token | undefined,
  type: Type,
): token is Extract<TypedToken, { type: Type }> {
  return typeof token === 'object' && token !== null && !Array.isArray(token) && token.type === type;
}

/** The text of a name; "" for anything else. */
export function name(value: Token | undefined): string {
  return hasType(value, 'name') ? value.value : '';
}

/** Where a value is expected, a bare word counts as a name. */
export function asOperand(token: Token): Operand {
  return hasType(token, 'keyword') ? { type: 'name', value: token.value } : token;
}

export function serializeValue(value: Operand): string {
  if (typeof value === 'number') return serializeNumber(value);
  if (value === null || typeof value === 'boolean') return String(value);
  if (Array.isArray(value)) return `[${value.map(serializeValue).join(' ')}]`;
  if (value.type === 'name') return serializeName(value.value);
  if (value.type === 'string') return `<${Array.from(value.bytes, hexPair).join('')}>`;
  const entries = Array.from(value.entries, ([key, entry]) => `${serializeName(key)} ${serializeValue(entry)}`);
  return `<<${entries.join(' ')}>>`;
}

/** The shortest decimal that reads back as the same number. Never with an exponent: in content, 1e-7 is an operator. */
export function serializeNumber(value: number): string {
  if (!Number.isFinite(value)) throw new Error('A number is out of range');
  const text = String(value);
  if (!text.includes('e')) return text;
  const [mantissa, exponentText] = text.split('e') as [string, string];
  const sign = value < 0 ? '-' : '';
  const digits = mantissa.replace(/\D/g, '');
  const exponent = Number(exponentText);
  return exponent < 0 ? `${sign}0.${'0'.repeat(-exponent - 1)}${digits}` : sign + digits.padEnd(exponent + 1, '0');
}

/** Takes one character per byte. */
export function serializeName(value: string): string {
  return `/${value.replace(/[^!-~]|[#%()/<>[\]{}]/g, character => `#${hexPair(character.charCodeAt(0))}`)}`;
}

function hexPair(byte: number): string {
  return byte.toString(16).toUpperCase().padStart(2, '0');
}
