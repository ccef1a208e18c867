// Writes and measures new text in a font of the document.
import type { PDFDocument } from 'mupdf';
import { joinBytes } from '../../shared/joinBytes';
import { cachedFont } from './resolveFont';
import type { FontInfo } from './types';

export interface EncodedText {
  codes: number[];
  bytes: Uint8Array;
  /** The characters that have no code, and were left out. */
  missing: string[];
}

/** Prefers the longest match, so a ligature wins over its letters. Never fails: whoever must not lose text checks `missing`. */
export function encodeText(doc: PDFDocument, info: FontInfo, text: string): EncodedText {
  const font = cachedFont(doc, info);
  if (!font) return { codes: [], bytes: new Uint8Array(), missing: [...text] };
  const table = font.reverse();
  const lengths = [...new Set(Array.from(table.keys(), key => key.length))].sort((a, b) => b - a);
  const codes: number[] = [];
  const missing: string[] = [];
  for (let at = 0; at < text.length;) {
    const match = lengths.map(length => text.slice(at, at + length)).find(piece => table.has(piece));
    const piece = match ?? String.fromCodePoint(text.codePointAt(at)!);
    if (match) codes.push(table.get(match)!);
    else missing.push(piece);
    at += piece.length;
  }
  return { codes, bytes: joinBytes(codes.map(font.codeBytes)), missing };
}

interface TextSpacing {
  charSpacing?: number;
  wordSpacing?: number;
  /** In percent. */
  hScale?: number;
}

/** How far the codes advance in text space. */
export function measureCodes(
  doc: PDFDocument,
  info: FontInfo,
  codes: number[],
  size: number,
  { charSpacing = 0, wordSpacing = 0, hScale = 100 }: TextSpacing = {},
): number {
  const font = cachedFont(doc, info);
  if (!font) throw new Error(`Font ${info.key} was not resolved`);
  const advanceOf = (code: number) => {
    if (font.info.wmode === 1) return (-font.vertical(code).advance / 1000) * size + charSpacing;
    const isSpace = code === 32 && font.codeBytes(code).length === 1;
    return (((font.width(code) / 1000) * size + charSpacing + (isSpace ? wordSpacing : 0)) * hScale) / 100;
  };
  return codes.reduce((sum, code) => sum + advanceOf(code), 0);
}
