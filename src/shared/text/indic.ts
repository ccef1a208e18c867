// Indic scripts, from Devanagari to Sinhala: only a whole font can join their letters.
export const INDIC = /[\u0900-\u0dff]/;

/** The same, and Thai, Lao, Burmese and Khmer: their signs stand above, below and beside the letter that they follow. */
export const WITH_SIGNS_AROUND = /[\u0900-\u0eff\u1000-\u109f\u1780-\u17ff]/;

/** The two parts in which Word draws the Thai ำ: the ring comes first. */
export const [THAI_RING, THAI_STROKE] = ['\u0e4d', '\u0e32'];

/** In each of the scripts' blocks, which are alike. */
export const [BLOCK, RA, VIRAMA] = [0x80, 0x30, 0x4d];

/** It joins its letter with the next one. */
export const isVirama = (letter: string) => INDIC.test(letter) && letter.codePointAt(0)! % BLOCK === VIRAMA;
