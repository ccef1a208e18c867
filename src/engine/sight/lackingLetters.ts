// Tells the pages that can't show all their letters.
import { destroyAfter } from '../../mupdf/destroyAfter';
import { lacksLetters } from '../../mupdf/fonts/standIns';
import type { Reading } from '../document/readings';

/** Of a page that has been drawn, since its fonts are loaded only then. */
export const LACKING_LETTERS: Reading<{ lacksLetters?: true }> = {
  name: 'lacking letters',
  of: 'overlays',
  kept: 'small',
  sizeOf: () => 0,
  make: ({ pdf, index }) => destroyAfter(pdf.loadPage(index), page => (lacksLetters(page) ? { lacksLetters: true } : {})),
};
