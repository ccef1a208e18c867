// What the engine knows of a font. Widths and heights are thousandths of the font size.

export interface FontFile {
  kind: 'FontFile' | 'FontFile2' | 'FontFile3';
  subtype?: string;
  /** 0 for a direct object. */
  objNum: number;
}

/** One record per resolved font, shared by every page model that lists it. */
export interface FontInfo {
  /** The object number; for a font written directly into resources, the place where it was met. */
  key: string;
  objNum: number | null;
  /** The resource names under which it has been met. The only thing that changes after the font is resolved. */
  resNames: string[];
  /** Without the subset prefix. */
  baseName: string;
  subset: boolean;
  subtype: string;
  /** The subtype of a Type0 font's descendant. */
  cidSubtype?: string;
  embedded: boolean;
  fontFile?: FontFile;
  bold: boolean;
  italic: boolean;
  serif: boolean;
  fixedPitch: boolean;
  ascent: number;
  descent: number;
  /** The base name, when it is one of the fourteen standard fonts. */
  standard14?: string;
  /** 1 for vertical writing. */
  wmode: 0 | 1;
  encoding: string;
  hasToUnicode: boolean;
}

export interface DecodedCode {
  code: number;
  cid: number;
  /** Several characters for a ligature; empty when the font doesn't tell. */
  unicode: string;
  byteLength: number;
}

export interface VerticalMetrics {
  /** Negative: downwards. */
  advance: number;
  /** From the glyph's horizontal origin to its vertical one. */
  x: number;
  y: number;
}

/** For a font that states none. `x` is half the glyph's width. */
export const DEFAULT_VERTICAL = { advance: -1000, y: 880 };

export interface ResolvedFont {
  info: FontInfo;
  /** Whether its mapping from codes to text is trusted for editing. */
  editable: boolean;
  /** How many entries its maps hold together: a measure of the memory that it takes. */
  entryCount: number;
  decode(bytes: Uint8Array): DecodedCode[];
  width(code: number): number;
  vertical(code: number): VerticalMetrics;
  codeBytes(code: number): Uint8Array;
  /** Whether the code's text is one character that no other code shares. */
  oneToOne(code: number): boolean;
  /** The code that writes each text which the font can write. */
  reverse(): ReadonlyMap<string, number>;
}
