// Chooses the font program for a text: the document's own, else this computer's, else one that comes with the app.
import type { PDFDocument } from 'mupdf';
import { DEVANAGARI_FAMILY, fallbackFamily, familyKey, familyOf, SIGNS_FAMILY } from '../../../shared/text/fontNames';
import { INDIC } from '../../../shared/text/indic';
import type { TextStyle } from '../../../shared/text/paragraphs';
import type { FontInfo } from '../../fonts/types';
import { fontStyle } from '../../paragraphs/runs';
import { CJK } from '../../base/scripts';
import { isOpenType } from '../../../shared/text/readFont';
import { programStyle } from '../shaping/fontTables';
import { loadShaper } from '../shaping/shape';
import { bundledFont, embeddedProgram, systemFont, systemFonts, type FontProgram } from './catalogue';

export interface FontSubstitution {
  /** The family that was wanted. */
  of: string;
  /** It was at hand, but lacked letters. */
  lacking: boolean;
}

export interface FontChoice extends FontProgram {
  instead?: FontSubstitution;
  /** Tells the user that italic is simulated. */
  note?: string;
}

export interface FontWish extends Pick<TextStyle, 'family' | 'bold' | 'italic'> {
  /** As the letters of a font without a name show it. */
  serif?: boolean;
}

const KNOWN_SANS = /sans|arial|helvet|gothic|myriad|verdana|tahoma|segoe|frutiger|univers|futura|roboto/i;
/** Some programs call these fonts of a fixed pitch all the same. */
const NEVER_FIXED = /^(arial|helvetica|times)/i;
const CJK_SERIF = /SimSun|Song|Ming|Mincho|KozMin|HeiseiMin|Ryumin|Batang|My[eu]o?ngjo/i;
const NO_CJK_FONT =
  'No font was found that can write the Chinese, Japanese or Korean letters of this text into a PDF. Choose or install one.';
const NO_INDIC_FONT =
  'No font on this computer has all the letters of this text. Install one for its script, and open the document again.';
const UNNAMED_LETTERS =
  'Some letters of this text have no name in the file (they show as \ufffd), so the text cannot be written again.';

/** `info` is the font that the text had in the document; none for new text. */
export async function chooseFont(
  pdf: PDFDocument | undefined,
  info: FontInfo | undefined,
  text: string,
  wish: FontWish,
): Promise<FontChoice> {
  // Some fonts draw this sign, which would then stand in place of the letters.
  if (text.includes('\ufffd')) throw new Error(UNNAMED_LETTERS);
  const shaper = await loadShaper();
  const serves = ({ program }: FontProgram) => shaper.supports(program, text) && shaper.drawsEveryLetter(program, text);
  const wanted = familyOf(wish.family ?? info?.baseName ?? '');
  const ofWantedFamily = [pdf && info && wholeOwnFont(pdf, info, wanted, wish), systemFont(wanted, wish)].filter(font => !!font);
  const exact = ofWantedFamily.find(serves);
  if (exact) return exact;

  const standIn = (font: FontProgram, lacking = ofWantedFamily.length > 0): FontChoice =>
    familyKey(font.family) === familyKey(wanted) ? font : { ...font, instead: { of: wanted, lacking } };
  const fallback = fallbackFor(wanted, info, text, wish.serif);
  const installed = systemFont(fallback, wish);
  if (installed && serves(installed)) return standIn(installed);
  const findAny = async () => nearestFirst(systemFonts(), wish, wanted).find(serves) ?? (await ownForFewLetters()).find(serves);
  if (CJK.test(text) || INDIC.test(text)) {
    const anyWithLetters = await findAny();
    if (!anyWithLetters) throw new Error(CJK.test(text) ? NO_CJK_FONT : NO_INDIC_FONT);
    return standIn(anyWithLetters, true);
  }

  const bundled = await bundledFont(fallback, wish);
  if (!shaper.supports(bundled.program, text)) {
    const anyWithLetters = await findAny();
    if (anyWithLetters) return standIn(anyWithLetters, true);
    throw new Error(`The font ${fallback} does not have all the letters of this text. Choose another font.`);
  }
  const note = `Italic is simulated: ${fallback} has no italic letters of its own in this weight.`;
  return { ...standIn(bundled), ...(wish.italic && !bundled.italic && { note }) };
}

/** Those that come with the app for one script, and for signs. */
function ownForFewLetters(): Promise<FontProgram[]> {
  return Promise.all([DEVANAGARI_FAMILY, SIGNS_FAMILY].map(family => bundledFont(family, { bold: false, italic: false })));
}

/** The weight counts most. Among equals, the order stays. */
function nearestFirst(fonts: FontProgram[], { bold }: FontWish, wanted: string): FontProgram[] {
  const isSerif = (family: string) => CJK_SERIF.test(family) || fallbackFamily(family, '') === 'Liberation Serif';
  const distance = (font: FontProgram) => 2 * Number(font.bold !== bold) + Number(isSerif(font.family) !== isSerif(wanted));
  return fonts.toSorted((a, b) => distance(a) - distance(b));
}

/** The document's font, when it is the one wished for and embedded whole. */
function wholeOwnFont(pdf: PDFDocument, info: FontInfo, wanted: string, wish: FontWish): FontProgram | undefined {
  const { bold, italic } = fontStyle(info);
  const isWished = wanted === familyOf(info.baseName) && wish.bold === bold && wish.italic === italic;
  const program = isWished && !info.subset && info.subtype !== 'Type3' && embeddedProgram(pdf, info);
  return program && isOpenType(program)
    ? { family: wanted, program, source: 'original', ...programStyle(program, wish) }
    : undefined;
}

/**
 * Where the name tells nothing, what the document says of its font does. Some programs call every font a serif font, and
 * many do so with fonts of two-byte codes.
 */
function fallbackFor(wanted: string, info: FontInfo | undefined, text: string, hasSerifs?: boolean): string {
  const byName = fallbackFamily(wanted, text);
  const isFixed = info?.fixedPitch && wanted === familyOf(info.baseName) && !NEVER_FIXED.test(wanted);
  if (isFixed && byName.startsWith('Liberation')) return 'Liberation Mono';
  if (byName !== 'Liberation Sans' || !info || wanted !== familyOf(info.baseName) || KNOWN_SANS.test(wanted)) return byName;
  return (hasSerifs ?? (info.serif && info.subtype !== 'Type0')) ? 'Liberation Serif' : byName;
}
