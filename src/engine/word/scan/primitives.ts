// What the scan finds on a page, in layout space.
import type { Box, Colour, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';
import type { Drawing, Fill } from '../../drawn/drawing';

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
  /** The shapes that show what stands in the text. */
  letterShapes: Box[];
  /** Its text can be seen, but not read. */
  isUnreadable: boolean;
  /** How many letters only their shapes have told. */
  lettersByShape: number;
  /** By the letters that stand for them; those of one letter stand far apart. */
  formulasInText: Map<string, WordPicture[]>;
  comments: WordPicture[];
  /** Of a marker, over words. */
  strokes: Fill[];
  /** Those that signs of the text stand for. */
  tickBoxes: Box[];
  /** The values of form fields, and typed text boxes. */
  fields: WordParagraph[];
  /** With those that are still empty. */
  fieldCount: number;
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
  /** The buttons to click of a form, with what is written on them. */
  renderButtons(): WordPicture[];
  /** As JPEG. */
  renderPage(): WordPicture;
  /** Without text, and without what is no ground. Of lines, only those along a side of the page are. */
  renderGround(rect: Box, isGround: (box: Box) => boolean): WordPicture;
  /** The whole page without its text, and without what else isn't `drawn`. Nothing below shows through. */
  renderForm(isDrawn: (box: Box) => boolean): WordPicture;
  /** As the page is painted there, apart from its text. */
  colourBehind(rect: Box): Colour;
  /** The page's own lines, without what nobody sees. */
  linesAsRead(): ReadLetter[][];
  /** Its lines' text as it is stored, with what nobody sees: much faster. */
  textAsRead(): string[];
  /** Whether it shows many rows of words beside the `typed` ones, as where letters were turned into shapes. Draws the page. */
  hasWordsInInk(typed: number): boolean;
  nextId: NextId;
}
