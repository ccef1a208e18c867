// Keeps each line of a dense form at its place, over what the page draws. As tables, grids that overlap would tear its text from
// its boxes.
import type { Box, PageLayout, WordLine, WordParagraph } from '../../../shared/word/pageLayout';
import { byLeft, holds, holdsCentre } from '../../base/boxes';
import { expand } from '../../base/geometry';
import { stretches } from '../../base/groups';
import { best } from '../../base/numbers';
import { standLevel } from '../measures/rows';
import { lineText, paragraphText, tabBefore } from '../measures/texts';
import type { LayoutTools, NextId, PagePrimitives } from '../scan/primitives';
import { isMostlyUnread } from '../scan/unknownSigns';
import { isRunningText } from './arrange';
import { finished } from './layoutPage';
import { fillBlanks } from './paragraphs/fillBlanks';
import { gapsIn } from './paragraphs/gaps';
import { cutParagraph, remake, startAligned, startOf } from './paragraphs/lineMeasures';
import { withMarks } from './paragraphs/marks';
import { piecesOf, runsBetween } from './paragraphs/runCuts';
import { kindOfPage } from './scannedPages';
import { renderTurnedText } from './takePicturesAndTables';

/** Dots that lead to a number, or a line to write on. */
const ENDS_IN_LEADER = /(^|[.·…_])[.·…_]$/;
const BULLET = /^[•·▪■]$/;
const TICK = /^[☐☒○◉]$/;
const ENDS_IN_DOTS = /^(.*?)\s*(?:[.·…]\s*){4,}$/;
/** What was drawn, and has become letters. */
const DRAWN_SIGN = /[☐☒○◉]|_{3,}/g;

/** In points. */
const HIGHER_BOX = 4;
/** In points: what a field keeps free at its sides. */
const FIELD_INSET = 2;
/** Such a paragraph keeps its place, whatever it lies on. */
const IN_PLACE = { side: true, onPicture: true };

/** Nothing for a page whose text can't all be written. */
export function layoutInPlace(primitives: PagePrimitives, index: number, tools: LayoutTools): PageLayout | undefined {
  const { width, height, fields, links, watermarks, pictures } = primitives;
  const content = kindOfPage(primitives, tools);
  if (content.kind !== 'ordinary' || content.paragraphs.some(one => isMostlyUnread(paragraphText(one)))) return undefined;

  const page: Box = [0, 0, width, height];
  const { filled, others } = fillBlanks(fields, content.paragraphs);
  // The lines under words are drawn.
  const { marked } = withMarks([...filled, ...others], [], links);
  const pieces = marked.filter(({ turned }) => !turned).flatMap(paragraph => piecesInPlace(paragraph, tools.nextId));
  const ticks = pieces.filter(piece => TICK.test(paragraphText(piece)));
  // What was printed under a box to click would look like its tick.
  const isCovered = (piece: WordParagraph) =>
    BULLET.test(paragraphText(piece)) && ticks.some(({ bbox }) => holdsCentre(bbox, piece.bbox, HIGHER_BOX));
  const text = pieces.filter(piece => !isCovered(piece));
  const written = text.flatMap(({ lines }) => lines.flatMap(drawnSigns));
  const ground = tools.renderGround(page, box => !written.some(sign => holds(sign, box)), true);
  const turned = marked.filter(paragraph => paragraph.turned);
  // Some pictures hold letters.
  const overlays = [
    ...pictures.filter(({ drawing, formula }) => drawing || formula),
    ...renderTurnedText(turned, watermarks, { ...tools, page }),
  ];
  const blocks = inReadingOrder(text, width);
  const band = {
    columns: [[0, width] as [number, number]],
    blocks,
    column: blocks.map(() => 0),
    breaks: false,
    top: 0,
    bottom: height,
  };
  const layout = { index, width, height, bands: [band], ground: [{ ...ground, behind: true }] };
  return finished(overlays.length ? { ...layout, overlays } : layout, primitives, tools);
}

