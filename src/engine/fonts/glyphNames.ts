// The text that a glyph's name stands for.
import { utf16 } from './pdfText';

/** Pairs names with characters, in order. */
export function namedCharacters(names: string, characters: string): [name: string, text: string][] {
  return names.split(' ').map((name, index) => [name, characters[index]!]);
}

/** A glyph of which no text is known here gets its character from the PDF library, and is not edited. */
export const glyphs: ReadonlyMap<string, string> = new Map([
  ...namedCharacters('space zero one two three four five six seven eight nine', ' 0123456789'),
  ...namedCharacters('hyphen minus period comma colon semicolon exclam question', '-−.,:;!?'),
  ...namedCharacters('parenleft parenright bracketleft bracketright braceleft braceright', '()[]{}'),
  ...namedCharacters('slash backslash bar underscore', '/\\|_'),
  ...namedCharacters('quotesingle quotedbl quoteleft quoteright quotedblleft quotedblright', `'"‘’“”`),
  ...namedCharacters('ampersand asterisk plus equal less greater numbersign dollar percent', '&*+=<>#$%'),
  ...namedCharacters('asciicircum asciitilde at grave acute copyright registered trademark', '^~@`´©®™'),
  ...namedCharacters('bullet ellipsis endash emdash Euro sterling yen cent', '•…–—€£¥¢'),
  ...namedCharacters('paragraph section degree divide multiply mu', '¶§°÷×\u00b5'),
  ...namedCharacters('AE ae OE oe Oslash oslash Lslash lslash germandbls dotlessi', 'ÆæŒœØøŁłßı'),
  ...['fi', 'fl', 'ffi', 'ffl'].map((letters): [string, string] => [letters, letters]),
  ...namedCharacters('Aacute aacute Eacute eacute Iacute iacute Oacute oacute Uacute uacute', 'ÁáÉéÍíÓóÚú'),
  ...namedCharacters('Ntilde ntilde Agrave agrave Egrave egrave Ograve ograve', 'ÑñÀàÈèÒò'),
  ...namedCharacters('Adieresis adieresis Odieresis odieresis Udieresis udieresis Ydieresis ydieresis', 'ÄäÖöÜüŸÿ'),
  ...namedCharacters('Ccedilla ccedilla Aring aring Thorn thorn Eth eth Atilde atilde Otilde otilde', 'ÇçÅåÞþÐðÃãÕõ'),
  ...namedCharacters('Abreve abreve Amacron amacron Zcaron zcaron Scaron scaron', 'ĂăĀāŽžŠš'),
  ...namedCharacters('alpha beta gamma Delta Omega', 'αβγ\u0394\u03a9'),
  ...namedCharacters('summation integral infinity notequal lessequal greaterequal', '∑∫∞≠≤≥'),
  ...namedCharacters('arrowleft arrowright arrowup arrowdown', '←→↑↓'),
]);

/** "" when the name means nothing known. A suffix is a variant ("a.sc"); underscores join a ligature's parts ("f_f_i"). */
export function glyphUnicode(name: string): string {
  return name.split('.', 1)[0]!.split('_').map(partUnicode).join('');
}

function partUnicode(name: string): string {
  const known = glyphs.get(name);
  if (known) return known;
  if (/^[A-Za-z\d]$/.test(name)) return name;
  if (/^uni(?:[\dA-Fa-f]{4})+$/.test(name)) return utf16(name.slice(3));
  if (!/^u[\dA-Fa-f]{4,6}$/.test(name)) return '';
  const codePoint = parseInt(name.slice(1), 16);
  return codePoint <= 0x10ffff ? String.fromCodePoint(codePoint) : '';
}

const MORE_TEXT_GLYPHS: ReadonlyMap<string, string> = new Map([
  ['ff', 'ff'],
  ...namedCharacters('quotesinglbase quotedblbase guillemotleft guillemotright guilsinglleft guilsinglright', '‚„«»‹›'),
  ...namedCharacters('exclamdown questiondown ordfeminine ordmasculine periodcentered dagger daggerdbl', '¡¿ªº·†‡'),
  ...namedCharacters('plusminus perthousand onequarter onehalf threequarters Dcroat dcroat', '±‰¼½¾Đđ'),
]);

/** By the word that follows the letter in a name such as "ecircumflex", the combining mark. */
const ACCENTS = new Map([
  ...namedCharacters('grave acute circumflex tilde macron breve dotaccent', '\u0300\u0301\u0302\u0303\u0304\u0306\u0307'),
  ...namedCharacters('dieresis ring hungarumlaut caron cedilla ogonek', '\u0308\u030a\u030b\u030c\u0327\u0328'),
]);

/**
 * Also knows the rarer glyphs of running text. TeX's files name their glyphs and say no more, so that one unread "ff" or "ê"
 * would bar its whole paragraph from being edited.
 */
export function proseUnicode(name: string): string {
  const accent = /^[A-Za-z]/.test(name) ? ACCENTS.get(name.slice(1)) : undefined;
  return glyphUnicode(name) || (accent ? (name[0] + accent).normalize('NFC') : (MORE_TEXT_GLYPHS.get(name) ?? ''));
}
