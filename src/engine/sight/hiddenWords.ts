// Tells the pages that show words which no search finds: in a picture, in shapes, or in letters that their font doesn't tell. Some may
// have been recognised by a program.
import type { PDFPage } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { recordPage } from '../../mupdf/drawing/draw';
import { holdsUntold, type ShapedLetter } from '../../mupdf/text/letters/lettersByShape';
import { TEXT_OPTIONS } from '../../mupdf/text/readText';
import type { HiddenWords, TextLine } from '../../shared/operations/core';
import type { Reading } from '../document/readings';
import { isPicture } from './isPicture';
import { countUntoldSignatures } from './overlaidLines';
import { SHAPED_LETTERS, SHOWN_TEXT } from './shownText';
import { countUnreadRows } from './unreadInk';

/** A font that doesn't tell its letters reads as "✂✄☎✆" or "!"#$". Figures and formulas have far more letters and digits. */
const LEAST_READABLE = 0.5;
/**
 * A letter that its font doesn't tell, at the start of a word or within it, or a word of them. What ends a word is often a sign,
 * as in "Acme™". Some fonts give their letters private codes; elsewhere these are bullets and the like.
 */
const HALF_TOLD = /\ufffd(?:\p{L}|\ufffd{2})|\p{L}[\ue000-\uf8ff]\p{L}/u;
/** In Indic scripts a word never begins with a vowel sign: its letter is lost, or stands behind it. */
const LACKS_LETTER = /(^|\s)(?=\p{M})[\u0900-\u0dff]/u;
/** Older Cyrillic and Greek fonts tell other letters than they show: "Àïðåëü" for "Апрель". No language has such words. */
const IN_OTHER_LETTERS = /(?<!\p{L})(?!(\p{L})\1+(?!\p{L}))[À-ÿ]{3,}(?!\p{L})/iu;
const BLANKS_AND_LEADERS = /[\s.·_…-]/g;
/** Of a page's letters. Fonts that tell none are read by their shapes, of which some are much alike, as those of "Q" and "O". */
const MUCH_GUESSED = 0.1;
/** Those of formulas are known by their numbers in the font. */
const GUESSED_LETTER = /(?![\u{1d400}-\u{1d7ff}])\p{L}/u;
/** Letterheads and logos have fewer, and so have pages on which a sign or two is unknown. */
export const MANY_ROWS = 5;
/** A page number, or what a scan was stamped with. */
const MOST_OF_STAMP = 20;

/** Draws the page, so that it takes longer than a search. */
export const HIDDEN_WORDS: Reading<{ hidden?: HiddenWords }> = {
  name: 'hidden words',
  of: 'overlays',
  kept: 'small',
  sizeOf: () => 0,
  make: ({ pdf, index, read }) =>
    destroyAfter(pdf.loadPage(index), page => ({
      hidden: hiddenWords(page, read(SHOWN_TEXT).lines, () => read(SHAPED_LETTERS)),
    })),
};

function hiddenWords(page: PDFPage, lines: readonly TextLine[], lettersByShape: () => ShapedLetter[]): HiddenWords | undefined {
  const signs = lines.map(({ text }) => text.replace(BLANKS_AND_LEADERS, '')).join('');
  const letters = signs.replace(/[^\p{L}\p{M}\p{N}]/gu, '');
  const halfRead = lines.filter(({ text }) => [HALF_TOLD, LACKS_LETTER, IN_OTHER_LETTERS].some(lack => lack.test(text))).length;
  if (letters.length < LEAST_READABLE * signs.length || halfRead >= MANY_ROWS) return 'many';
  const isUnseen = lines.some(({ chars }) => chars.some(({ isInvisible }) => isInvisible));
  if (isUnseen && isPicture(page)) return 'recognised';
  const isUntold = destroyAfter(page.toStructuredText(TEXT_OPTIONS), text => holdsUntold(text.asText()));
  const guessed = isUntold ? lettersByShape().filter(({ text }) => GUESSED_LETTER.test(text)) : [];
  if (guessed.length > MUCH_GUESSED * letters.length) return 'recognised';
  const inInk = destroyAfter(recordPage(page, {}), list => countUnreadRows(list, lines));
  const rows = halfRead + inInk + countUntoldSignatures(page);
  if (rows) return rows < MANY_ROWS ? 'few' : 'many';
  // Handwriting makes no rows.
  return signs.length <= MOST_OF_STAMP && isPicture(page) ? 'few' : undefined;
}
