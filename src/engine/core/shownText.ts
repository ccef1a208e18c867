// A page's text for searches.
import { destroyAfter } from '../../mupdf/destroyAfter';
import { watchReading } from '../../mupdf/diagnostics';
import type { TextLine } from '../../shared/operations/core';
import type { Reading } from '../document/readings';
import { linesSeenOn } from '../paragraphs/seenLines';
import { mayHideWords } from './mayHideWords';
import { shownLines } from './shownLines';

/** All the text that a page shows, and what may be missing there. */
export interface ShownText {
  lines: TextLine[];
  hidesWords: boolean;
  breaksOff: boolean;
}

const BYTES_OF_CHAR = 200;

export const SHOWN_TEXT: Reading<ShownText> = {
  name: 'shown text',
  of: 'overlays',
  kept: 'text',
  sizeOf: ({ lines }) => lines.reduce((sum, line) => sum + line.chars.length, 0) * BYTES_OF_CHAR,
  make({ pdf, index }) {
    const { result, breaksOff } = watchReading(() =>
      destroyAfter(pdf.loadPage(index), page => {
        const lines = shownLines(page, linesSeenOn(pdf, index));
        return { lines, hidesWords: mayHideWords(page, lines) };
      }),
    );
    return { ...result, breaksOff };
  },
};
