// What a page paints, sorted by its shape.
import type { Border, Box, Colour, WordPicture } from '../../shared/word/pageLayout';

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
  /** How many of the white rectangles were painted before it. */
  over?: number;
}

/** The extent of anything else that is drawn. */
export interface Shape {
  bbox: Box;
  /** Of a filled path, as it shows on white paper. */
  color?: Colour;
  /** A plain box of colours that run into each other. */
  isShadedBox?: boolean;
}

/** What is painted solidly, and over how many of the pictures. */
export interface Cover {
  box: Box;
  over: number;
  /** All of the box is painted. */
  isWhole?: boolean;
}

export interface Drawing {
  rules: Rule[];
  fills: Fill[];
  shapes: Shape[];
  /** The stroked rectangles. Their sides are among the rules too. */
  outlines: Box[];
  /** The extents of strokes like the one in a ticked box. They are among the shapes too. */
  ticks: Box[];
  /** The stroked circles. They are among the shapes too. */
  circles: Box[];
  /** The white rectangles. */
  panels: Box[];
  pictures: WordPicture[];
  covers: Cover[];
  /** Something is painted after the first picture, be it only a white box. */
  paintsOverPictures: boolean;
}
