// The paragraphs that the engine finds on a page. Lengths are points, as drawn.
import type { Matrix, Point, Rect } from '../pageSpaces';

export type TextDirection = 'ltr' | 'rtl';
export type Alignment = 'left' | 'right' | 'centre' | 'justified';
/** Each from 0 to 1. */
export type TextColor = [red: number, green: number, blue: number];

export interface TextStyle {
  /** Names a font of the page. */
  fontKey?: string;
  family?: string;
  size: number;
  color: TextColor;
  bold: boolean;
  italic: boolean;
  /** Added after each letter. */
  charSpacing: number;
  /** Above the baseline. */
  rise?: number;
  /** On a space that stands for a tab: how far from the start of its line the next letter begins. */
  stop?: number;
}

/** What the window learns of a text run. The engine's own runs have these fields and more. */
export interface ParagraphRun {
  id: string;
  fontKey: string;
  userSize: number;
  /** How long text space's units are on the page. */
  userScale: [horizontal: number, vertical: number];
  /** In text space: times the horizontal scale, it is a style's spacing. */
  charSpacing: number;
  fill: TextColor;
  textMatrix: [a: number, b: number, c: number, d: number, e: number, f: number];
  markedContent: readonly string[];
  /** A line around its letters makes them bold, whatever their font is. */
  isThickened: boolean;
}

/** A stretch of a line's text, and the run that draws it. A space that is only a gap belongs to the run before it. */
export interface LinePiece {
  text: string;
  runId: string;
}

export interface ParagraphLine<Run = ParagraphRun> {
  /** The y of `baselinePoint`. */
  baseline: number;
  /** The origin of its first glyph that is no mark. */
  baselinePoint: Point<'shown'>;
  layoutBaseline: number;
  layoutBBox: Rect<'layout'>;
  /** In layout space, without the spaces that are drawn after its last letter. */
  ends: [left: number, right: number];
  bbox: Rect<'shown'>;
  /** From left to right. */
  runs: Run[];
  /** In logical order. Gaps between words read as spaces, so it may hold more than its runs' texts. */
  text: string;
  /** Joined, they are `text`. None is empty. */
  pieces: LinePiece[];
  direction: TextDirection;
  /** It ends only because it was full: words may flow on into the next line. */
  softEnd?: true;
  /** By run id, how far a mark such as a footnote's number stands above the baseline. */
  rises?: Record<string, number>;
  /** By the offset in `text` of a space that stands for a wide gap, its `stop`. Only the window is told. */
  stops?: Record<number, number>;
}

export interface Paragraph<Run = ParagraphRun> {
  /** For one of our own text boxes, its tag. Any other id names nothing once the page's content has changed. */
  id: string;
  bbox: Rect<'shown'>;
  /** Its frame. */
  layoutBBox: Rect<'layout'>;
  layoutToPage: Matrix<'layout', 'shown'>;
  lines: ParagraphLine<Run>[];
  text: string;
  direction: TextDirection;
  alignment: Alignment;
  /** From baseline to baseline. */
  leading: number;
  dominantStyle: TextStyle;
  readOnly: boolean;
  /** Why it is read-only: a sentence for the user. */
  reason?: string;
  /** The text layer of a scan. */
  invisible: boolean;
  /** Only on a text box that we wrote. */
  boxTag?: string;
  /** An own box that is as wide as its text. */
  autoWidth?: boolean;
  /** Some line is written vertically or runs at an angle. */
  turned?: true;
  /** Of a list item: how far its second line starts inside the first. */
  hangingIndent?: number;
  /** Of a numbered item: where the text after the number starts, from the frame's left edge. */
  numberStop?: number;
}

/** One space stands between two lines, unless one of them brings white space to the seam. */
export function joinLines(lines: readonly string[]): string {
  const needsSpace = (line: string, index: number) => index > 0 && !/\s$/.test(lines[index - 1]!) && !/^\s/.test(line);
  return lines.map((line, index) => (needsSpace(line, index) ? ` ${line}` : line)).join('');
}
