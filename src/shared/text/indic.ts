// Indic scripts, from Devanagari to Sinhala: only a whole font can join their letters.
export const INDIC = /[\u0900-\u0dff]/;
