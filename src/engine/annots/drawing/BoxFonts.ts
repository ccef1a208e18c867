// The fonts in which we draw text boxes and fields: the standard ones, and for the letters that they lack those that come with
// the app, with readers or with this computer.
import type { PDFDocument, PDFObject } from 'mupdf';
import { mupdf } from '../../../mupdf/library';
import {
  BEYOND_STANDARD_FONTS,
  EAST_ASIAN_LETTER,
  lettersOutsideFieldFonts,
  OUTSIDE_FIELD_FONTS,
} from '../../../shared/standardLetters';
import { INDIC } from '../../../shared/text/indic';
import { ARABIC_FAMILY, DEVANAGARI_FAMILY, SIGNS_FAMILY } from '../../../shared/text/fontNames';
import { standardFor } from '../../resources/standardFonts';
import { addFontSafe, addSimpleFontSafe, grafted, resourceFingerprint } from '../../resources/undoSafe';
import { nameOf } from '../../text/editing/writeLayout';
import { bundledProgram } from '../../text/fonts/catalogue';
import { addStandIns, draws, type StandIn } from '../../text/fonts/standIns';
import { loadBidi, type Bidi } from '../../text/shaping/bidi';
import { NEEDS_SHAPING, shapedFont, type FontUse, type LineFonts } from '../../text/shaping/layoutLine';
import { loadShaper } from '../../text/shaping/shape';

/** In the order in which they are tried. The window shows text that is being typed in the same ones. */
const BUNDLED_FAMILIES = ['Liberation Sans', ARABIC_FAMILY, DEVANAGARI_FAMILY, SIGNS_FAMILY];
/** What several scripts share: the joiners, and the stops of most Indic ones. */
const SHARED_SIGN = /[\u200c\u200d\u0964\u0965]/;
const USUAL_STYLE = { family: 'Helvetica', bold: false, italic: false };
type EastAsianLanguage = 'ko' | 'ja' | 'zh-Hans';

export class BoxFonts {
  private readonly builtIn = new Map<string, FontUse>();
  /** This computer's. */
  private readonly standIns: StandIn[] = [];

  private constructor(
    private readonly bidi: Bidi,
    private readonly bundled: StandIn[],
    private readonly embedsAll: boolean,
  ) {}

  /**
   * For boxes that may come to show these texts. The shaper and the bundled fonts are loaded only when that needs them. An archive file
   * may name no font that it doesn't hold: with `embedsAll`, the standard ones aren't used.
   */
  static async prepare(texts: string[], embedsAll = false): Promise<BoxFonts> {
    const needsBundled = texts.some(text => (embedsAll && text) || [...text].some(isBeyondStandard));
    const bundled = needsBundled ? await Promise.all(BUNDLED_FAMILIES.map(loadBundled)) : [];
    const fonts = new BoxFonts(await loadBidi(), bundled, embedsAll);
    const words = texts.filter(text => OUTSIDE_FIELD_FONTS.test(text)).flatMap(text => text.split(/\s+/));
    await addStandIns(fonts.standIns, words.map(lettersOutsideFieldFonts), USUAL_STYLE, async chosen => {
      return shapedFont(resourceFingerprint(chosen.program), nameOf(chosen), chosen.program, await loadShaper());
    });
    return fonts;
  }

  canDraw(letter: string): boolean {
    return !OUTSIDE_FIELD_FONTS.test(letter) || this.standIns.some(({ plain }) => draws(plain, letter));
  }

  lackingLetter(text: string): string | undefined {
    return [...lettersOutsideFieldFonts(text)].find(letter => !this.canDraw(letter));
  }

  /** A name is set in one font, not in Helvetica with a letter of another. `wanted` is a resource name such as "TiRo". */
  forText(text: string, wanted = ''): LineFonts {
    const name = standardFor(wanted)?.font ?? 'Helvetica';
    const isStandard = !this.embedsAll && ![...text].some(isBeyondStandard);
    const look = NEEDS_SHAPING.test(text) ? 'shaped' : 'plain';
    const lacking = this.standIns.length > 0 ? [...lettersOutsideFieldFonts(text)] : [];
    const standIns = this.standIns.filter(({ plain }) => lacking.some(letter => draws(plain, letter)));
    const candidates = isStandard ? [] : [...this.bundled, ...standIns].map(font => font[look]);
    return {
      bidi: this.bidi,
      fontFor: character => {
        if (EAST_ASIAN_LETTER.test(character)) return this.builtInFont(languageOf(character, text), 'unicode');
        // Between Indic letters a joiner shapes them.
        const ordered = SHARED_SIGN.test(character) && INDIC.test(text) ? candidates.toReversed() : candidates;
        const found = ordered.find(font => draws(font, character));
        return found ?? this.builtInFont(name, isStandard ? 'simple' : 'cid');
      },
    };
  }

  /** An East Asian font would add megabytes, so it is only named: readers bring one along. */
  ref(pdf: PDFDocument, { tag, kind, font }: FontUse): PDFObject {
    if (kind === 'unicode')
      return grafted(pdf, `field:${tag}`, scratch => scratch.addCJKFont(font, tag as EastAsianLanguage, 0, false));
    if (kind === 'simple') return addSimpleFontSafe(pdf, font, 'Latin', tag);
    return addFontSafe(pdf, font, tag);
  }

  destroy(): void {
    const loaded = [...this.bundled, ...this.standIns].map(({ shaped }) => shaped);
    for (const { font } of [...loaded, ...this.builtIn.values()]) font.destroy();
  }

  private builtInFont(name: string, kind: FontUse['kind']): FontUse {
    const key = `${kind} ${name}`;
    if (!this.builtIn.has(key))
      this.builtIn.set(key, { tag: kind === 'unicode' ? name : `name:${name}`, kind, font: new mupdf.Font(name) });
    return this.builtIn.get(key)!;
  }
}

function isBeyondStandard(character: string): boolean {
  return BEYOND_STANDARD_FONTS.test(character) && !EAST_ASIAN_LETTER.test(character);
}

/** The Chinese character collection is the one that holds simplified and traditional forms alike. */
function languageOf(character: string, text: string): EastAsianLanguage {
  if (/\p{Script=Hangul}/u.test(character)) return 'ko';
  const isJapanese = /[\p{Script=Hiragana}\p{Script=Katakana}]/u.test(text);
  const isInTheirFonts = !/\p{Script=Han}/u.test(character) || japaneseLetters().has(character);
  return isJapanese && isInTheirFonts ? 'ja' : 'zh-Hans';
}

let lettersOfJapan: Set<string> | undefined;

/** Those of the standards JIS X 0208 and 0212. A Chinese letter beside kana, as in a company's name, is in none of Japan's fonts. */
function japaneseLetters(): Set<string> {
  if (!lettersOfJapan) {
    const places = Array.from({ length: 94 }, (_, place) => 0xa1 + place);
    const codes = places.flatMap(row => places.flatMap(cell => [row, cell, 0x8f, row, cell]));
    lettersOfJapan = new Set(new TextDecoder('euc-jp').decode(new Uint8Array(codes)));
  }
  return lettersOfJapan;
}

async function loadBundled(family: string): Promise<StandIn> {
  const program = await bundledProgram(family);
  const shaped = shapedFont(resourceFingerprint(program), family, program, await loadShaper());
  return { shaped, plain: { ...shaped, shape: undefined, heights: undefined } };
}
