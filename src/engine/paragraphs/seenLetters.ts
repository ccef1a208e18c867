// A page's letters with their vowel signs, as the paragraph editor shows them: for all that reads Hebrew and Arabic.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import type { SeenLetter } from '../../mupdf/seenLetters';
import { point } from '../base/geometry';
import { interpretPage } from '../content/interpretPage';
import type { PageModel } from '../content/model';
import { linesOfPage } from './lines';
import { clustersAsRead } from './lineText';

/** None for content that can't be read: then the library's reading of the page has to do. */
export function seenLetters(content: () => PageModel): SeenLetter[] {
  const letters = attempt(() => {
    const model = content();
    const clusters = linesOfPage(model, new Map()).flatMap(({ runs, direction }) => clustersAsRead(runs, direction));
    return clusters.map(({ text, glyphs }) => ({
      text,
      glyphs: glyphs.map(({ glyph: { origin, advance, unicode } }) => ({
        origin: point(origin, model.userToPage),
        isWide: advance !== 0,
        name: unicode,
      })),
    }));
  });
  return (letters ?? []).filter(({ glyphs }) => glyphs.length);
}

export const lettersOnPage = (pdf: PDFDocument, index: number) => () => seenLetters(() => interpretPage(pdf, index));
