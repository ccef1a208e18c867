// A file may state what some glyphs read as (its /ActualText). Where MuPDF finds none that the stated text belongs to, it drops the text
// that is drawn there, and only its log tells.
import type { DisplayList, Page } from 'mupdf';
import { watchReading } from '../../diagnostics';
import { mupdf } from '../../library';
import { misplacesLetters } from './statedPhrases';

const AS_DRAWN = 'ignore-actualtext';

/** The same options, for the text as it is drawn. MuPDF refuses one that is given twice. */
export const forDrawnText = (options: string) => (options.includes(AS_DRAWN) ? options : `${options},${AS_DRAWN}`);

/** Reads text with these options, or as it is drawn where that tells more letters, or where they stand. Answers with which options it did. */
export function readWithLostText<Result>(
  source: Page | DisplayList,
  options: string,
  read: (options: string) => Result,
  textOf: (result: Result) => string,
): { result: Result; options: string } {
  const asDrawn = forDrawnText(options);
  if (options === asDrawn) return { result: read(options), options };
  if (source instanceof mupdf.PDFPage && misplacesLetters(source, options, asDrawn))
    return { result: read(asDrawn), options: asDrawn };
  const { result, losesText } = watchReading(() => read(options));
  // Of a display list, MuPDF doesn't take that option.
  if (!losesText || !(source instanceof mupdf.Page)) return { result, options };
  const drawn = read(asDrawn);
  return letterCount(textOf(drawn)) > letterCount(textOf(result)) ? { result: drawn, options: asDrawn } : { result, options };
}

const letterCount = (text: string) => text.match(/[\p{L}\p{N}]/gu)?.length ?? 0;
