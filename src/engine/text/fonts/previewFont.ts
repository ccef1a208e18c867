// Chooses the font program in which the editor shows text that is already on the page.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { familyOf } from '../../../shared/text/fontNames';
import { INDIC } from '../../../shared/text/indic';
import type { PageModel } from '../../content/model';
import type { FontInfo } from '../../fonts/types';
import { fontStyle } from '../../paragraphs/runs';
import { ARABIC } from '../../base/scripts';
import { hasSerifs } from '../shaping/drawnStyles';
import { programStyle } from '../shaping/fontTables';
import { loadShaper } from '../shaping/shape';
import { shownProgram, subsetShapingProgram } from '../shaping/subsetShapingProgram';
import { embeddedProgram } from './catalogue';
import { chooseFont, type FontChoice } from './chooseFont';

/** Unlike new text, it may be shown in a subset, but for scripts whose letters that couldn't join. */
export async function previewFont(pdf: PDFDocument, model: PageModel, info: FontInfo, text: string): Promise<FontChoice> {
  const shaper = await loadShaper();
  const wish = { family: familyOf(info.baseName), ...fontStyle(info) };
  const embedded = INDIC.test(text) ? undefined : embeddedProgram(pdf, info);
  const program = embedded && (attempt(() => subsetShapingProgram(pdf, model, info, embedded, text)) ?? embedded);
  if (program && shaper.supports(program, text))
    return { family: wish.family, program, source: 'original', ...programStyle(program, wish) };
  const shown = embedded && attempt(() => shownProgram(pdf, model, info, embedded));
  if (shown) return { family: wish.family, program: shown, source: 'original', bold: wish.bold, italic: wish.italic };

  const serif = hasSerifs(pdf, model, info);
  return chooseFont(pdf, info, text, { ...wish, serif }).catch(error => {
    const part = mainScriptOf(text);
    if (!part.trim() || part === text) throw error;
    return chooseFont(pdf, info, part, { ...wish, serif });
  });
}

/** The Arabic of a text, or all the rest: whichever is more. */
function mainScriptOf(text: string): string {
  const characters = [...text];
  const others = characters.filter(character => !ARABIC.test(character));
  const isMostlyArabic = characters.length - others.length >= others.filter(other => /[\p{L}\p{N}]/u.test(other)).length;
  return (isMostlyArabic ? characters.filter(character => ARABIC.test(character) || /\s/.test(character)) : others).join('');
}
