// What the passes over one page share. What one of them has taken, the later ones no longer see.
import type { Box, WordLine, WordParagraph, WordPicture, WordTable } from '../../../shared/word/pageLayout';
import type { Fill, LayoutTools, Rule, Shape } from '../scan/primitives';

export interface PageWork extends LayoutTools {
  page: Box;
  paragraphs: WordParagraph[];
  pictures: WordPicture[];
  rules: Rule[];
  fills: Fill[];
  shapes: Shape[];
  /** Of drawn boxes. */
  outlines: Box[];
  /** The size of most of the page's text. */
  body: number;
  used: Set<Rule>;
  usedFills: Set<Fill>;
  /** Ruled boxes that are no tables, but frame a chart. */
  charts: Box[];
  /** Those among them that hold curves, and so are pictures whatever else is written in them. */
  figures: Box[];
  taken: { tables: WordTable[]; lines: Set<WordLine>; pictures: Set<WordPicture> };
}

export const freeRules = ({ rules, used }: Pick<PageWork, 'rules' | 'used'>) => rules.filter(rule => !used.has(rule));
export const freeFills = ({ fills, usedFills }: PageWork) => fills.filter(fill => !usedFills.has(fill));
export const freePictures = ({ pictures, taken }: PageWork) => pictures.filter(picture => !taken.pictures.has(picture));

/** None of its lines is taken. */
export const isWhole = ({ lines }: WordParagraph, { taken }: PageWork) => !lines.some(line => taken.lines.has(line));

export interface OwnedLine {
  line: WordLine;
  paragraph: WordParagraph;
}

export function ownedLines(paragraphs: readonly WordParagraph[]): OwnedLine[] {
  return paragraphs.flatMap(paragraph => paragraph.lines.map(line => ({ line, paragraph })));
}

export const freeLines = ({ paragraphs, taken }: PageWork) => ownedLines(paragraphs).filter(({ line }) => !taken.lines.has(line));

export function takeLines(paragraphs: readonly WordParagraph[], { taken }: PageWork): void {
  for (const { lines } of paragraphs) for (const line of lines) taken.lines.add(line);
}
