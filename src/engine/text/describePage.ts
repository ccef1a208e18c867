// What the window is told of a page's paragraphs. Glyphs stay behind: copying them would take longer than finding the paragraphs.
import type { PageParagraphs } from '../../shared/operations/text';
import type { ParagraphLine, ParagraphRun } from '../../shared/text/paragraphs';
import { STAMP_PREFIX } from '../content/changing/ownMarks';
import type { PageModel, TextRun } from '../content/model';
import { isRowOfCells, lineRoom, softEnds } from '../paragraphs/softEnds';
import { PAGE_MODEL } from '../document/pageModel';
import type { Reading } from '../document/readings';
import { PARAGRAPHS } from './pageState';
import { layoutBasis } from '../paragraphs/layoutBasis';
import { isItemStart } from '../paragraphs/listMarkers';
import { fontStyle, isThickened, letterSpacing, type PageLine, type PageParagraph } from '../paragraphs/runs';

const BYTES_OF_LINE = 2000;

export const PAGE_PARAGRAPHS: Reading<Omit<PageParagraphs, 'revision'>> = {
  name: 'paragraphs for the window',
  of: 'content',
  kept: 'work',
  sizeOf: ({ paragraphs }) => paragraphs.reduce((sum, { lines }) => sum + lines.length, 0) * BYTES_OF_LINE,
  make: ({ read }) => describeParagraphs(read(PAGE_MODEL), read(PARAGRAPHS)),
};

function describeParagraphs(model: PageModel, paragraphs: PageParagraph[]): Omit<PageParagraphs, 'revision'> {
  return {
    paragraphs: paragraphs
      .filter(paragraph => !isWatermark(paragraph))
      .map(paragraph => {
        const soft = softEnds(model, paragraph, paragraphs);
        const full = [...soft, lineRoom(model, paragraph, paragraphs).runsOn];
        return {
          ...paragraph,
          lines: paragraph.lines.map((line, index) => ({
            ...describeLine(line, full[index] === true),
            ...(soft[index] && { softEnd: true as const }),
          })),
        };
      }),
    fonts: Array.from(model.fonts.values(), font => ({ key: font.key, baseName: font.baseName, ...fontStyle(font) })),
    userToPage: model.userToPage,
    rotate: model.rotate,
    layoutToPage: layoutBasis(model).layoutToPage,
  };
}

/** One of ours that runs across the page. It is changed in its dialog, and its frame would take the clicks for all below it. */
function isWatermark({ turned, lines }: PageParagraph): boolean {
  return Boolean(turned && lines[0]!.runs[0]!.formPath.some(name => name.startsWith(STAMP_PREFIX)));
}

function describeLine(line: PageLine, isFull: boolean): ParagraphLine {
  const stops = line.direction === 'ltr' ? line.stops : undefined;
  // A full line was stretched: of its wide gaps, only the one behind an item's number is no space.
  const isTab = (at: string) => !isFull || isRowOfCells(line) || isItemStart(line.text.slice(0, Number(at)).trim());
  const tabs = stops && Object.fromEntries(Object.entries(stops).filter(([at]) => isTab(at)));
  return { ...line, runs: line.runs.map(describeRun), stops: tabs };
}

function describeRun(run: TextRun): ParagraphRun {
  const { id, fontKey, userSize, userScale, fill, textMatrix, markedContent } = run;
  const charSpacing = letterSpacing(run) === 0 ? 0 : run.charSpacing;
  return { id, fontKey, userSize, userScale, charSpacing, fill, textMatrix, markedContent, isThickened: isThickened(run) };
}
