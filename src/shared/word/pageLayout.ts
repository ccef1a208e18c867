// One page on its way into a Word file. Plain records: the window keeps them between the reading and the writing.
// Lengths are points; the origin is the top left of the page as it is read, and y grows downwards.
import type { Alignment, TextColor } from '../text/paragraphs';

export type Box = [x0: number, y0: number, x1: number, y1: number];
export type Span = [x0: number, x1: number];
export type Colour = TextColor;

export interface Border {
  width: number;
  color: Colour;
}

export type FontKind = 'sans' | 'serif' | 'fixed';

export interface WordRun {
  /** In reading order. */
  text: string;
  font: string;
  /** The font's single line height, as a multiple of the size. */
  lineHeight: number;
  /** Of a font that does not come with Word, until another stands in for it. */
  kind?: FontKind;
  size: number;
  bold: boolean;
  italic: boolean;
  color: Colour;
  /** The colour behind light letters, which could not be read without. */
  shading?: Colour;
  script?: 'super' | 'sub';
  rtl: boolean;
  x0: number;
  x1: number;
  /** The left edge of each letter, where letters and glyphs pair up. */
  xs?: number[];
  underline?: boolean;
  strike?: boolean;
  link?: string;
  /** Shows the page's number or the count of pages. */
  field?: 'page' | 'pages';
  /** Stands at the head of a column, while its paragraph began in the one before. */
  startsColumn?: true;
  /** Shows a formula in place of its one letter. `below` tells how far it reaches under the line. */
  formula?: { picture: WordPicture; below: number };
  /** Holds the sign by which the text refers to this note, or with which the note begins. */
  footnote?: Footnote;
}

export interface Footnote {
  sign: string;
  paragraphs: WordParagraph[];
  /** The column at whose foot it stands. */
  column: Span;
}

export interface WordLine {
  bbox: Box;
  baseline: number;
  runs: WordRun[];
  rtl: boolean;
  /** It ended only because it was full, and its words go on in the next line. */
  softEnd?: true;
  /** Tells a table's cells apart: when it was drawn, as lower numbers came first, and where its blanks are, but for mere gaps. */
  drawn?: { z: number; blanks: number[] };
}

export type NumberFormat = 'decimal' | 'lowerLetter' | 'upperLetter' | 'lowerRoman' | 'upperRoman';

export interface ListMarker {
  kind: 'bullet' | 'number';
  text: string;
  value?: number;
  format?: NumberFormat;
  /** "%1" stands for the number. */
  pattern?: string;
  /** The other reading of a letter that is also a roman numeral. */
  alt?: { value: number; format: NumberFormat };
  /** Where the sign starts, and where the text does: right edges, in an item that reads from the right. */
  x: number;
  textX: number;
  /** How many characters of the first line are the sign and its spaces. Absent when the sign stood apart. */
  strip?: number;
}

export interface TabStop {
  x: number;
  align: 'left' | 'right' | 'centre';
  leader?: 'dot';
}

export interface WordParagraph {
  type: 'paragraph';
  id: number;
  bbox: Box;
  lines: WordLine[];
  rtl: boolean;
  align: Alignment;
  /** From baseline to baseline. */
  leading: number;
  size: number;
  font: string;
  lineHeight: number;
  kind?: FontKind;
  bold: boolean;
  /** The text layer of a scan. */
  invisible?: boolean;
  /** From the left edge to the text after a leading number. */
  numberStop?: number;
  /** Does not read level. */
  turned?: boolean;
  /** The value of a form field. */
  field?: boolean;
  /** A drawn line between two blocks. Such a paragraph has no lines. */
  rule?: Border;
  marker?: ListMarker;
  tabs?: TabStop[];
  /** Where the text stands behind a label, which a tab parts from it. */
  hang?: number;
  /** Part of an index set in columns. */
  entry?: true;
  /** A short note beside the main column. */
  side?: boolean;
  onPicture?: boolean;
  continuation?: Continuation;
  isContinuation?: true;
  heading?: 1 | 2 | 3;
  list?: { id: number; level: number };
}

/** Goes on there, on the next page, in the next column or below a figure: its lines, moved to the right, are written with these. */
export interface Continuation {
  paragraph: WordParagraph;
  shift: number;
  breaksColumn?: true;
}

export interface WordPicture {
  type: 'picture';
  id: number;
  bbox: Box;
  data: ArrayBuffer;
  format: 'jpg' | 'png';
  /** The fractions of the image that are cut away. */
  crop?: { left: number; top: number; right: number; bottom: number };
  /** Lies behind the text. */
  behind?: boolean;
  /** A render of vector art. */
  drawing?: boolean;
  /** A formula that is more than a line of text, and where its number stands. */
  formula?: { numbers: Box[] };
  /** Stands beside text. */
  float?: boolean;
  /** Is the whole page. */
  page?: boolean;
  /** Nearly clear. */
  faint?: boolean;
}

export interface WordCell {
  row: number;
  col: number;
  rowSpan: number;
  colSpan: number;
  bbox: Box;
  borders: { top?: Border; bottom?: Border; left?: Border; right?: Border };
  fill?: Colour;
  blocks: WordBlock[];
}

export interface WordTable {
  type: 'table';
  id: number;
  bbox: Box;
  /** The edges of the columns and of the rows. */
  xs: number[];
  ys: number[];
  /** Row by row. They cover every place of the grid once. */
  cells: WordCell[];
  ruled: boolean;
  rtl: boolean;
  /** A filled box, as a table of one cell. */
  box?: boolean;
  /** Stands beside text, which runs on around it. */
  float?: boolean;
}

export type WordBlock = WordParagraph | WordPicture | WordTable;

export interface LayoutBand {
  columns: Span[];
  /** In reading order. */
  blocks: WordBlock[];
  /** For each block, the index of its column. */
  column: number[];
  /** The text runs down one column and goes on at the top of the next. */
  breaks: boolean;
  top: number;
  bottom: number;
}

export interface PageFrame {
  rect: Box;
  border: Border;
}

export interface PageLayout {
  index: number;
  width: number;
  height: number;
  bands: LayoutBand[];
  /** Kept as one picture of the whole page. */
  scanned?: true;
  /** A scan whose invisible text is used in place of its picture. */
  recognised?: true;
  /** What lies behind all of the page. */
  ground?: WordPicture[];
  /** Stand where they stood on the page, and take no room from the text. */
  overlays?: WordPicture[];
  frame?: PageFrame;
  /** How many letters were read by their shapes, since their fonts don't tell them. */
  lettersByShape?: number;
  /** How many paragraphs are pictures, since nobody can tell their letters. */
  unreadTexts?: number;
  /** How many drawings are neither in a picture nor in the text. */
  lostDrawings?: number;
  /** How many signs stand as □, since neither the font nor their shape tells which they are. */
  unreadSigns?: number;
  /** How many formulas are pictures. */
  formulas?: number;
}
