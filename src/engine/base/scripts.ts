// The writing systems that text editing treats apart.

/** Hebrew, Arabic and their neighbours, with their digits and signs. Among them lie codes that are no letters, and stand for formulas. */
export const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdcf\ufdf0-\ufdff\ufe70-\ufeff]/;
export const ARABIC = /\p{Script=Arabic}/u;
export const ARABIC_OR_HEBREW = /[\p{Script=Arabic}\p{Script=Hebrew}]/u;
export const CJK = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u;
/** Those of Chinese, Japanese, Thai and their kin, who write no blanks between words. */
export const WITHOUT_BLANKS =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;
