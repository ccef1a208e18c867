// Arabic letters that a font's map takes for others: Word does so where it stretches words, and tells "دليل" as "دییه" or leaves out
// letters. The font's program holds its own map of characters, which is what draws them.
import type { PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { readTables } from '../../shared/text/readFont';
import { get, isPresent, s, streamBytes } from '../base/pdfObjects';
import { cidWidths } from './cidMetrics';
import { toUnicodeMap } from './cmaps';
import { fontDictionaries } from './describeFont';
import { logicalUnicode } from './pdfText';
import { addShapesInWords } from './shapesInWords';

const ARABIC = /\p{Script=Arabic}/u;
/** Other scripts use its vowel signs, too. */
const ARABIC_OR_SIGN = /\p{Script_Extensions=Arabic}/u;
/** What such a font may draw: signs, Arabic letters, and their shapes within words. */
const DRAWN = [
  [0x20, 0x7e],
  [0xab, 0xab],
  [0xbb, 0xbb],
  [0x200c, 0x200d],
  [0x60c, 0x6d3],
  [0x6f0, 0x6f9],
  [0xfb50, 0xfbff],
  [0xfe80, 0xfefc],
] as const;
const NO_GLYPH = 0;
/** Fewer letters that both maps tell alike may be so by chance, as may a smaller share of them. */
const [FEWEST_ALIKE, LEAST_ALIKE] = [5, 1 / 3];
/** These are named by what they are from right to left, and drawn the other way round. */
const MIRRORED = /^[()<>[\]{}«»]$/;
const FIGURE = /^\p{Nd}$/u;
/** The same letters, as Arabic and Persian keyboards write them, and signs that follow the figures or the language around them. */
const SAME_LETTERS = new Map(
  ['يىی', 'كک', 'هھہە', '.٫,٬،', ';؛', '?؟', '%٪'].flatMap(([first, ...others]) => others.map(other => [other, first!])),
);

/** By their codes, those that are something else. */
export function misnamedLetters(font: PDFObject): Map<number, string> {
  const { subtype, descendant, descriptor, encoding } = fontDictionaries(font);
  const map = get(font, 'ToUnicode');
  const program = get(descriptor, 'FontFile2');
  const isInOrder = s(get(descendant, 'Subtype')) === 'CIDFontType2' && !get(descendant, 'CIDToGIDMap').isStream();
  if (subtype !== 'Type0' || !/^Identity-[HV]$/.test(s(encoding)) || !isPresent(map) || !isInOrder) return new Map();
  const told = toUnicodeMap(map);
  if (!program.isStream() || ![...told.values()].some(text => ARABIC.test(text))) return new Map();

  const bytes = streamBytes(program);
  const drawn = lettersOfProgram(bytes);
  const shown = new Set(logicalUnicode([...told.values()].join('')));
  /** Arabic, Persian and Urdu share shapes. The letters that all three have come first. */
  const likeliest = (texts: string[]) => {
    const inOrder = texts.toSorted();
    return inOrder.find(text => [...text].every(letter => shown.has(letter))) ?? inOrder[0]!;
  };
  const misnamed = new Map<number, string>();
  let alike = 0;
  for (const [code, text] of told) {
    const letters = drawn.get(code);
    if (!letters) continue;
    if (!letters.some(letter => isSame(letter, text))) misnamed.set(code, likeliest(letters));
    else if (ARABIC.test(text)) alike++;
  }
  const isSure = alike >= FEWEST_ALIKE && alike >= LEAST_ALIKE * (alike + misnamed.size);
  const untold = [...cidWidths(descendant).keys()].filter(code => !told.has(code) && !drawn.has(code));
  const letters = new Map(Array.from(drawn, ([glyph, own]) => [glyph, likeliest(own)]));
  const read = alike >= FEWEST_ALIKE && untold.length ? shapesInWords(bytes, letters, untold, likeliest) : [];
  return new Map([...(isSure && [...misnamed.values()].some(letter => ARABIC.test(letter)) ? misnamed : []), ...read]);
}

/** What those of the `glyphs` read as that Arabic letters have beside others. Some fonts have them for all letters. */
function shapesInWords(
  program: Uint8Array,
  letters: Map<number, string>,
  glyphs: number[],
  likeliest: (texts: string[]) => string,
): [code: number, text: string][] {
  const table = readTables(program)?.get('GSUB');
  if (table) attempt(() => addShapesInWords(table, letters, { isSame, likeliest }));
  return glyphs.flatMap((glyph): [number, string][] => {
    const text = letters.get(glyph) ?? '';
    return ARABIC_OR_SIGN.test(text) ? [[glyph, text]] : [];
  });
}

/** By the numbers of their glyphs. */
function lettersOfProgram(program: Uint8Array): Map<number, string[]> {
  return destroyAfter(new mupdf.Font('Letters', program), font => {
    const letters = new Map<number, string[]>();
    for (const [first, last] of DRAWN) {
      for (let code = first; code <= last; code++) {
        const gid = font.encodeCharacter(code);
        if (gid === NO_GLYPH) continue;
        const letter = logicalUnicode(String.fromCharCode(code));
        const others = letters.get(gid);
        if (!others) letters.set(gid, [letter]);
        else if (!others.includes(letter)) others.push(letter);
      }
    }
    return letters;
  });
}

/** A letter may be told with the marks that are drawn apart from it, and a figure has a module of its own. */
function isSame(letter: string, told: string): boolean {
  const [one, other] = [letter, told].map(plain) as [string, string];
  return one === other || [letter, told].every(text => MIRRORED.test(text)) || [letter, told].every(text => FIGURE.test(text));
}

const plain = (text: string) =>
  Array.from(logicalUnicode(text).normalize('NFD').replace(/\p{M}/gu, ''), letter => SAME_LETTERS.get(letter) ?? letter).join('');
