// Keeps each line of a dense form at its place, over what the page draws. As tables, grids that overlap would tear its text from
// its boxes.
import type { Box, PageLayout, WordLine, WordParagraph, WordRun } from '../../../shared/word/pageLayout';
import { boxAround, byLeft, height, holds, holdsCentre, meet, middleX, middleY, width } from '../../base/boxes';
import { expand } from '../../base/geometry';
import { neighbours, stretches } from '../../base/groups';
import { Grid } from '../../base/Grid';
import { best, isNear } from '../../base/numbers';
import type { Rule } from '../../drawn/drawing';
import { ruleBox } from '../../drawn/sortPath';
import { standLevel } from '../measures/rows';
import { lineText, paragraphText, tabBefore } from '../measures/texts';
import type { LayoutTools, NextId, PagePrimitives } from '../scan/primitives';
import { isMostlyUnread } from '../../letters/unknownSigns';
import { isRunningText } from './arrange';
import { lettersDrawnAgain } from './ground';
import { finished } from './layoutPage';
import { linesIn } from './pageWork';
import { fillBlanks } from './paragraphs/fillBlanks';
import { gapsIn } from './paragraphs/gaps';
import { cutParagraph, remake, startAligned, startOf, withOwnLeading } from './paragraphs/lineMeasures';
import { withMarks } from './paragraphs/marks';
import { piecesOf, runsBetween } from './paragraphs/runCuts';
import { kindOfPage } from './scannedPages';
import { renderTurnedText } from './takePicturesAndTables';

/** Dots that lead to a number, or a line to write on. A lone "·" only parts two words. */
const ENDS_IN_LEADER = /(^[.…_]|[.·…_]{2})$/;
const BULLET = /^[•·▪■]$/;
const TICK = /^[☐☒○◉]$/;
const ENDS_IN_DOTS = /^(.*?)\s*(?:[.·…]\s*){4,}$/;
/** What was drawn, and has become letters. */
const DRAWN_LINE = /_{3,}|(?:.\u0305)+/gu;

/** Of what Word and others draw for a box to tick, in text sizes: how wide it is, and how wide with its margins. */
const SIGN = { font: 'Segoe UI Symbol', side: 0.73, width: 0.9 };
/** In text sizes. */
const DIGIT = 0.55;
/** Of it. */
const SAME_SIZE = 0.1;
/** In text sizes, from letter to letter. */
const SPREAD = 1.1;
/** In points, around what was drawn. */
const REACH = 2;
/** In points: what a field keeps free at its sides. */
const FIELD_INSET = 2;
/** Such a paragraph keeps its place, whatever it lies on. */
const IN_PLACE = { side: true, onPicture: true };

/** Nothing for a page of whose text most can't be written. */
export function layoutInPlace(primitives: PagePrimitives, index: number, tools: LayoutTools): PageLayout | undefined {
  const {
    width: across,
    height: down,
    fields,
    links,
    watermarks,
    pictures,
    comments,
    tickBoxes,
    letterShapes,
    rules,
  } = primitives;
  const content = kindOfPage(primitives, tools);
  if (content.kind !== 'ordinary') return undefined;
  const unread = content.paragraphs.filter(one => isMostlyUnread(paragraphText(one)));
  if (2 * unread.length > content.paragraphs.length) return undefined;

  const page: Box = [0, 0, across, down];
  const { filled, others } = fillBlanks(
    fields,
    content.paragraphs.filter(one => !unread.includes(one)),
  );
  // The lines under words are drawn.
  const { marked } = withMarks([...filled, ...others], [], links);
  const level = marked.filter(({ turned }) => !turned);
  const underlined = linesOver(rules, linesIn(level));
  const pieces = level.flatMap(paragraph => piecesInPlace(paragraph, underlined, tools.nextId));
  // What was printed under a box to click would look like its tick.
  const isCovered = (piece: WordParagraph) =>
    BULLET.test(paragraphText(piece)) && tickBoxes.some(box => holdsCentre(box, piece.bbox, REACH));
  const text = pieces.filter(piece => !isCovered(piece));
  const written = [
    ...tickBoxes.map(box => expand(box, REACH)),
    ...text.flatMap(({ lines }) => lines.flatMap(drawnLines)),
    ...[...letterShapes, ...lettersDrawnAgain(primitives).map(({ bbox }) => bbox)].map(box => expand(box, 1)),
  ];
  const ground = tools.renderForm(box => !written.some(sign => holds(sign, box)));
  const turned = marked.filter(paragraph => paragraph.turned);
  // Some pictures hold letters.
  const overlays = [
    ...pictures.filter(({ drawing, formula }) => drawing || formula),
    ...renderTurnedText(turned, watermarks, { ...tools, page }),
    ...unread.map(({ bbox }) => ({ ...tools.render(bbox, []), behind: true })),
    ...comments.filter(({ behind }) => !behind),
    ...tools.renderButtons(),
  ];
  const blocks = inReadingOrder(text).map(piece => inTickBox(piece, tickBoxes));
  const band = {
    columns: [[0, across] as [number, number]],
    blocks,
    column: blocks.map(() => 0),
    breaks: false,
    top: 0,
    bottom: down,
  };
  const layout = {
    index,
    width: across,
    height: down,
    bands: [band],
    ground: [{ ...ground, behind: true }],
    ...(unread.length > 0 && { unreadTexts: unread.length }),
  };
  return finished(overlays.length ? { ...layout, overlays } : layout, primitives, tools);
}

