// Indic scripts, from Devanagari to Sinhala: only a whole font can join their letters.
export const INDIC = /[\u0900-\u0dff]/;

/** In each of the scripts' blocks, which are alike. */
export const [BLOCK, RA, VIRAMA] = [0x80, 0x30, 0x4d];

/** It joins its letter with the next one. */
export const isVirama = (letter: string) => INDIC.test(letter) && letter.codePointAt(0)! % BLOCK === VIRAMA;
