// What the pieces of the writer share.
import type * as Docx from 'docx';
import type { WordFile } from '../../../shared/operations/word';
import type { Box, Footnote, Span, WordPicture } from '../../../shared/word/pageLayout';
import type { LetterWidths } from '../fit/LetterWidths';
import type { Hyphens } from './Hyphens';

export interface Writer {
  /** The builder is large and loaded at first use, so only its types may be imported. */
  docx: typeof Docx;
  hyphens: Hyphens;
  widths: LetterWidths;
  counts: Omit<WordFile, 'bytes'>;
  /** Those to which the text has referred so far, in its order. */
  footnotes: Map<Footnote, { id: number; isCounted: boolean }>;
}

/** The room against which a block's indents are measured: a column, a cell, or the page between its margins. */
export interface Area {
  left: number;
  right: number;
  /** Of a cell, at its sides. */
  margin?: number;
  /** Where the text ended, in a column that had to be widened to the page's margins. */
  used?: Span;
  /** Tables at the side, around which the text runs. */
  boxes?: Box[];
}

/** What travels with the next element that is written. */
export interface BlockExtras {
  pageBreak?: boolean;
  columnBreak?: boolean;
  anchored?: WordPicture[];
}

/** Where a block is written. */
export interface Place extends BlockExtras {
  area: Area;
  /** The space above it, in points. */
  before: number;
  /** Above columns. */
  after?: number;
}
