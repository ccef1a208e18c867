// A font's ToUnicode map, read both ways. The way back is only worked out when text is edited.
import type { PDFObject } from 'mupdf';
import { toUnicodeMap } from './cmaps';
import { logicalUnicode } from './pdfText';

export class ToUnicode {
  readonly texts: ReadonlyMap<number, string>;
  private readonly exists: boolean;
  private codesPerText?: Map<string, number>;

  constructor(stream: PDFObject) {
    this.exists = stream.isStream();
    this.texts = toUnicodeMap(stream);
  }

  oneToOne(code: number): boolean {
    if (!this.exists) return true;
    const text = this.texts.get(code) ?? '';
    const logical = logicalUnicode(text);
    this.codesPerText ??= this.countCodes();
    return [...text].length === 1 && [...logical].length === 1 && this.codesPerText.get(logical) === 1;
  }

  /** Every entry, and beside it the same code with its text as it is typed. */
  *spellings(): Generator<[code: number, text: string]> {
    for (const [code, text] of this.texts) {
      yield [code, text];
      yield [code, logicalUnicode(text)];
    }
  }

  private countCodes(): Map<string, number> {
    const counts = new Map<string, number>();
    for (const text of this.texts.values()) {
      const logical = logicalUnicode(text);
      counts.set(logical, (counts.get(logical) ?? 0) + 1);
    }
    return counts;
  }
}

/** The first code of each text. */
export function firstCodes(entries: Iterable<[code: number, text: string]>): Map<string, number> {
  const codes = new Map<string, number>();
  for (const [code, text] of entries) if (text && !codes.has(text)) codes.set(text, code);
  return codes;
}
