// As much of WebAssembly's binary format as the repair of the PDF library needs.
import { joinBytes } from '../../shared/joinBytes';

export const SECTION = { custom: 0, imports: 2, exports: 7, code: 10 };
const HEADER_BYTES = 8;
const FUNCTION_NAMES = 1;

export interface Section {
  id: number;
  body: Uint8Array;
}

export class WasmReader {
  position = 0;

  constructor(private readonly bytes: Uint8Array) {}

  get isAtEnd(): boolean {
    return this.position >= this.bytes.length;
  }

  /** An unsigned number, seven bits a byte. */
  number(): number {
    let value = 0;
    for (let weight = 1; ; weight *= 128) {
      const byte = this.bytes[this.position++] ?? 0;
      value += (byte & 127) * weight;
      if (byte < 128) return value;
    }
  }

  /** Bytes that follow their count. */
  block(): Uint8Array {
    const length = this.number();
    this.position += length;
    return this.bytes.subarray(this.position - length, this.position);
  }

  text(): string {
    return new TextDecoder().decode(this.block());
  }

  /** Sections and subsections look alike: an id, then a block. */
  sections(): Section[] {
    const sections: Section[] = [];
    while (!this.isAtEnd) sections.push({ id: this.number(), body: this.block() });
    return sections;
  }
}

export function readSections(binary: Uint8Array): Section[] {
  return new WasmReader(binary.subarray(HEADER_BYTES)).sections();
}

export function writeSections(original: Uint8Array, sections: Section[]): Uint8Array<ArrayBuffer> {
  return joinBytes([
    original.subarray(0, HEADER_BYTES),
    ...sections.flatMap(({ id, body }) => [[id], encodeNumber(body.length), body]),
  ]);
}

/** Function numbers by name, from the custom section "name". */
export function functionNumbers(sections: Section[]): Map<string, number> {
  const numbers = new Map<string, number>();
  for (const { id, body } of sections) {
    const section = new WasmReader(body);
    if (id !== SECTION.custom || section.text() !== 'name') continue;
    const list = new WasmReader(section.sections().find(part => part.id === FUNCTION_NAMES)?.body ?? new Uint8Array());
    for (let left = list.number(); left > 0; left--) {
      const number = list.number();
      numbers.set(list.text(), number);
    }
  }
  return numbers;
}

export function encodeNumber(value: number): number[] {
  return value < 128 ? [value] : [(value & 127) | 128, ...encodeNumber(value >>> 7)];
}
