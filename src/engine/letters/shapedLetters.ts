// What the glyphs of a page show whose letters the file doesn't tell, or tells wrongly.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import type { ShapedLetter } from '../../mupdf/text/letters/lettersByShape';
import { point } from '../base/geometry';
import { interpretPage } from '../content/interpretPage';
import { joinedLetters } from './joinedLetters';
import { isUnreadable, readFontsInOrder, readUnknownSigns, UNREAD } from './unknownSigns';
import { readUntoldCodes } from './untoldCodes';
import { textRuns } from '../paragraphs/runs';
import { trueType3Sizes } from '../paragraphs/trueType3Sizes';

export const shapedLettersOn = (pdf: PDFDocument, index: number) => (): ShapedLetter[] =>
  attempt(() => {
    const model = interpretPage(pdf, index);
    trueType3Sizes(model);
    const glyphs = textRuns(model)
      .filter(run => run.actualText === undefined)
      .flatMap(run => run.glyphs);
    const told = glyphs.map(({ unicode }) => unicode);
    readUntoldCodes(pdf, model);
    const inOrder = readFontsInOrder(pdf, model);
    // A few of their signs would not make it readable, and hide that it isn't.
    if (isUnreadable(model) || !readUnknownSigns(pdf, model, inOrder)) return [];
    return glyphs.flatMap((glyph, index) =>
      glyph.unicode === told[index] ||
      !glyph.unicode ||
      glyph.advance === 0 ||
      glyph.unicode.includes(UNREAD) ||
      glyph.unicode === '\ufffd'
        ? []
        : {
            text: glyph.unicode,
            told: told[index]!,
            isJoined: joinedLetters.has(glyph),
            origin: point(glyph.origin, model.userToPage),
          },
    );
  }) ?? [];
