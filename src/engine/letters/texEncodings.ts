// What TeX's own fonts hold at each code. Their bitmaps come without names, and are read as if they held plain Latin text.
import { OLD_TEX_LETTERS, TEX_LETTERS } from '../../mupdf/text/letters/texLetters';

/** Without the ligatures, which are read with the letters around them. */
const OLD_TEXT: [from: number, signs: string][] = [[0x00, 'ΓΔΘΛΞΠΣΥΦΨΩ'], ...OLD_TEX_LETTERS];
const NEW_TEXT: [from: number, signs: string][] = [[0x0d, '‚‹›'], [0x27, '’'], [0x60, '‘'], ...TEX_LETTERS];
const LETTERS_OF_FORMULAS: [from: number, signs: string][] = [
  [0x00, 'ΓΔΘΛΞΠΣΥΦΨΩαβγδεζηθικλμνξπρστυφχψω'],
  [0x3a, '.,</>'],
  [0x40, '∂'],
];
const SIGNS_OF_FORMULAS: [from: number, signs: string][] = [
  [0x00, '−·×∗÷'],
  [0x06, '±'],
  [0x0e, '◦•'],
  [0x11, '≡⊆⊇≤≥'],
  [0x18, '∼≈⊂⊃'],
  [0x20, '←→↑↓↔'],
  [0x28, '⇐⇒⇑⇓⇔'],
  [0x2f, '∝′∞∈'],
  [0x36, '\u0338'],
  [0x38, '∀∃¬∅'],
  [0x5b, '∪∩'],
  [0x5e, '∧∨'],
  [0x66, '{}⟨⟩|'],
  [0x70, '√'],
  [0x78, '§†‡¶'],
];
/** Of these, files say that they are the letters of their codes: a sum is an X. */
const LARGE_SIGNS: [from: number, signs: string][] = [
  [0x00, '()[]⌊⌋⌈⌉{}⟨⟩|‖/\\()()[]⌊⌋⌈⌉{}⟨⟩/\\()[]⌊⌋⌈⌉{}⟨⟩/\\/\\'],
  [0x30, '⎛⎞⎡⎤⎣⎦⎢⎥⎧⎫⎩⎭⎨⎬⎪⏐⎝⎠⎜⎟⟨⟩⨆⨆∮∮⨀⨀⨁⨁⨂⨂'],
  [0x50, '∑∏∫⋃⋂⨄⋀⋁∑∏∫⋃⋂⨄⋀⋁∐∐'],
  [0x62, 'ˆˆˆ˜˜˜[]⌊⌋⌈⌉{}√√√√√⏐⌜‖'],
  [0x7a, '⏞⏞⏟⏟'],
];
/** In the font for the widest roots, and hats over the names of angles. The widest hat has two parts. */
const WIDEST_SIGNS: [from: number, signs: string][] = [
  [0, 'ˆ'],
  [200, '√√√√√'],
  [210, 'ˆˆˆˆˆˆˆ'],
];

const byCode = (ranges: [from: number, signs: string][]) =>
  new Map(ranges.flatMap(([from, signs]) => Array.from(signs, (sign, index): [number, string] => [from + index, sign])));

/** What a code means in each kind of font for words, and in all kinds. Other codes are those of Latin text. */
export const TEXT_ENCODINGS = [OLD_TEXT, NEW_TEXT].map(byCode);
export const TEX_ENCODINGS = [...TEXT_ENCODINGS, ...[LETTERS_OF_FORMULAS, SIGNS_OF_FORMULAS].map(byCode)];
export const LARGE_TEX_SIGNS = byCode(LARGE_SIGNS);
export const WIDEST_TEX_SIGNS = byCode([...LARGE_SIGNS, ...WIDEST_SIGNS]);
