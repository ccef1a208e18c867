// The family that a Word file names for a PDF font, and how high Word sets its lines.
import { fallbackFamily, spokenFamily } from '../../../shared/text/fontNames';
import type { FontKind } from '../../../shared/word/pageLayout';
import type { FontInfo } from '../../fonts/types';

/**
 * Without subtype, a font is never taken for a bitmap font.
 */
export type FontFacts = Pick<FontInfo, 'baseName' | 'serif' | 'fixedPitch' | 'ascent' | 'descent'> &
  Partial<Pick<FontInfo, 'subtype' | 'hasToUnicode'>>;

/** Japanese fonts write "ＭＳ" in wide letters. */
const keyOf = (family: string) =>
  family
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[\s_-]+/g, '');

/**
 * Each value lists keys parted by blanks. WORD_FONTS takes them as they stand, so they must be
 * spelled as keyOf leaves a name: in lower case, without hyphens or underscores. A key
 * "liberation-sans" would never be found.
 */
const STANDS_FOR = {
  Arial: 'helvetica helveticaneue arial arialmt liberationsans arimo nimbussans nimbussansl freesans',
  'Times New Roman': 'times timesroman timesnewroman liberationserif tinos nimbusroman nimbusromanno9l freeserif',
  'Courier New': 'courier couriernew liberationmono cousine nimbusmono nimbusmonops freemono',
  Calibri: 'carlito',
  Cambria: 'caladea',
  Symbol: 'symbol',
  'Segoe UI Symbol': 'zapfdingbats dingbats',
  'MS Mincho': 'ms明朝',
  'MS PMincho': 'msp明朝',
  'MS Gothic': 'msゴシック',
  'MS PGothic': 'mspゴシック',
  SimSun: '宋体',
  SimHei: '黑体',
};

// prettier-ignore
const LINE_HEIGHT = new Map(Object.entries({
  arial: 1.15, timesnewroman: 1.15, couriernew: 1.133, calibri: 1.221, cambria: 1.172, dejavusans: 1.165, dejavuserif: 1.165,
  dejavusansmono: 1.165, notosans: 1.362, notoserif: 1.362, verdana: 1.215, georgia: 1.136, tahoma: 1.207, segoeui: 1.33,
  trebuchetms: 1.161, garamond: 1.12, cairo: 1.875,
}));

/** What Word brings along, besides those above. */
// prettier-ignore
const WITH_WORD = [
  'Agency FB', 'Algerian', 'Aptos', 'Aptos Display', 'Aptos Narrow', 'Arial Black', 'Arial Narrow', 'Arial Rounded MT',
  'Bahnschrift', 'Baskerville Old Face', 'Bauhaus 93', 'Bell MT', 'Berlin Sans FB', 'Bernard MT', 'Blackadder ITC', 'Bodoni MT',
  'Book Antiqua', 'Bookman Old Style', 'Bookshelf Symbol 7', 'Bradley Hand ITC', 'Britannic', 'Broadway', 'Brush Script MT',
  'Calibri Light', 'Calisto MT', 'Cambria Math', 'Candara', 'Candara Light', 'Castellar', 'Centaur', 'Century', 'Century Gothic',
  'Century Schoolbook', 'Chiller', 'Colonna MT', 'Comic Sans MS', 'Consolas', 'Constantia', 'Cooper Black', 'Copperplate Gothic',
  'Corbel', 'Corbel Light', 'Curlz MT', 'Ebrima', 'Edwardian Script ITC', 'Elephant', 'Engravers MT', 'Eras ITC', 'Felix Titling',
  'Footlight MT', 'Forte', 'Franklin Gothic', 'Franklin Gothic Book', 'Franklin Gothic Demi', 'Franklin Gothic Heavy',
  'Franklin Gothic Medium', 'Freestyle Script', 'French Script MT', 'Gabriola', 'Gadugi', 'Garamond', 'Georgia', 'Gigi', 'Gill Sans MT',
  'Gill Sans MT Condensed', 'Gloucester MT', 'Goudy Old Style', 'Goudy Stout', 'Haettenschweiler', 'Harlow Solid', 'Harrington',
  'High Tower Text', 'Impact', 'Imprint MT Shadow', 'Informal Roman', 'Ink Free', 'Jokerman', 'Juice ITC', 'Kristen ITC',
  'Kunstler Script', 'Lucida Bright', 'Lucida Calligraphy', 'Lucida Console', 'Lucida Fax', 'Lucida Handwriting', 'Lucida Sans',
  'Lucida Sans Typewriter', 'Lucida Sans Unicode', 'Magneto', 'Maiandra GD', 'Marlett', 'Matura MT Script Capitals',
  'Microsoft Sans Serif', 'Mistral', 'Modern No. 20', 'Monotype Corsiva', 'MS Reference Sans Serif', 'MS Reference Specialty',
  'MS Outlook', 'MV Boli', 'Niagara Solid', 'OCR A Extended', 'Old English Text MT', 'Onyx', 'Palace Script MT', 'Palatino Linotype',
  'Papyrus', 'Parchment', 'Perpetua', 'Perpetua Titling MT', 'Playbill', 'Poor Richard', 'Pristina', 'Rage', 'Ravie', 'Rockwell',
  'Rockwell Condensed', 'Script MT', 'Segoe Print', 'Segoe Script', 'Segoe UI', 'Segoe UI Emoji', 'Segoe UI Historic',
  'Segoe UI Light', 'Segoe UI Symbol', 'Showcard Gothic', 'Sitka Text', 'Snap ITC', 'Stencil', 'Sylfaen', 'Tahoma', 'Tempus Sans ITC',
  'Trebuchet MS', 'Tw Cen MT', 'Tw Cen MT Condensed', 'Verdana', 'Viner Hand ITC', 'Vivaldi', 'Vladimir Script', 'Webdings',
  'Wide Latin', 'Wingdings', 'Wingdings 2', 'Wingdings 3',
];

