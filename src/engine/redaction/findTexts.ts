// Finds words in all that a document holds beside its pages' content.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { lib, textAt } from '../../mupdf/library';
import { keyPointer } from '../../mupdf/objects/pageEntries';
import { walkValues } from '../../mupdf/objects/references';
import { streamBytes } from '../base/pdfObjects';
import { decodeUnmarkedText } from '../fonts/pdfText';

/** The dictionary around a text, also when the text stands in an array there. */
export interface TextPlace {
  holder: PDFObject;
  key: string;
  text: string;
}

/** What may be a stream in place of a string. The library knows these names, so that each has one pointer. */
const LONG_TEXTS = ['Metadata', 'JS', 'V', 'RV', 'RC'];

export function findTexts(pdf: PDFDocument, isWanted: (text: string) => boolean): TextPlace[] {
  const longTexts = new Set(LONG_TEXTS.map(key => keyPointer(pdf, key)));
  const arrays = new Map<number, { key: number; around: number }>();
  const found: TextPlace[] = [];
  walkValues(pdf, (value, key, around) => {
    const place = key ? { key, around } : arrays.get(around);
    if (!place) return undefined;
    if (lib._wasm_pdf_is_array(value)) arrays.set(lib._wasm_pdf_resolve_indirect(value), place);
    const isText = lib._wasm_pdf_is_string(value) || (longTexts.has(key) && lib._wasm_pdf_is_stream(value));
    const text = isText ? textOf(pdf, value) : '';
    if (!text || !isWanted(text)) return undefined;
    const holder = pdf._fromPDFObjectKeep(place.around as PDFObject['pointer']);
    found.push({ holder, key: textAt(lib._wasm_pdf_to_name(place.key)), text });
    return undefined;
  });
  return found;
}

function textOf(pdf: PDFDocument, value: number): string {
  if (lib._wasm_pdf_is_string(value)) return textAt(lib._wasm_pdf_to_text_string(value));
  return decodeUnmarkedText(
    attempt(() => streamBytes(pdf._fromPDFObjectKeep(value as PDFObject['pointer']))) ?? new Uint8Array(),
  );
}
