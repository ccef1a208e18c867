// Reads the letters of a page that its file doesn't tell, or tells wrongly, by what they look like: one way for searches, copying,
// redaction and Word files, so that none of them sees what another one misses.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import type { ShapedLetter } from '../../mupdf/text/letters/lettersByShape';
import { point } from '../base/geometry';
import { interpretPage } from '../content/interpretPage';
import type { PageModel } from '../content/model';
import { textRuns } from '../paragraphs/runs';
import { trueType3Sizes } from '../paragraphs/trueType3Sizes';
import { readCambriaMath } from './cambriaMath';
import { joinedLetters } from './joinedLetters';
import { isUnreadable, readFontsInOrder, readUnknownSigns, UNREAD } from './unknownSigns';
import { readUntoldCodes } from './untoldCodes';

interface Outcome {
  /** Too little of the text is known to be read. */
  isUnread: boolean;
  /** How many letters are known from whole fonts that tell none of theirs. */
  lettersInOrder: number;
}

/** Changes the model, the sizes of whose text must be true. What nobody can tell becomes `UNREAD`. */
export function readUntoldLetters(pdf: PDFDocument, model: PageModel): Outcome {
  readUntoldCodes(pdf, model);
  readCambriaMath(pdf, model);
  const inOrder = readFontsInOrder(pdf, model);
  return { isUnread: isUnreadable(model) || !readUnknownSigns(pdf, model, inOrder), lettersInOrder: inOrder.letters };
}

const isLetter = ({ unicode, advance }: { unicode: string; advance: number }) =>
  unicode !== '' && unicode !== '\ufffd' && !unicode.includes(UNREAD) && advance !== 0;

/** Those that read otherwise than the file says. None for a page that can't be read: then the PDF library's reading has to do. */
export function shapedLetters(pdf: PDFDocument, index: number): ShapedLetter[] {
  const letters = attempt(() => {
    const model = interpretPage(pdf, index);
    trueType3Sizes(model);
    const told = textRuns(model)
      .filter(run => run.actualText === undefined)
      .flatMap(run => run.glyphs.map(glyph => ({ glyph, told: glyph.unicode })));
    // A few letters more would not make a page readable, and hide that it isn't.
    if (readUntoldLetters(pdf, model).isUnread) return [];
    return told
      .filter(({ glyph, told }) => glyph.unicode !== told && isLetter(glyph))
      .map(({ glyph, told }) => ({
        text: glyph.unicode,
        told,
        isJoined: joinedLetters.has(glyph),
        origin: point(glyph.origin, model.userToPage),
      }));
  });
  return letters ?? [];
}
