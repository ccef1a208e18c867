// Sets up a section: its page, margins and columns, and for the first one the header and footer that all others inherit.
import type { IColumnsAttributes, ISectionOptions, ISectionPropertiesOptions, Paragraph, Table } from 'docx';
import type { Span, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';
import { neighbours } from '../../base/groups';
import { largest, mean, smallest, spread } from '../../base/numbers';
import { extent } from '../measures/blocks';
import type { RunningParts, RunningRows } from '../structure/runningLines';
import type { ShapedDocument } from '../structure/shapeDocument';
import { stacked } from './heights';
import type { SectionGeometry } from './pageGeometry';
import { spacer, writeBlock } from './paragraphs';
import { borderOf, twips } from './units';
import type { Writer } from './writer';

/** In points. */
const LOWEST_FOOTER = 12;

/**
 * A missing `type` does more than mark the start: it also decides that headers, footers, a title
 * page and the first page number are written.
 */
export interface Section {
  geometry: SectionGeometry;
  /** None for the first of the document. */
  type?: 'nextPage' | 'continuous';
  /** Only when there are several. */
  columns?: Span[];
  children: (Paragraph | Table)[];
}

export function sectionOptions(writer: Writer, section: Section, parts: ShapedDocument): ISectionOptions {
  const { docx } = writer;
  const { geometry, columns, type, children } = section;
  const running = type ? undefined : parts;
  // Header and footer lines are placed against the body's margins, in points from the left edge of
  // the page: 595 wide with margins of 72 gives 72 to 523.
  const area = { left: geometry.margins.left, right: geometry.width - geometry.margins.right };
  // Pictures of the ground hang on the first block only, so that they are written once in each
  // part; without paragraphs the spacer carries them. A list that is given must not be empty, as
  // its first top is where stacking begins.
  const linesOf = (paragraphs?: WordParagraph[], ground?: WordPicture[]) => ({
    children: paragraphs
      ? stacked(paragraphs, extent(paragraphs[0]!)[0]).map(({ block, before }, index) =>
          writeBlock(writer, block, { area, before, anchored: index === 0 ? ground : undefined }),
        )
      : [spacer(writer, { anchored: ground })],
  });

  // Makes the header or the footer in the variants that the pages need; `rowsOf` picks which of
  // the two is read from each set of rows.
  function group<Part>(
    make: (paragraphs?: WordParagraph[]) => Part,
    rowsOf: (rows: RunningRows) => WordParagraph[] | undefined,
    isNeeded = false,
  ) {
    if (!running) return undefined;
    const { first, even } = running;
    const usual = rowsOf(running);
    // With one kind of page, a part without rows is left out, unless `isNeeded` asks for it to
    // hold the ground.
    if (!first && !even) return usual || isNeeded ? { default: make(usual) } : undefined;
    // Once pages differ, a kind without rows still gets its part, with just the spacer in it.
    return { default: make(usual), ...(first && { first: make(rowsOf(first)) }), ...(even && { even: make(rowsOf(even)) }) };
  }
  // After a table, the builder would end the section with a line of full height.
  const endsInParagraph = children.at(-1) instanceof docx.Paragraph;
  // Word uses a first page's own header and footer only where `titlePage` is set, so it goes with
  // `running.first`.
  return {
    properties: {
      type,
      page: pageOptions(section, parts),
      column: columns && columnOptions(writer, columns),
      ...(running?.first && { titlePage: true }),
    },
    headers: group(
      paragraphs => new docx.Header(linesOf(paragraphs, parts.ground)),
      ({ header }) => header,
      parts.ground !== undefined,
    ),
    footers: group(
      paragraphs => new docx.Footer(linesOf(paragraphs)),
      ({ footer }) => footer,
    ),
    children: endsInParagraph ? children : [...children, spacer(writer)],
  };
}

function pageOptions({ geometry, type }: Section, running: RunningParts): ISectionPropertiesOptions['page'] {
  const { width, height, margins, freeFoot, frame } = geometry;
  const { even, firstNumber, pageHeight } = running;
  // One distance serves all pages of the section, so the even pages' rows stand in where the usual
  // ones are missing.
  const [header, footer] = [running.header ?? even?.header, running.footer ?? even?.footer];
  // Without a header, half the margin but at most 36: a margin of 40 gives 20, one of 100 gives
  // 36.
  const headerDistance = header ? smallest(header.flatMap(extent)) : Math.min(36, margins.top / 2);
  const footerDistance = footer ? footerDistanceOf(footer, pageHeight, freeFoot) : Math.min(36, margins.bottom / 2);
  const length = (points: number) => twips(Math.max(0, points));
  // The builder swaps the sides of a landscape page itself, so it always gets the shorter one as
  // width: 842 by 595 goes in as 595 by 842.
  return {
    size: {
      width: twips(Math.min(width, height)),
      height: twips(Math.max(width, height)),
      orientation: width > height ? 'landscape' : 'portrait',
    },
    margin: {
      top: length(margins.top),
      bottom: length(margins.bottom),
      left: length(margins.left),
      right: length(margins.right),
      header: length(headerDistance),
      footer: length(footerDistance),
      gutter: 0,
    },
    ...(!type && firstNumber !== undefined && { pageNumbers: { start: firstNumber } }),
    ...(frame && { borders: pageBorders(frame) }),
  };
}

/** A footer that stood close under the text moves down a little, as far as a printer reaches. */
function footerDistanceOf(footer: WordParagraph[], pageHeight: number, freeFoot: number): number {
  const edges = footer.flatMap(extent);
  // A footer from 780 to 792 on a page of 842 has 50 below it. With `freeFoot` at 40 it gets 40 -
  // 12 = 28; with 20, the 8 left over is raised to 12. The outer minimum keeps a footer that is
  // already lower where it is.
  return Math.min(pageHeight - largest(edges), Math.max(freeFoot - spread(edges), LOWEST_FOOTER));
}

function pageBorders({ border, space }: NonNullable<SectionGeometry['frame']>) {
  // All sides share one look and differ only in their distance, which Word counts in whole points
  // from the text.
  const side = (distance: number) => ({ ...borderOf(border), space: Math.round(distance) });
  return {
    pageBorders: { display: 'allPages', offsetFrom: 'text', zOrder: 'front' },
    pageBorderTop: side(space.top),
    pageBorderRight: side(space.right),
    pageBorderBottom: side(space.bottom),
    pageBorderLeft: side(space.left),
  } as const;
}

/**
 * Expects at least two columns, from left to right, since the gaps are taken between neighbours.
 */
function columnOptions({ docx }: Writer, columns: Span[]): IColumnsAttributes {
  const widths = columns.map(([x0, x1]) => x1 - x0);
  const gaps = neighbours(columns).map(([before, after]) => after[0] - before[1]);
  // Differences of up to 2 points count as equal, and Word then divides the width itself: columns
  // 72 to 290 and 306 to 523 are 218 and 217 wide, so only their gap of 16 is written.
  if (spread(widths) <= 2 && spread(gaps) <= 2) return { count: columns.length, space: twips(mean(gaps)), equalWidth: true };
  // The last column has no gap after it and gets 0.
  const children = widths.map((width, index) => new docx.Column({ width: twips(width), space: twips(gaps[index] ?? 0) }));
  return { count: columns.length, equalWidth: false, children };
}
