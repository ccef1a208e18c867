// A page's text, as it is searched, copied and marked.
import { destroyAfter } from '../../mupdf/destroyAfter';
import { watchReading } from '../../mupdf/diagnostics';
import type { ShapedLetter } from '../../mupdf/text/letters/lettersByShape';
import type { PageSight } from '../../mupdf/text/readText';
import type { TextLine } from '../../shared/operations/core';
import { PAGE_MODEL } from '../document/pageModel';
import type { Reading, ReadPage } from '../document/readings';
import { drawnSigns } from '../letters/drawnSigns';
import { pageLines } from '../letters/pageLines';
import { shapedLetters } from '../letters/untoldLetters';
import { seenLines } from '../paragraphs/seenLines';
import { overlaidLines } from './overlaidLines';
import { withLettersUnderScan } from './lettersUnderScan';
import { withRaisedFigures } from './raisedFigures';

const BYTES_OF_CHAR = 200;

interface ContentText {
  lines: TextLine[];
  /** Damage may have cost some of it. */
  breaksOff: boolean;
}

/** All the text that a page shows. `hiddenWords.ts` tells what may be missing. */
export interface ShownText extends ContentText {
  /** How many of the lines, the last ones, are of fields and comments. */
  overlaid: number;
}

/** Looking at shapes takes longer than reading the text, so only pages with untold letters are asked for it. */
export const SHAPED_LETTERS: Reading<ShapedLetter[]> = {
  name: 'letters by their shape',
  of: 'content',
  kept: 'text',
  sizeOf: letters => letters.length * BYTES_OF_CHAR,
  make: ({ pdf, index }) => shapedLetters(pdf, index),
};

/** For whoever reads the text of a page: all of them then read the same letters. */
export const sightOf = ({ pdf, index, read }: ReadPage): PageSight => ({
  lines: () => seenLines(() => read(PAGE_MODEL)),
  letters: () => read(SHAPED_LETTERS),
  signs: () => drawnSigns(pdf, index, () => read(PAGE_MODEL)),
});

export const CONTENT_TEXT: Reading<ContentText> = {
  name: 'text of the content',
  of: 'content',
  kept: 'text',
  sizeOf: ({ lines }) => sizeOfLines(lines),
  make({ pdf, index, read }) {
    const { result, breaksOff } = watchReading(() =>
      destroyAfter(pdf.loadPage(index), page => withLettersUnderScan(page, pageLines(page, sightOf({ pdf, index, read })))),
    );
    return { lines: result.map(withRaisedFigures), breaksOff };
  },
};

/** A reader sees no difference between the content and what was typed into a field or a comment. */
export const SHOWN_TEXT: Reading<ShownText> = {
  name: 'shown text',
  of: 'overlays',
  kept: 'text',
  sizeOf: ({ lines, overlaid }) => sizeOfLines(overlaid ? lines.slice(-overlaid) : []),
  make({ pdf, index, read }) {
    const content = read(CONTENT_TEXT);
    const { result, breaksOff } = watchReading(() =>
      destroyAfter(pdf.loadPage(index), page => {
        const overlaid = overlaidLines(page);
        const lines = [...content.lines, ...overlaid];
        return { lines, overlaid: overlaid.length };
      }),
    );
    return { ...result, breaksOff: breaksOff || content.breaksOff };
  },
};

function sizeOfLines(lines: TextLine[]): number {
  return lines.reduce((sum, line) => sum + line.chars.length, 0) * BYTES_OF_CHAR;
}
