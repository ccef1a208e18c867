// One page on its way into a Word file. Plain records: the window keeps them between the reading and the writing.
// Lengths are points; the origin is the top left of the page as it is read, and y grows downwards.
// What a page alone tells is made once, and `readonly`. The rest is for the steps that know the whole document.
import type { Alignment, TextColor } from '../text/paragraphs';

/** A record that its maker still works on. */
export type Draft<Made> = { -readonly [Key in keyof Made]: Made[Key] };

export type Box = [x0: number, y0: number, x1: number, y1: number];
export type Span = [x0: number, x1: number];
export type Colour = TextColor;

export interface Border {
  readonly width: number;
  readonly color: Colour;
}

export type FontKind = 'sans' | 'serif' | 'fixed';

export interface WordRun {
  /** In reading order. */
  readonly text: string;
  readonly font: string;
  /** The font's single line height, as a multiple of the size. */
  readonly lineHeight: number;
  /** Of a font that does not come with Word, until another stands in for it. */
  kind?: FontKind;
  readonly size: number;
  readonly bold: boolean;
  readonly italic: boolean;
  readonly color: Colour;
  /** The colour behind light letters, which could not be read without. */
  readonly shading?: Colour;
  readonly script?: 'super' | 'sub';
  readonly rtl: boolean;
  readonly x0: number;
  readonly x1: number;
  /** The left edge of each letter, where letters and glyphs pair up. */
  readonly xs?: readonly number[];
  /** In points, from the middle of one letter to that of the next, where each has a box of its own. */
  readonly pitch?: number;
  readonly underline?: boolean;
  readonly strike?: boolean;
  /** Its small letters are drawn as low capitals. */
  readonly smallCaps?: true;
  readonly link?: string;
  /** Shows the page's number or the count of pages. */
  readonly field?: 'page' | 'pages';
  /** Stands at the head of a column, while its paragraph began in the one before. */
  readonly startsColumn?: true;
  /** A picture in place of its one letter, as of a formula. `below` tells how far it reaches under the line. */
  readonly shows?: { picture: WordPicture; below: number };
  /** Holds the sign by which the text refers to this note, or with which the note begins. */
  readonly footnote?: Footnote;
}

export interface Footnote {
  readonly sign: string;
  paragraphs: WordParagraph[];
  /** The column at whose foot it stands. */
  readonly column: Span;
}

export interface WordLine {
  readonly bbox: Box;
  readonly baseline: number;
  readonly runs: readonly WordRun[];
  readonly rtl: boolean;
  /** It ended only because it was full, and its words go on in the next line. */
  readonly softEnd?: true;
  /** Tells a table's cells apart: when it was drawn, as lower numbers came first, and where its blanks are, but for mere gaps. */
  readonly drawn?: { z: number; blanks: number[] };
  /** What the page draws of it in one go each, where that is more than one. */
  readonly parts?: readonly LinePart[];
}

/** What is drawn later has a higher `z`. */
export interface LinePart {
  readonly text: string;
  readonly z: number;
  readonly x0: number;
  readonly x1: number;
}

export type NumberFormat = 'decimal' | 'lowerLetter' | 'upperLetter' | 'lowerRoman' | 'upperRoman';

export interface ListMarker {
  readonly kind: 'bullet' | 'number';
  readonly text: string;
  readonly value?: number;
  readonly format?: NumberFormat;
  /** "%1" stands for the number. */
  readonly pattern?: string;
  /** The other reading of a letter that is also a roman numeral. */
  readonly alt?: { value: number; format: NumberFormat };
  /** Where the sign starts, and where the text does: right edges, in an item that reads from the right. */
  readonly x: number;
  readonly textX: number;
  /** How many characters of the first line are the sign and its spaces. Absent when the sign stood apart. */
  readonly strip?: number;
}

export interface TabStop {
  readonly x: number;
  readonly align: 'left' | 'right' | 'centre';
  readonly leader?: 'dot';
}

