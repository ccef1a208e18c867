// The fonts of one stamp operation: which of them draws a character, and their objects in the stamped document.
import type { PDFDocument, PDFObject } from 'mupdf';
import { mupdf } from '../../../mupdf/library';
import { claimedPdfA } from '../../../mupdf/saving/save';
import type { StampFamily } from '../../../shared/operations/pageStamps';
import type { FontNeeds } from '../../../shared/pages/stampFontNeeds';
import { ARABIC_FAMILY } from '../../../shared/text/fontNames';
import { STAMP_FONT_KEY } from '../../content/changing/ownMarks';
import { addGlyphFont } from '../../resources/addGlyphFont';
import { grafted } from '../../resources/undoSafe';
import { nameOf } from '../../text/editing/writeLayout';
import { bundledProgram } from '../../text/fonts/catalogue';
import { addStandIns, draws, type StandIn } from '../../text/fonts/standIns';
import { RIGHT_TO_LEFT } from '../../base/scripts';
import { loadBidi, type Bidi } from '../../text/shaping/bidi';
import { drawnAs, NEEDS_SHAPING, shapedFont, type FontUse, type LineFonts } from '../../text/shaping/layoutLine';
import { loadShaper } from '../../text/shaping/shape';
import { hashBytes } from '../hash';
import { liveStampFonts } from './placedStamps';
import { settable } from './stampSpec';

/** Regular, bold, italic, bold italic. */
const HELVETICA = ['Helvetica', 'Helvetica-Bold', 'Helvetica-Oblique', 'Helvetica-BoldOblique'];
const BASE14: Partial<Record<StampFamily, string[]>> = {
  Times: ['Times-Roman', 'Times-Bold', 'Times-Italic', 'Times-BoldItalic'],
  Courier: ['Courier', 'Courier-Bold', 'Courier-Oblique', 'Courier-BoldOblique'],
};
const IN_SIMPLE_FONT = /[\x20-\x7e\xa0-\xff]/;

export interface FontStyle {
  family: StampFamily;
  bold?: boolean;
  italic?: boolean;
}

/** Serves one document. */
export class FontBook {
  /** Both by tag. */
  private readonly standard = new Map<string, FontUse>();
  private objects?: Map<string, PDFObject>;
  /** For letters that the standard fonts and the Arabic one lack. */
  private readonly standIns: StandIn[] = [];

  private constructor(
    private readonly bidi: Bidi,
    private readonly arabic: FontUse | undefined,
    private readonly embedsAll: boolean,
  ) {}

  /**
   * Loads the shaper, the Arabic font and stand-ins only when they are needed. An archive file may name no font that it doesn't
   * hold: the standard ones are put into it.
   */
  static async prepare(pdf: PDFDocument, needs: FontNeeds): Promise<FontBook> {
    const needsArabic = needs.family === ARABIC_FAMILY || RIGHT_TO_LEFT.test(needs.text);
    const book = new FontBook(await loadBidi(), needsArabic ? await loadArabic() : undefined, claimedPdfA(pdf) > 0);
    try {
      const words = settable(needs.text).split(' ');
      await addStandIns(
        book.standIns,
        words.map(word => book.lackingIn(word, needs)),
        needs,
        chosen => loadFont(nameOf(chosen), chosen.program),
      );
      return book;
    } catch (error) {
      book.destroy();
      throw error;
    }
  }

  /** For text that is `settable`. Beside a letter that the chosen font lacks, others are set in that letter's font, too. */
  forLine(text: string, style: FontStyle): LineFonts {
    const lacking = this.lackingIn(text, style);
    const look = NEEDS_SHAPING.test(text) ? 'shaped' : 'plain';
    const standIns = this.standIns.map(font => font[look]).filter(font => [...lacking].some(character => draws(font, character)));
    return {
      bidi: this.bidi,
      fontFor: character => {
        const own = this.ownFont(character, style);
        if (own && RIGHT_TO_LEFT.test(character)) return own;
        const found = standIns.find(font => draws(font, character)) ?? own;
        if (!found) throw new Error(`The font has no character for "${character}".`);
        return found;
      },
    };
  }

  /** That of an earlier stamp, where there is one. */
  ref(pdf: PDFDocument, use: FontUse): PDFObject {
    this.objects ??= liveStampFonts(pdf);
    if (!this.objects.has(use.tag)) this.objects.set(use.tag, freshFont(pdf, use));
    return this.objects.get(use.tag)!;
  }

  destroy(): void {
    for (const use of [this.arabic, ...this.standard.values(), ...this.standIns.map(({ shaped }) => shaped)]) use?.font.destroy();
  }

  private lackingIn(text: string, style: FontStyle): string {
    return [...text]
      .map(drawnAs)
      .filter(character => character && !this.ownFont(character, style))
      .join('');
  }

  /** The chosen font, or the Arabic one. */
  private ownFont(character: string, style: FontStyle): FontUse | undefined {
    return this.candidates(character, style).find(font => font && draws(font, character));
  }

  private candidates(character: string, style: FontStyle): (FontUse | undefined)[] {
    if (RIGHT_TO_LEFT.test(character)) {
      if (!this.arabic) throw new Error('Arabic text needs the Arabic font.');
      return [this.arabic];
    }
    const standard = this.base14(style, IN_SIMPLE_FONT.test(character) && !this.embedsAll ? 'simple' : 'cid');
    return style.family === ARABIC_FAMILY ? [this.arabic, standard] : [standard, this.arabic];
  }

  private base14({ family, bold, italic }: FontStyle, kind: FontUse['kind']): FontUse {
    const name = (BASE14[family] ?? HELVETICA)[(bold ? 1 : 0) + (italic ? 2 : 0)]!;
    const tag = `${kind}:${name}`;
    if (!this.standard.has(tag)) this.standard.set(tag, { tag, kind, font: new mupdf.Font(name) });
    return this.standard.get(tag)!;
  }
}

async function loadArabic(): Promise<FontUse> {
  const program = await bundledProgram(ARABIC_FAMILY).catch(cause => {
    throw new Error('The bundled Arabic font could not be loaded.', { cause });
  });
  if (program.length === 0) throw new Error('The Arabic font is not available.');
  return loadFont(ARABIC_FAMILY, program);
}

async function loadFont(name: string, program: Uint8Array): Promise<FontUse> {
  const tag = `cid:${name}:${program.length.toString(36)}-${hashBytes(program).toString(36)}`;
  return shapedFont(tag, name, program, await loadShaper());
}

function freshFont(pdf: PDFDocument, { tag, kind, font }: FontUse): PDFObject {
  return grafted(pdf, `stamp:${tag}`, scratch => {
    const object = kind === 'simple' ? scratch.addSimpleFont(font, 'Latin') : addGlyphFont(scratch, font);
    object.put(STAMP_FONT_KEY, scratch.newString(tag));
    return object;
  });
}
