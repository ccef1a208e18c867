// All letters that a page holds, also those that it doesn't show.
import type { PDFPage } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { watchReading } from '../../mupdf/diagnostics';
import { extractedLines, holdsUnseenLetters } from '../../mupdf/text/told/lines';
import { holdsUntold } from '../../mupdf/text/letters/lettersByShape';
import { readWithLostText } from '../../mupdf/text/told/lostText';
import { TEXT_OPTIONS } from '../../mupdf/text/readText';
import { contains } from '../base/geometry';
import { quadBounds } from '../base/quads';
import { isUnderScan } from '../sight/lettersUnderScan';
import { CONTENT_TEXT } from '../sight/shownText';
import type { Reading } from '../document/readings';
import { intersects } from './areas';

export const WITH_UNSEEN_TEXT = `${TEXT_OPTIONS},clip=no`;

export interface AllLetters {
  /**
   * In the library's own order, which is quickly told, and as `wordsOf` answers them. Where that can't tell some, the words follow once
   * more with the letters that their shape tells.
   */
  words: string;
  /** Some stand beyond the page's edges, where readers show nothing and the file keeps them. */
  standOutside: boolean;
  /** The page draws some without showing them, as programs do that recognise scans. */
  hasUnseen: boolean;
  /** The file doesn't tell some of those that the page shows. */
  hasUntold: boolean;
  /** Damage may have cost some. */
  breaksOff: boolean;
}

export const ALL_LETTERS: Reading<AllLetters> = {
  name: 'all letters',
  of: 'content',
  kept: 'small',
  sizeOf: ({ words }) => 2 * words.length,
  make({ pdf, index, read }) {
    const { result, breaksOff } = watchReading(() => destroyAfter(pdf.loadPage(index), readAll));
    if (!result.hasUntold) return { ...result, breaksOff };
    const known = read(CONTENT_TEXT).lines.map(({ text }) => text);
    return { ...result, words: wordsOf([result.words, ...known].join(' ')), breaksOff };
  },
};

function readAll(page: PDFPage): Omit<AllLetters, 'breaksOff'> {
  const edges = page.getBounds();
  const read = (options: string) =>
    destroyAfter(page.toStructuredText(options), text => {
      const chars = extractedLines(text, bbox => !contains(edges, bbox)).flatMap(lines => lines.flatMap(line => line.chars));
      const standOutside = chars.some(({ c, quad }) => /[\p{L}\p{N}]/u.test(c) && !intersects(quadBounds(quad), edges));
      const all = text.asText();
      return {
        words: wordsOf(all),
        standOutside,
        hasUnseen: holdsUnseenLetters(text) || isUnderScan(page),
        hasUntold: holdsUntold(all),
      };
    });
  return readWithLostText(page, WITH_UNSEEN_TEXT, read, ({ words }) => words).result;
}

export const lettersOf = (text: string): string => wordsOf(text).replaceAll(' ', '');

/** With one blank between them, and without accents. */
export function wordsOf(text: string): string {
  const letters = text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/\p{M}+/gu, '');
  return letters.replace(/[^\p{L}\p{N}]+/gu, ' ').trim();
}