/** Running text stays together. Other lines are cut where they leave a gap. */
function piecesInPlace(paragraph: WordParagraph, nextId: NextId): WordParagraph[] {
  const { rtl } = paragraph;
  const isCutBefore = (line: WordLine, above: WordLine) =>
    !above.softEnd || Math.abs(startOf(line, rtl) - startOf(above, rtl)) > 1 || [line, above].some(one => breaksIn(one).length);
  return cutParagraph(paragraph, isCutBefore, nextId).flatMap((part): WordParagraph[] => {
    const [line, ...more] = part.lines;
    if (!line) return [];
    if (isRunningText(part)) return [{ ...part, ...IN_PLACE }];
    if (more.length) return part.lines.flatMap(one => piecesInPlace(remake(part, [one], nextId()), nextId));
    return piecesOf(line, breaksIn(line)).map(piece => {
      const own = part.field ? { ...piece, bbox: withinField(piece.bbox) } : piece;
      const align = part.field ? part.align : startAligned(rtl);
      return { ...withLeader(remake(part, [own], nextId())), ...measuresOf(own), align, numberStop: undefined, ...IN_PLACE };
    });
  });
}

const withinField = ([x0, y0, x1, y1]: Box): Box => [x0 + FIELD_INSET, y0, x1 - 2 * FIELD_INSET, y1];

function measuresOf(line: WordLine): Pick<WordParagraph, 'size' | 'leading' | 'lineHeight' | 'font'> {
  const { size, lineHeight, font } = best(line.runs, run => run.size)!;
  return { size, lineHeight, font, leading: size * lineHeight };
}

/** The places where what follows would move: also around a box to tick, and after dots, which are as wide as Word likes. */
const breaksIn = (line: WordLine): number[] =>
  gapsIn(line, (before, word) => ENDS_IN_LEADER.test(before.text) || [before, word].some(({ text }) => TICK.test(text)));

/** Its dots become those of a tab, which end where they did. */
function withLeader(paragraph: WordParagraph): WordParagraph {
  const [line] = paragraph.lines;
  const [dots, title] = ENDS_IN_DOTS.exec(lineText(line!)) ?? [];
  if (paragraph.rtl || !dots) return paragraph;
  const [first] = runsBetween(line!, title!.length, dots.length);
  if (!first!.xs) return paragraph;
  const runs = [...runsBetween(line!, 0, title!.length), { ...tabBefore(first!), x1: first!.x0 }];
  return { ...paragraph, lines: [{ ...line!, runs }], tabs: [{ x: line!.bbox[2], align: 'left', leader: 'dot' }] };
}

/** The places where they were drawn. A box to tick may be higher than its line. */
function drawnSigns(line: WordLine): Box[] {
  const [, top, , bottom] = line.bbox;
  return [...lineText(line).matchAll(DRAWN_SIGN)].map(({ 0: sign, index }): Box => {
    const runs = runsBetween(line, index, index + sign.length);
    const next = runsBetween(line, index + sign.length, index + sign.length + 1)[0];
    const reach = TICK.test(sign) ? HIGHER_BOX : 0;
    return expand([runs[0]!.x0, top - reach, next?.x0 ?? runs.at(-1)!.x1, bottom + reach], 2);
  });
}

/** Row by row. In another font, a line may use what is free behind it. */
function inReadingOrder(paragraphs: WordParagraph[], right: number): WordParagraph[] {
  const baseline = ({ lines }: WordParagraph) => lines[0]!.baseline;
  const rows = stretches(
    paragraphs.toSorted((a, b) => baseline(a) - baseline(b)),
    (one, [first]) => standLevel(baseline(one), baseline(first!), one.size),
  );
  return rows.flatMap(row =>
    row.sort(byLeft).map((paragraph, index) => {
      const { lines, align, bbox } = paragraph;
      const end = (row[index + 1]?.bbox[0] ?? right) - 2;
      return lines.length > 1 || align !== 'left' || end < bbox[2]
        ? paragraph
        : { ...paragraph, bbox: [bbox[0], bbox[1], end, bbox[3]] };
    }),
  );
}
