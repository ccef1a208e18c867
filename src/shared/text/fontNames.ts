// Reads families and styles out of font names, and knows which of the fonts that come with the app stands in for which.

export interface FontName {
  family: string;
  bold: boolean;
  italic: boolean;
}

export type BundledStyle = 'Regular' | 'Bold' | 'Italic' | 'BoldItalic';
export interface BundledFont extends FontName {
  style: BundledStyle;
  /** Below resources/. */
  address: string;
}

export const ARABIC_FAMILY = 'Noto Naskh Arabic';
/** For fields of forms. */
export const DEVANAGARI_FAMILY = 'Noto Sans Devanagari';
/** Ticks, stars and newer currencies, taken from Noto Sans and Noto Sans Symbols 2. */
export const SIGNS_FAMILY = 'Noto Sans Signs';
export const LATIN_FAMILIES = ['Carlito', 'Caladea', 'Liberation Sans', 'Liberation Serif', 'Liberation Mono'];

function bundledFamily(family: string, styles: BundledStyle[]): BundledFont[] {
  return styles.map(style => ({
    family,
    style,
    bold: style.includes('Bold'),
    italic: style.includes('Italic'),
    address: `fonts/${family.replaceAll(' ', '')}-${style}.ttf`,
  }));
}

export const bundledFonts: readonly BundledFont[] = [
  ...LATIN_FAMILIES.flatMap(family => bundledFamily(family, ['Regular', 'Bold', 'Italic', 'BoldItalic'])),
  ...bundledFamily(ARABIC_FAMILY, ['Regular', 'Bold']),
  ...bundledFamily(DEVANAGARI_FAMILY, ['Regular']),
  ...bundledFamily(SIGNS_FAMILY, ['Regular']),
];

const STYLE_WORD = /[- ]?(bolditalic|boldoblique|semibold|demibold|bold|regular|roman|italic|oblique|black|medium)(MT)?$/i;
/** As in "NimbusRomNo9L-ReguItal" and "MinionPro-BoldIt". */
const SHORT_STYLE = /-(Regu|Medi|Ital|Obli|(Regu|Medi|Bold|Semibold)(Ital|Obli)|(Bold|Semibold)?It)$/;
const ALIASES = new Map([
  ['timesnewroman', 'Times New Roman'],
  // Their "Roman" was read as a style word.
  ['timesnew', 'Times New Roman'],
  ['nimbus', 'Nimbus Roman'],
  ['arial', 'Arial'],
  ['couriernew', 'Courier New'],
  ['liberationsans', 'Liberation Sans'],
  ['liberationserif', 'Liberation Serif'],
  ['liberationmono', 'Liberation Mono'],
  ['notonaskharabic', ARABIC_FAMILY],
  ['notosansarabic', 'Noto Sans Arabic'],
]);

/** Of a font that holds some letters only. Services that fill in leases number them: "5cac73+Arial". */
const PART_OF_FONT = /^[A-Za-z\d]{6}\+/;

export function normaliseFontName(name: string): FontName {
  const plain = name.replace(PART_OF_FONT, '').replaceAll(',', '-');
  const family = plain
    .replace(SHORT_STYLE, '')
    .replace(STYLE_WORD, '')
    .replace(/(PS)?MT$/i, '')
    .replace(/PS$/i, '');
  return {
    family: ALIASES.get(family.replace(/[ -]/g, '').toLowerCase()) ?? (family || 'Carlito'),
    bold: /bold|black|demi/i.test(plain),
    italic: /italic|oblique/i.test(plain),
  };
}

export function familyOf(name: string): string {
  return normaliseFontName(name).family;
}

/** Two names are the same family when their keys are equal. */
export function familyKey(name: string): string {
  return familyOf(name)
    .toLowerCase()
    .replace(/[\s_-]/g, '');
}

/** The fonts of books and papers say in no word what they are. Set without serifs, each of their lines would be a tenth too long. */
const BOOK_SERIF =
  /caslon|garamond|minion|palatino|palladio|baskerville|antiqua|sabon|bembo|utopia|charter|libertine|schoolbook|bookman|georgia|corsiva|old ?style/i;
const TEX_SERIF = /^(Nimbus ?Rom|TeXGyreTermes|(LM|PL)Roman|STIX|(CM(R|BX|TI|MI|SL|CSC)|SF(RM|BX|TI))\d)/i;
const TEX_MONO = /^(NimbusMon|TeXGyreCursor|(CM|SF)TT\d)/i;

/** The family that comes with the app and stands in for `name` in this text. */
export function fallbackFamily(name: string, text: string): string {
  if (/\p{Script_Extensions=Arabic}/u.test(text)) return ARABIC_FAMILY;
  if (/calibri|carlito/i.test(name)) return 'Carlito';
  if (/cambria|caladea/i.test(name)) return 'Caladea';
  if ([/times|serif/i, BOOK_SERIF, TEX_SERIF].some(names => names.test(name)) && !/sans/i.test(name)) return 'Liberation Serif';
  return /courier|mono(?!type)/i.test(name) || TEX_MONO.test(name) ? 'Liberation Mono' : 'Liberation Sans';
}

const MADE_UP = /^([a-z]{1,2}\d+|CIDFont.*|Font\d*|Type\d.*|[\da-f]{8,}|Unknown|Unnamed)$/i;
const WHOLE_WORDS = /(DejaVu|TeX|NSimSun|SimSun|SimHei|KaiTi|FangSong|YaHei|JhengHei|PMingLiU|MingLiU|WenQuanYi)(?![a-z])/;

/** The family as a person would write it. Nothing for a name that the file's producer made up. */
export function spokenFamily(name: string): string | undefined {
  const family = familyOf(name);
  if (family.length < 3 || MADE_UP.test(family)) return undefined;
  // Splitting puts the whole words at the odd places.
  const pieces = family.split(WHOLE_WORDS).map((piece, index) => (index % 2 ? piece : spacedOut(piece)));
  return pieces.join(' ').replace(/\s+/g, ' ').trim();
}

function spacedOut(piece: string): string {
  return piece
    .replace(/([A-Z]{2,})([A-Z][a-z]{3,})/g, '$1 $2')
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .replace(/[_-]+/g, ' ');
}