/** What runs on from line to line stays together. Other lines are cut where they leave a gap. */
function piecesInPlace(paragraph: WordParagraph, underlined: ReadonlySet<WordLine>, nextId: NextId): WordParagraph[] {
  const { rtl, align } = paragraph;
  let [first] = paragraph.lines;
  const edgeOf = (line: WordLine) => (align === 'centre' ? middleX(line.bbox) : startOf(line, rtl || align === 'right'));
  const isCutBefore = (line: WordLine, above: WordLine) => {
    // A bullet, or the first line of a paragraph, may stand further out or in.
    const isSetElsewhere = above !== first && Math.abs(edgeOf(line) - edgeOf(above)) > 1;
    const isCut =
      !above.softEnd ||
      isSetElsewhere ||
      !looksAlike(above, line) ||
      [line, above].some(one => breaksIn(one).length || underlined.has(one));
    if (isCut) first = line;
    return isCut;
  };
  return cutParagraph(paragraph, isCutBefore, nextId).flatMap((part): WordParagraph[] => {
    const [line, ...more] = part.lines;
    if (!line) return [];
    const isWhole = isRunningText(part) || (!part.field && wrapsWords(part));
    // Each line by itself has room to spare.
    if (isWhole && !rtl) return [{ ...withOwnLeading(part), ...IN_PLACE }];
    if (more.length) return part.lines.flatMap(one => piecesInPlace(remake(part, [one], nextId()), underlined, nextId));
    return piecesOf(line, breaksIn(line)).map(piece => {
      const own = part.field ? withinField(piece) : withSpreadKept(piece);
      const align = part.field && !own.runs[0]?.pitch ? part.align : startAligned(rtl);
      return { ...withLeader(remake(part, [own], nextId())), ...measuresOf(own), align, numberStop: undefined, ...IN_PLACE };
    });
  });
}

/** Their words must stay over what is drawn below them. */
function linesOver(rules: Rule[], lines: WordLine[]): Set<WordLine> {
  const near = new Grid<Box>(32);
  for (const rule of rules) if (!rule.vertical) near.add(ruleBox(rule), ruleBox(rule));
  const isOver = ({ baseline, bbox: [left, , right] }: WordLine) => {
    const below: Box = [left, baseline, right, baseline + REACH];
    return near.near(below).some(rule => meet(rule, below) && (rule[0] > left + REACH || rule[2] < right - REACH));
  };
  return new Set(lines.filter(isOver));
}

/** What stands in another font or size below a title is no part of it. */
function looksAlike(above: WordLine, line: WordLine): boolean {
  const [end, start] = [above.runs.at(-1)!, line.runs[0]!];
  return end.font === start.font && isNear(end.size, start.size, SAME_SIZE * end.size);
}

/** Labels below one another are shorter lines, or begin with a capital. */
const wrapsWords = ({ lines }: WordParagraph) =>
  lines.length > 1 && lines.slice(1).every(line => /^\p{Ll}/u.test(lineText(line)));