export interface WordParagraph {
  readonly type: 'paragraph';
  readonly id: number;
  readonly bbox: Box;
  readonly lines: readonly WordLine[];
  readonly rtl: boolean;
  readonly align: Alignment;
  /** From baseline to baseline. */
  readonly leading: number;
  readonly size: number;
  readonly font: string;
  readonly lineHeight: number;
  kind?: FontKind;
  readonly bold: boolean;
  /** The text layer of a scan. */
  readonly invisible?: boolean;
  /** From the left edge to the text after a leading number. */
  readonly numberStop?: number;
  /** Does not read level. */
  readonly turned?: boolean;
  /** The value of a form field. */
  readonly field?: boolean;
  /** A drawn line between two blocks. Such a paragraph has no lines. */
  readonly rule?: Border;
  /** The coloured box on which all of it stands. */
  readonly ground?: { bbox: Box; color: Colour };
  marker?: ListMarker;
  readonly tabs?: TabStop[];
  /** Where the text stands behind a label, which a tab parts from it. */
  readonly hang?: number;
  /** Its only line is as wide as on the page, in whatever font: each word belongs to what stands above it or below. */
  readonly keepsWidth?: true;
  /** Part of an index set in columns. */
  readonly entry?: true;
  /** A short note beside the main column. */
  side?: boolean;
  readonly onPicture?: boolean;
  continuation?: Continuation;
  isContinuation?: true;
  heading?: 1 | 2 | 3;
  list?: { id: number; level: number };
}

/** Goes on there, on the next page, in the next column or below a figure: its lines, moved to the right, are written with these. */
export interface Continuation {
  readonly paragraph: WordParagraph;
  readonly shift: number;
  readonly breaksColumn?: true;
}

export interface WordPicture {
  readonly type: 'picture';
  readonly id: number;
  readonly bbox: Box;
  readonly data: ArrayBuffer;
  readonly format: 'jpg' | 'png';
  /** The fractions of the image that are cut away. */
  readonly crop?: { left: number; top: number; right: number; bottom: number };
  /** Lies behind the text. */
  readonly behind?: boolean;
  /** A render of vector art. */
  readonly drawing?: boolean;
  /** Of text that does not read level. */
  readonly turned?: boolean;
  /** A formula that is more than a line of text, and where its number stands. */
  readonly formula?: { numbers: Box[] };
  /** Stands beside text. */
  readonly float?: boolean;
  /** In points: how far that text keeps off. */
  readonly distance?: number;
  /** Is the whole page. */
  readonly page?: boolean;
  /** Nearly clear. */
  readonly faint?: boolean;
  /** What lies below shows through. */
  readonly hasHoles?: boolean;
}

export interface WordCell {
  readonly row: number;
  readonly col: number;
  readonly rowSpan: number;
  readonly colSpan: number;
  readonly bbox: Box;
  readonly borders: { top?: Border; bottom?: Border; left?: Border; right?: Border };
  readonly fill?: Colour;
  readonly blocks: WordBlock[];
}

export interface WordTable {
  readonly type: 'table';
  readonly id: number;
  readonly bbox: Box;
  /** The edges of the columns and of the rows. */
  readonly xs: number[];
  readonly ys: number[];
  /** Row by row. They cover every place of the grid once. */
  readonly cells: WordCell[];
  readonly ruled: boolean;
  readonly rtl: boolean;
  /** A filled box, as a table of one cell. */
  readonly box?: boolean;
  /** Stands beside text, which runs on around it. */
  readonly float?: boolean;
}

export type WordBlock = WordParagraph | WordPicture | WordTable;

export interface LayoutBand {
  readonly columns: Span[];
  /** In reading order. */
  blocks: WordBlock[];
  /** For each block, the index of its column. */
  column: number[];
  /** The text runs down one column and goes on at the top of the next. */
  readonly breaks: boolean;
  readonly top: number;
  readonly bottom: number;
}

export interface PageFrame {
  readonly rect: Box;
  readonly border: Border;
}

export interface PageLayout {
  readonly index: number;
  readonly width: number;
  readonly height: number;
  bands: LayoutBand[];
  /** Kept as one picture of the whole page. */
  readonly scanned?: true;
  /** Such a picture since its layout failed, whatever the page holds. */
  readonly notLaidOut?: true;
  /** A scan whose invisible text is used in place of its picture. */
  readonly recognised?: true;
  /** What lies behind all of the page. */
  ground?: WordPicture[];
  /** Stand where they stood on the page, and take no room from the text. */
  overlays?: WordPicture[];
  readonly frame?: PageFrame;
  /** How many letters were read by their shapes, since their fonts don't tell them. */
  readonly lettersByShape?: number;
  /** How many paragraphs are pictures, since nobody can tell their letters. */
  readonly unreadTexts?: number;
  /** How many drawings are neither in a picture nor in the text. */
  readonly lostDrawings?: number;
  /** How many signs stand as □, since neither the font nor their shape tells which they are. */
  readonly unreadSigns?: number;
  /** How many formulas are pictures. */
  readonly formulas?: number;
  /** How many of the page's lines may read otherwise in the Word file. */
  readonly readOtherwise?: number;
  /** How many of them hold words that only a picture shows. */
  readonly linesInPictures?: number;
}
