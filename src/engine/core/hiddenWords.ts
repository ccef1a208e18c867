// Tells the pages that show words which no search finds. A scanner makes them, and so do programs that print by way of PostScript
// or turn letters into shapes. Some of their words may be recognised, or stamped on them.
import type { Image, Matrix, Path, PDFPage, Text } from 'mupdf';
import { mupdf } from '../../mupdf/library';
import { listen } from '../../mupdf/listen';
import type { TextLine } from '../../shared/operations/core';
import { area, intersect, transformRect } from '../base/geometry';

/** Of the page. A scan may be cut into strips, and leave a margin. */
const LEAST_SHARE = 0.5;
/** A font that doesn't tell its letters reads as "✂✄☎✆" or "!"#$". Figures and formulas have far more letters and digits. */
const LEAST_READABLE = 0.5;
/** A letter that its font doesn't tell, at the start of a word or within it. What ends a word is often a sign, as in "Acme™". */
const HALF_TOLD = /\ufffd\p{L}/u;
/** In Indic scripts a word never begins with a vowel sign: its letter is lost, or stands behind it. */
const LACKS_LETTER = /(^|\s)(?=\p{M})[\u0900-\u0dff]/u;
const BLANKS_AND_LEADERS = /[\s.·_…-]/g;
/** A name in shapes has dozens; a frame, a rule or a dot has fewer. */
const CURVES_OF_WORDS = 40;

/** "recognised": a program has read the words in the page's picture, and laid them out of sight on it. Some are wrong as a rule. */
export type HiddenWords = 'unread' | 'recognised';

export function hiddenWords(page: PDFPage, lines: readonly TextLine[]): HiddenWords | undefined {
  const signs = lines.map(({ text }) => text.replace(BLANKS_AND_LEADERS, '')).join('');
  const others = signs.replace(/[\p{L}\p{M}\p{N}]/gu, '');
  const isHalfRead = lines.some(({ text }) => HALF_TOLD.test(text) || LACKS_LETTER.test(text));
  if (signs.length - others.length < LEAST_READABLE * signs.length || isHalfRead) return 'unread';
  return inPictureOrShapes(page, /\p{L}/u.test(signs));
}

function inPictureOrShapes(page: PDFPage, hasLetters: boolean): HiddenWords | undefined {
  const bounds = page.getBounds();
  let covered = 0;
  let curves = 0;
  let isRecognised = false;
  function add(image: Image, place: Matrix): void {
    covered += area(intersect(transformRect([0, 0, 1, 1], place), bounds));
    image.destroy();
  }
  function addShape(path: Path): void {
    if (curves < CURVES_OF_WORDS) path.walk({ curveTo: () => curves++ });
    path.destroy();
  }
  function noteUnseen(text: Text): void {
    isRecognised = true;
    text.destroy();
  }
  const listener = listen({
    fillImage: add,
    fillImageMask: add,
    ignoreText: noteUnseen,
    ...(!hasLetters && { fillPath: addShape }),
  });
  try {
    page.runPageContents(listener.device, mupdf.Matrix.identity);
  } finally {
    listener.finish();
  }
  if (covered >= LEAST_SHARE * area(bounds)) return isRecognised ? 'recognised' : 'unread';
  return curves >= CURVES_OF_WORDS ? 'unread' : undefined;
}