/** TeX's own fonts, which no word processor has. */
const TEX_FONTS: [name: RegExp, family: string][] = [
  [/^(NimbusMonL|LMMono|PLTypewriter|(CM|SF)[A-Z]*TT\d+$)/, 'Courier New'],
  [/^(NimbusSanL|(LM|PL)Sans|(CM|SF)S[SX][A-Z]*\d+$)/, 'Arial'],
  [/^(NimbusRomNo9L|(LM|PL)Roman|LMMath|(CM|SF)[A-Z]+\d+$)/, 'Times New Roman'],
];
/** What some producers leave behind the name of a family. */
const STYLE_ENDING = /( (Identity [HV]|Bold|Semibold|Regular|Italic|It))+$/;

/**
 * From a key to the family's spelling in Word. Were a key in both lists, the later entry, from
 * STANDS_FOR, would win.
 */
const WORD_FONTS = new Map([
  ...WITH_WORD.map(family => [keyOf(family), family] as const),
  ...Object.entries(STANDS_FOR).flatMap(([family, keys]) => keys.split(' ').map(key => [key, family] as const)),
]);
/**
 * Compared letter by letter, not by keys, so it suits only names that wordFamily has already put
 * into Word's spelling.
 */
const KNOWN = new Set([...Object.keys(STANDS_FOR), ...WITH_WORD]);

/**
 * The line height is a factor of the text size.
 */
export interface WordFont {
  font: string;
  lineHeight: number;
  /** Of a family that does not come with Word. */
  kind?: FontKind;
}

/** As in "CMCSC10" and "Fact-SC700". Names such as "NotoSansSC" speak of Simplified Chinese. */
const SMALL_CAPS = /SC\d+$|Caps[AB]?\d*(-|$)/;

/**
 * Upper and lower case count: "CMCSC10" ends in "SC10" and "EquityCapsA-Bold" has "CapsA-", but in
 * "NotoSansSC-Regular" no digits follow "SC".
 */
export const hasSmallCaps = ({ baseName }: Pick<FontFacts, 'baseName'>) => SMALL_CAPS.test(baseName);

/**
 * Without facts the answer is Arial at 1.15, with no kind.
 */
export function wordFont(facts?: FontFacts): WordFont {
  // The font of recognised text has no look of its own.
  const font = facts && !/glyphless/i.test(facts.baseName) ? wordFamily(facts) : 'Arial';
  // The table goes before the font's own measures, as Word will draw with its own family:
  // "ArialMT" with 900 and -200 gets 1.15, not 1.1.
  const lineHeight = LINE_HEIGHT.get(keyOf(font)) ?? ownLineHeight(facts);
  // For a known family, or without facts, the spread adds nothing and kind stays absent.
  return { font, lineHeight, ...(facts && !KNOWN.has(font) && { kind: kindOf(facts) }) };
}

/** Some producers, such as LibreOffice, tell a font's kind by nothing but its name. */
const KIND_BY_NAME: Record<string, FontKind> = { 'Liberation Serif': 'serif', 'Liberation Mono': 'fixed' };

/**
 * The order matters: fixed pitch beats the name, and "sans" in the name beats the serif flag.
 */
function kindOf({ baseName, fixedPitch, serif }: FontFacts): FontKind {
  if (fixedPitch) return 'fixed';
  // XeTeX says of every font that it has serifs.
  if (/sans/i.test(baseName)) return 'sans';
  return serif ? 'serif' : (KIND_BY_NAME[fallbackFamily(baseName, '')] ?? 'sans');
}

function wordFamily({ baseName, fixedPitch, serif, subtype, hasToUnicode }: FontFacts): string {
  // The first TeX pattern that fits wins, from narrow to wide: "CMTT10" fits the first and the
  // last, and must become Courier New, not Times New Roman. These patterns need the name as it is,
  // with its capitals; only the second lookup uses the key.
  const standIn = TEX_FONTS.find(([name]) => name.test(baseName))?.[1] ?? WORD_FONTS.get(keyOf(baseName));
  const isReadable = baseName !== '' && !baseName.includes('\ufffd');
  // A name with lost characters is not spoken out, but goes on to the guesses below. Style words
  // at the end are cut off repeatedly, so "Some Bold Italic" leaves "Some".
  const family = standIn ?? (isReadable ? spokenFamily(baseName)?.replace(STYLE_ENDING, '') : undefined);
  if (family) return WORD_FONTS.get(keyOf(family)) ?? family;
  if (fixedPitch) return 'Courier New';
  // The bitmap fonts of older papers tell nothing of themselves.
  const isBitmap = subtype === 'Type3' && !hasToUnicode;
  // A Type 3 font without a Unicode map gets Times New Roman even where its serif flag is off.
  return serif || isBitmap ? 'Times New Roman' : 'Arial';
}

function ownLineHeight(facts?: FontFacts): number {
  // In thousandths of the text size. The descent is negative below the baseline, so subtracting
  // adds it: 900 and -200 give 1.1.
  const own = facts ? (facts.ascent - facts.descent) / 1000 : 0;
  // Missing or zero measures give 0, and a descent written as positive may give too little, as 900
  // and 200 give 0.7; outside 0.9 to 2.4, 1.17 stands in.
  return own >= 0.9 && own <= 2.4 ? own : 1.17;
}
