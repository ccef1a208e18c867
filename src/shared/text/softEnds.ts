// How the text editor and the engine speak of the ends of a paragraph's old lines.

/**
 * Stands in the editor's text where an old line ended only because it was full: words may flow on over it, while "\n" stays.
 * It is one unit long, so that carets keep their place. It never goes further than the editor and its calls to the engine:
 * in stored and copied text it is a blank, and between ideographs nothing.
 */
export const SOFT_END = '\u2028';
