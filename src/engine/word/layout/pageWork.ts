// What is known of one page on its way through the passes. A pass answers the work as it leaves it; what it has taken, the
// later ones no longer see.
import type { Box, Draft, WordLine, WordParagraph, WordPicture, WordTable } from '../../../shared/word/pageLayout';
import type { Fill, Rule, Shape } from '../../drawn/drawing';
import type { LayoutTools } from '../scan/primitives';

export interface PageWork extends LayoutTools {
  readonly page: Box;
  readonly paragraphs: WordParagraph[];
  readonly pictures: WordPicture[];
  readonly rules: Rule[];
  readonly fills: Fill[];
  /** The pictures that lie behind all else. */
  readonly ground: readonly WordPicture[];
  /** The white rectangles, in the order in which they were painted. */
  readonly panels: readonly Box[];
  readonly shapes: Shape[];
  /** Of drawn boxes. */
  readonly outlines: Box[];
  /** The size of most of the page's text. */
  readonly body: number;
  /** Ruled boxes that are no tables, but frame a chart. */
  readonly charts: readonly Box[];
  readonly tables: readonly WordTable[];
  /** What marks text, or has become part of a picture or a table. */
  readonly taken: ReadonlySet<Taken>;
  /** The fills that lie in a table, but are no cell's ground. */
  readonly leftInTables: readonly Fill[];
  /** Where text stands that does not read level. It keeps its place. */
  readonly turned: readonly Box[];
  /** Of a marker, over words. */
  readonly strokes: readonly Fill[];
}

type Taken = WordLine | WordPicture | Rule | Fill;

/** The copy that a pass works on, with what it takes. */
export interface OwnWork extends Draft<PageWork> {
  readonly taken: Set<Taken>;
}

export const ownWork = (work: PageWork): OwnWork => ({ ...work, taken: new Set(work.taken) });

export function take(things: Iterable<Taken>, { taken }: OwnWork): void {
  for (const thing of things) taken.add(thing);
}

/** For a table, in which nothing looks for fills again. */
export function takeFills(fills: Fill[], isGround: (fill: Fill) => boolean, work: OwnWork): void {
  take(fills, work);
  work.leftInTables = [...work.leftInTables, ...fills.filter(fill => !isGround(fill))];
}

export const freeRules = ({ rules, taken }: Pick<PageWork, 'rules' | 'taken'>) => rules.filter(rule => !taken.has(rule));
export const freeFills = ({ fills, taken }: PageWork) => fills.filter(fill => !taken.has(fill));
export const freePictures = ({ pictures, taken }: PageWork) => pictures.filter(picture => !taken.has(picture));

/** None of its lines is taken. */
export const isWhole = ({ lines }: WordParagraph, { taken }: PageWork) => !lines.some(line => taken.has(line));

export interface OwnedLine {
  line: WordLine;
  paragraph: WordParagraph;
}

export function ownedLines(paragraphs: readonly WordParagraph[]): OwnedLine[] {
  return paragraphs.flatMap(paragraph => paragraph.lines.map(line => ({ line, paragraph })));
}

export const linesIn = (paragraphs: readonly WordParagraph[]) => paragraphs.flatMap(({ lines }) => lines);
export const freeLines = ({ paragraphs, taken }: PageWork) => ownedLines(paragraphs).filter(({ line }) => !taken.has(line));
