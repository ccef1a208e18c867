// The fonts in which we draw fields: Helvetica, and for the letters that it lacks those that come with the app or with readers.
import type { PDFDocument, PDFObject } from 'mupdf';
import { mupdf } from '../../../mupdf/library';
import { ARABIC_FAMILY } from '../../../shared/text/fontNames';
import { EAST_ASIAN_LETTER, OUTSIDE_STANDARD_FONTS } from '../../../shared/standardLetters';
import { elements } from '../../base/pdfObjects';
import { addFontSafe, grafted, resourceFingerprint } from '../../resources/undoSafe';
import { bundledProgram } from '../../text/fonts/catalogue';
import { loadBidi, type Bidi } from '../../text/shaping/bidi';
import { shapedFont, type FontUse, type LineFonts } from '../../text/shaping/layoutLine';
import { loadShaper } from '../../text/shaping/shape';
import { inherited, texts, type Field } from '../fieldTree';

const BUNDLED_FAMILIES = ['Liberation Sans', ARABIC_FAMILY];
type EastAsianLanguage = 'ko' | 'ja' | 'zh-Hans';

export class FieldFonts {
  private readonly builtIn = new Map<string, FontUse>();

  private constructor(
    private readonly bidi: Bidi,
    private readonly bundled: FontUse[],
  ) {}

  /** For all that these fields may come to show. The shaper and the bundled fonts are loaded only when that needs them. */
  static async prepare(fields: Field[], entered: string[] = []): Promise<FieldFonts> {
    const needsBundled = [...entered, ...fields.flatMap(storedTexts)].some(isBeyondBuiltIn);
    return new FieldFonts(await loadBidi(), needsBundled ? await Promise.all(BUNDLED_FAMILIES.map(loadBundled)) : []);
  }

  /** A name is set in one font, not in Helvetica with a letter of another. */
  forText(text: string): LineFonts {
    const helvetica = this.builtInFont('Helvetica', 'cid');
    const candidates = isBeyondBuiltIn(text) ? this.bundled : [];
    return {
      bidi: this.bidi,
      fontFor: character =>
        EAST_ASIAN_LETTER.test(character)
          ? this.builtInFont(languageOf(character, text), 'unicode')
          : (candidates.find(({ font }) => font.encodeCharacter(character.codePointAt(0)!)) ?? helvetica),
    };
  }

  /** An East Asian font would add megabytes, so it is only named: readers bring one along. */
  ref(pdf: PDFDocument, { tag, kind, font }: FontUse): PDFObject {
    if (kind === 'unicode')
      return grafted(pdf, `field:${tag}`, scratch => scratch.addCJKFont(font, tag as EastAsianLanguage, 0, false));
    return addFontSafe(pdf, font, this.builtIn.has(tag) ? `name:${tag}` : tag);
  }

  destroy(): void {
    for (const { font } of [...this.bundled, ...this.builtIn.values()]) font.destroy();
  }

  private builtInFont(name: string, kind: FontUse['kind']): FontUse {
    if (!this.builtIn.has(name)) this.builtIn.set(name, { tag: name, kind, font: new mupdf.Font(name) });
    return this.builtIn.get(name)!;
  }
}

function storedTexts({ widgets }: Field): string[] {
  return widgets.flatMap(({ dictionary }) => [
    ...['V', 'DV'].flatMap(key => texts(inherited(dictionary, key))),
    ...elements(inherited(dictionary, 'Opt')).flatMap(texts),
  ]);
}

function isBeyondBuiltIn(text: string): boolean {
  return [...text].some(character => OUTSIDE_STANDARD_FONTS.test(character) && !EAST_ASIAN_LETTER.test(character));
}

/** The Chinese character collection is the one that holds simplified and traditional forms alike. */
function languageOf(character: string, text: string): EastAsianLanguage {
  if (/\p{Script=Hangul}/u.test(character)) return 'ko';
  return /[\p{Script=Hiragana}\p{Script=Katakana}]/u.test(text) ? 'ja' : 'zh-Hans';
}

async function loadBundled(family: string): Promise<FontUse> {
  const program = await bundledProgram(family);
  return shapedFont(resourceFingerprint(program), family, program, await loadShaper());
}
