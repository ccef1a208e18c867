// Arabic letters that the XB fonts keep under private codes: the shapes of "ي" and "ك" in "الأمريكي", letters of Pashto and Kurdish,
// and vowel signs. Who writes the codes themselves into a file, as mPDF does, tells nothing of them. All of these fonts have the same.
import type { PDFObject } from 'mupdf';
import { get, s, streamBytes } from '../base/pdfObjects';
import { toUnicodeMap } from './cmaps';
import { fontDictionaries, SUBSET_PREFIX } from './describeFont';
import { logicalUnicode } from './pdfText';

const XB_FONT = /^XB ?[A-Z]/;

/** Vowel signs, each by the end of its code, and what of them shares a glyph. */
const ABOVE = '4b 4c 4e 4f 51 52 53 54 70 57 58';
const JOINED = '4c51 4d51 4e51 4f51 5051 5170 4b51 4b54 4c54 4e54 4f54 5254 7053 4b53 4c53 4e53 4f53';
const BELOW = '4d 50 55 56';
const JOINED_BELOW = '5055 4d55';
const signs = (ends: string) =>
  ends.split(' ').map(own => own.replace(/../g, end => String.fromCharCode(0x600 + parseInt(end, 16))));

/** From a code on. They come in several heights. */
const NUMBERED: [from: number, letters: string[]][] = [
  [0xe7e0, signs(`${ABOVE} 59 ${JOINED}`)],
  [0xe800, [...'آآأأإإااٱٱلڵڶڷلڵڶڷ']],
  [0xe812, signs(JOINED.slice(JOINED.indexOf('4b51')))],
  [0xe81f, [...signs(JOINED_BELOW), 'ـ', 'ـ']],
  ...[0xe823, 0xe847, 0xe86b].flatMap((from): [number, string[]][] => [
    [from, signs(`${ABOVE} ${JOINED} ${BELOW}`)],
    [from + 0x22, signs(JOINED_BELOW)],
  ]),
  [0xe88f, [...'ڒڔڕړږډۆۊۍەۃۂۂۂښښښټټټځځځڅڅڅګګګڷڷڷڶڶڶڵڵڵڼڼڼێێێۑہہ']],
  [0xe8bf, ['گ']],
  [0xe8c1, [...'۴۷']],
  [0xe8c8, [...'٫٬']],
  [0xe8d4, ['ل', 'یٙ', 'یٙ', 'یٙ', 'یٙ', ...signs('59 59 59'), 'وٙ', 'وٙ', ...signs(BELOW)]],
  [0xe8e4, signs(JOINED_BELOW)],
  [0xe8e6, signs(`${ABOVE} 59 ${JOINED}`)],
  [0xe905, ['یٔ', 'یٔ']],
  [0xe912, ['ی', 'ى', 'یٔ', 'ي', 'ئ', 'ىٰ', 'ێ', 'یٙ', 'ې', 'ۑ', 'ۍ']],
  [0xe921, [...'ەآأإاٱوؤۆ', 'وٙ', ...'ۇۈۉۊۋیىيئێېیيئێېۑۍکګگکګڭگ']],
];
const LETTERS = new Map(NUMBERED.flatMap(([from, letters]) => letters.map((letter, at) => [from + at, letter] as const)));

/** The numbers of their glyphs in version 6 for those that most texts show, from a code on. Version 7 has a few more signs before them. */
const GLYPHS: [from: number, first: number, last: number][] = [
  [0x1a2, 0xe821, 0xe822],
  [0x28e, 0xe800, 0xe811],
  [0x2aa, 0xe812, 0xe81c],
  [0x2b5, 0xe81f, 0xe820],
  [0x2b7, 0xe823, 0xe842],
  [0x2d7, 0xe845, 0xe866],
  [0x2f9, 0xe869, 0xe88a],
  [0x31b, 0xe88d, 0xe88e],
  [0x31d, 0xe8d9, 0xe8db],
  [0x320, 0xe8de, 0xe8e1],
  [0x324, 0xe8e4, 0xe902],
  [0x349, 0xe7e0, 0xe7fc],
  [0x366, 0xe912, 0xe91c],
  [0x371, 0xe93d, 0xe943],
];
const MORE_SIGNS = [0, 6];
/** Some letters that every text has, and which version it is. */
const TELLING: [from: number, letters: string][] = [
  [0x179, 'ددذذررزز'],
  [0x1b0, 'للللممممننننههههوو'],
];
const FEWEST_TELLING = 4;

/** Arabic and Persian share this shape. */
const KAF_OR_KEHEH = 0xe940;
const [KAF, KEHEH] = [/[\u0643\ufed9-\ufedc]/, /[\u06a9\ufb8e-\ufb91]/];

/** What the font's codes are, if it shows some of these letters. `drawn` answers which of some codes draw something. */
export function xbLetters(font: PDFObject, drawn: (codes: number[]) => number[]): Map<number, string> {
  if (!XB_FONT.test(s(get(font, 'BaseFont')).replace(SUBSET_PREFIX, ''))) return new Map();
  const { descendant } = fontDictionaries(font);
  const map = toUnicodeMap(get(font, 'ToUnicode'));
  const glyphs = get(descendant, 'CIDToGIDMap');
  // The map may name every code there is.
  const numbers = glyphs.isStream() ? streamBytes(glyphs) : undefined;
  const told = [...map].filter(([code]) => !numbers || numbers[2 * code] || numbers[2 * code + 1]);
  const shown = numbers ? told : [...told, ...untoldLetters(map, drawn)];
  const holds = (letter: RegExp) => shown.some(([, text]) => letter.test(text));
  const isPersian = !holds(KAF) && holds(KEHEH);
  const letterOf = (code: number) => (code === KAF_OR_KEHEH && !isPersian ? 'ك' : LETTERS.get(code));
  const read = shown.map(([code, text]) => [code, (text.length === 1 && letterOf(text.charCodeAt(0))) || text] as const);
  return read.some(([, text], at) => text !== shown[at]![1]) ? new Map(read) : new Map();
}

/** TeX writes the numbers of the glyphs, and tells only letters that have a code of Unicode's. Answers those of the font. */
function untoldLetters(told: ReadonlyMap<number, string>, drawn: (codes: number[]) => number[]): [code: number, text: string][] {
  const moreSigns = MORE_SIGNS.find(more => {
    const letters = TELLING.flatMap(([from, row]) => [...row].map((letter, at) => [letter, told.get(from + more + at)] as const));
    const known = letters.filter(([, text]) => text !== undefined);
    return known.length >= FEWEST_TELLING && known.every(([letter, text]) => logicalUnicode(text!) === letter);
  });
  if (moreSigns === undefined) return [];
  const letters = new Map(
    GLYPHS.flatMap(([from, first, last]) =>
      Array.from({ length: last - first + 1 }, (_, at) => [from + moreSigns + at, String.fromCharCode(first + at)] as const),
    ),
  );
  return drawn([...letters.keys()].filter(code => !told.has(code))).map(code => [code, letters.get(code)!]);
}