/** Only where each letter has a box of its own are their places known. */
function withinField(line: WordLine): WordLine {
  const [x0, y0, x1, y1] = line.bbox;
  const { xs, x1: end, size } = line.runs[0]!;
  if (!xs) return { ...line, bbox: [x0 + FIELD_INSET, y0, x1 - 2 * FIELD_INSET, y1] };
  const pitch = end - xs.at(-1)!;
  return { ...line, bbox: [xs[0]! + (pitch - DIGIT * size) / 2, y0, x1, y1], runs: line.runs.map(run => ({ ...run, pitch })) };
}

/** As the numbers of a plug's pins, each below its own: without blanks between them they would read as one. */
function withSpreadKept(line: WordLine): WordLine {
  const [{ text, size, xs = [] }, ...more] = line.runs as [WordRun, ...WordRun[]];
  const steps = neighbours(xs).map(([x, next]) => next - x);
  const [pitch = 0] = steps;
  const isSpread = pitch > SPREAD * size && steps.every(step => isNear(step, pitch, SAME_SIZE * size));
  if (more.length || !isSpread || xs.length !== text.length || /\s/.test(text)) return line;
  return { ...line, runs: [{ ...line.runs[0]!, pitch }] };
}

/** The sign gets the size and the place of what was drawn. */
function inTickBox(piece: WordParagraph, tickBoxes: Box[]): WordParagraph {
  if (!TICK.test(paragraphText(piece))) return piece;
  const box = tickBoxes.find(one => meet(one, piece.bbox)) ?? boxOfLetter(piece);
  const size = Math.min(width(box), height(box)) / SIGN.side;
  const left = middleX(box) - (SIGN.width * size) / 2;
  const look = { font: SIGN.font, size };
  const lines = piece.lines.map(line => ({
    ...line,
    baseline: middleY(box) + (SIGN.side * size) / 2,
    bbox: [left, box[1], left + SIGN.width * size, box[3]] as Box,
    runs: line.runs.map(run => ({ ...run, ...look })),
  }));
  return { ...piece, ...look, leading: size, lines, bbox: boxAround(lines), align: 'left' };
}

/** That of a font may be narrower than Word's. */
function boxOfLetter({ bbox, size, lines }: WordParagraph): Box {
  const side = SIGN.side * Math.min(size, width(bbox) / SIGN.width);
  const [left, foot] = [middleX(bbox) - side / 2, lines[0]!.baseline];
  return [left, foot - side, left + side, foot];
}

function measuresOf(line: WordLine): Pick<WordParagraph, 'size' | 'leading' | 'lineHeight' | 'font'> {
  const { size, lineHeight, font } = best(line.runs, run => run.size)!;
  return { size, lineHeight, font, leading: size * lineHeight };
}

/** The places where what follows would move: also around a box to tick, and after dots, which are as wide as Word likes. */
const breaksIn = (line: WordLine): number[] => [
  ...gapsIn(line, (before, word) => ENDS_IN_LEADER.test(before.text) || [before, word].some(({ text }) => TICK.test(text))),
  ...line.runs.flatMap(endsOfSpread),
];

/** Where a word follows signs that stand in a cell each. */
const endsOfSpread = ({ xs = [], size }: WordRun): number[] =>
  xs
    .filter((x, at) => {
      const [before, last] = [xs[at - 2], xs[at - 1]];
      return before !== undefined && Math.min(x - last!, last! - before) > SPREAD * size && xs[at + 1]! - x < size;
    })
    .map(x => x - size / 4);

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

/** The places of those to write on. */
function drawnLines(line: WordLine): Box[] {
  const [, top, , bottom] = line.bbox;
  return [...lineText(line).matchAll(DRAWN_LINE)].map(({ 0: sign, index }): Box => {
    const runs = runsBetween(line, index, index + sign.length);
    const next = runsBetween(line, index + sign.length, index + sign.length + 1)[0];
    return expand([runs[0]!.x0, top, next?.x0 ?? runs.at(-1)!.x1, bottom], REACH);
  });
}

/** Row by row. */
function inReadingOrder(paragraphs: WordParagraph[]): WordParagraph[] {
  const baseline = ({ lines }: WordParagraph) => lines[0]!.baseline;
  const rows = stretches(
    paragraphs.toSorted((a, b) => baseline(a) - baseline(b)),
    (one, [first]) => standLevel(baseline(one), baseline(first!), one.size),
  );
  return rows.flatMap(row => row.sort(byLeft));
}
