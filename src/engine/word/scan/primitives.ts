// What the scan finds on a page, in layout space.
import type { Border, Box, Colour, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';

/** A thin straight line: a level one has no height, an upright one no width. */
export interface Rule extends Border {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
  vertical: boolean;
}

/** A rectangle that is neither thin nor white. */
export interface Fill {
  rect: Box;
  color: Colour;
  /** Painted through a soft mask, so that the page may show another colour, or none. */
  isMasked?: boolean;
}

/** The extent of anything else that is drawn. */
export interface Shape {
  bbox: Box;
  /** Of a filled path, as it shows on white paper. */
  color?: Colour;
}

export interface Drawing {
  rules: Rule[];
  fills: Fill[];
  shapes: Shape[];
  /** The stroked rectangles. Their sides are among the rules too. */
  outlines: Box[];
  /** The extents of strokes like the one in a ticked box. They are among the shapes too. */
  ticks: Box[];
  /** The white rectangles. */
  panels: Box[];
  pictures: WordPicture[];
  /** What hides parts of them. */
  covers: Map<WordPicture, Box[]>;
  /** Something is painted after the first picture, be it only a white box. */
  paintsOverPictures: boolean;
}

export interface Link {
  rect: Box;
  uri: string;
}

export interface PagePrimitives extends Drawing {
  width: number;
  height: number;
  paragraphs: WordParagraph[];
  links: Link[];
  watermarks: Box[];
  /** Its text can be seen, but not read. */
  isUnreadable: boolean;
  /** How many letters only their shapes have told. */
  lettersByShape: number;
  /** By the letters that stand for them; those of one letter stand far apart. */
  formulasInText: Map<string, WordPicture[]>;
  comments: WordPicture[];
  /** The values of form fields, and typed text boxes. */
  fields: WordParagraph[];
}

/** Answers the next free id of the page's blocks. */
export type NextId = () => number;

/** A letter as the PDF library reads it. */
export interface ReadLetter {
  text: string;
  bbox: Box;
  size: number;
}

export interface LayoutTools {
  /** As PNG, on a clear ground. The boxes that are left out stay clear. */
  render(rect: Box, leftOut: Box[]): WordPicture;
  /** Only the text that does not read level, and watermarks. */
  renderTurned(rect: Box): WordPicture;
  /** As JPEG. */
  renderPage(): WordPicture;
  /** Without text, and without what is no ground. */
  renderGround(rect: Box, isGround: (box: Box) => boolean): WordPicture;
  /** As the page is painted there, apart from its text. */
  colourBehind(rect: Box): Colour;
  /** The page's own lines, without what nobody sees. */
  linesAsRead(): ReadLetter[][];
  nextId: NextId;
}
