// Letters by where they stand alone, for whoever must tell words and lines apart: a page's text, the editor, the Word export.

/** All measures of one line in the same unit. */
export interface PlacedLetter {
  /** What it reads as. A blank that the page draws is a letter too. */
  text: string;
  /** Along the line, in the direction in which it runs. */
  start: number;
  end: number;
  /** Across the line. */
  baseline: number;
  /** As it is seen, whatever its font states. */
  size: number;
}

/** What stands before a letter. A doubtful blank may also be the spacing of a line whose letters all stand apart. */
export type GapBefore = 'none' | 'blank' | 'doubtful';
