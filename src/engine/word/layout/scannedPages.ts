// Tells a picture of text from an ordinary page, and finds what to write for it.
import { neighbours, stretches } from '../../base/groups';
import { segments, type Segment } from '../../drawn/grid';
import type { Box, WordLine, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';
import { boxAround, height, holds, holdsCentre, middleY, width } from '../../base/boxes';
import { area } from '../../base/geometry';
import { commonest, isNear, sum } from '../../base/numbers';
import { inkCount, paragraphText } from '../measures/texts';
import type { LayoutTools, PagePrimitives } from '../scan/primitives';
import { FEWEST_SHAPES } from './denseDrawings';
import { regionsAround } from './drawings';
import { inkOfScan } from './inkOfScans';
import { linesIn } from './pageWork';

export type PageKind =
  | { kind: 'scanned'; picture: WordPicture }
  | { kind: 'recognised' | 'ordinary'; paragraphs: WordParagraph[]; pictures: WordPicture[] };

const FEWEST_LETTERS = 20;
/** The share of the page that a scan covers at least. */
const COVERING = 0.6;
/** Of hidden letters to visible ones, on a scan that has been stamped or got a header; of the lines beside a log to those on it. */
const MUCH_MORE = 2;
const FEWEST_LAYERS = 10;
/** From the height of one recognised line to the next; and of those lines. Seen: 0.17 in print, and 0.48 or more in handwriting. */
const [LEAST_JUMP, MOST_JUMPS] = [1.5, 1 / 3];
/** Of the page's width; and in points, from one line of a staff to the next. */
const [SHORTEST_STAFF, WIDEST_STAFF] = [0.3, 9];
const FEWEST_STAVES = 2;
/** Different ones. */
const LETTERS_OF_WORDS = 6;
/** Of the page's height: what is as tall as that, the page is drawn around. */
const TALLEST_DRAWING = 0.5;

export function kindOfPage(primitives: PagePrimitives, tools: LayoutTools): PageKind {
  const { paragraphs, pictures, width, height } = primitives;
  if (primitives.isUnreadable || isLog(primitives) || isSheetMusic(primitives))
    return { kind: 'scanned', picture: wholePicture(primitives, tools) };
  const visible = paragraphs.filter(({ invisible }) => !invisible);
  const hidden = paragraphs.filter(({ invisible }) => invisible);
  const letters = lettersIn(visible);
  const big = pictures.filter(({ bbox }) => area(bbox) >= COVERING * width * height);

  const scan = big.length ? big : stripsOf(primitives);
  if (scan.length && hidden.length && (letters < FEWEST_LETTERS || lettersIn(hidden) > MUCH_MORE * letters)) {
    if (isMisread(linesIn(hidden))) return { kind: 'scanned', picture: wholePicture(primitives, tools) };
    const drawn = inkOfScan([...hidden.map(asVisibleText), ...visible], [0, 0, width, height], tools);
    const others = pictures.filter(picture => !scan.includes(picture));
    return { kind: 'recognised', ...drawn, pictures: [...others, ...drawn.pictures] };
  }
  if (letters < FEWEST_LETTERS ? big.length || tools.hasWordsInInk(0) : isDrawnText(primitives, visible, tools))
    return { kind: 'scanned', picture: wholePicture(primitives, tools) };
  return { kind: 'ordinary', paragraphs: visible, pictures };
}

/** As a form that was scanned and turned into shapes, on which a few words were typed. */
function isDrawnText({ shapes, width, height }: PagePrimitives, typed: WordParagraph[], tools: LayoutTools): boolean {
  const isDrawn = shapes.length >= FEWEST_SHAPES && area(boxAround(shapes)) >= COVERING * width * height;
  return isDrawn && tools.hasWordsInInk(MUCH_MORE * linesIn(typed).length);
}

/**
 * A drawn column down the page, as of the layers of a borehole, whose lines lead to the text beside it. Where that text moved, it
 * would tell of another layer.
 */
function isLog({ shapes, rules, paragraphs, width: across, height: down }: PagePrimitives): boolean {
  if (shapes.length < FEWEST_LAYERS) return false;
  const lines = linesIn(paragraphs);
  const linesOn = (box: Box) => lines.filter(({ bbox }) => holdsCentre(box, bbox)).length;
  const boxes = shapes.map(({ bbox }) => bbox);
  const columns = regionsAround(boxes, { rules: [], taken: new Set() }).filter(
    column => height(column) >= TALLEST_DRAWING * down && boxes.filter(box => holds(column, box)).length >= FEWEST_LAYERS,
  );
  return columns.some(column =>
    regionsAround([column], { rules, taken: new Set() }).some(
      joined => area(joined) >= COVERING * across * down && linesOn(joined) > MUCH_MORE * linesOn(column),
    ),
  );
}

/** Notes are letters of fonts of their own, and mean nothing away from their lines. Between those of a table stand words. */
function isSheetMusic({ rules, paragraphs, width: across }: PagePrimitives): boolean {
  const lines = segments(rules, false).filter(({ start, end }) => end - start >= SHORTEST_STAFF * across);
  const staves = stretches(lines, ({ position }, above) => {
    const [gap, first] = [position - above.at(-1)!.position, (above[1]?.position ?? position) - above[0]!.position];
    return gap <= WIDEST_STAFF && isNear(gap, first, 0.1 * first);
  }).filter(({ length }) => length === 5);
  const holdsWords = (staff: Segment[]) =>
    linesIn(paragraphs).some(
      ({ bbox, runs }) =>
        // An instrument's name stands before it.
        bbox[2] > staff[0]!.start &&
        middleY(bbox) > staff[0]!.position &&
        middleY(bbox) < staff[4]!.position &&
        new Set(runs.flatMap(({ text }) => text.match(/\p{L}/gu) ?? [])).size >= LETTERS_OF_WORDS,
    );
  return staves.length >= FEWEST_STAVES && !staves.some(holdsWords);
}

/** In a handwriting or a drawing, recognition finds letters of all sizes, one after the other. */
function isMisread(lines: WordLine[]): boolean {
  const jumps = neighbours(lines).filter(pair => {
    const [lower, higher] = pair.map(({ bbox }) => height(bbox)).sort((a, b) => a - b);
    return higher! > LEAST_JUMP * lower!;
  });
  return jumps.length > MOST_JUMPS * lines.length;
}

const lettersIn = (paragraphs: WordParagraph[]) => sum(paragraphs.map(paragraph => inkCount(paragraphText(paragraph))));

/** The pictures from edge to edge that together cover the page: scanners cut large images up. */
function stripsOf({ pictures, width: across, height: down }: PagePrimitives): WordPicture[] {
  const spans = (picture: WordPicture) => width(picture.bbox) >= COVERING * across || height(picture.bbox) >= COVERING * down;
  const strips = pictures.filter(spans);
  return sum(strips.map(({ bbox }) => area(bbox))) >= COVERING * across * down ? strips : [];
}

/** The scan's own image serves only when it is all that the page draws: a box over it may be hiding something. */
export function wholePicture(primitives: PagePrimitives, tools: LayoutTools): WordPicture {
  const { pictures, shapes, paragraphs, fields, comments, paintsOverPictures, width, height } = primitives;
  const isAll = pictures.length === 1 && !paintsOverPictures && ![shapes, paragraphs, fields, comments].flat().length;
  const picture = isAll && area(pictures[0]!.bbox) >= 0.95 * width * height ? pictures[0]! : tools.renderPage();
  return { ...picture, bbox: [0, 0, width, height], page: true };
}

function asVisibleText(paragraph: WordParagraph): WordParagraph {
  return { ...paragraph, invisible: undefined, lines: paragraph.lines.map(withEvenSizes) };
}

/** Recognition gives each word a size of its own. */
function withEvenSizes(line: WordLine): WordLine {
  const commonestRun = commonest(
    line.runs,
    run => Math.round(run.size),
    run => run.text.length,
  );
  const main = Math.round(commonestRun!.size);
  return { ...line, runs: line.runs.map(run => (isNear(run.size, main, 0.4 * main) ? { ...run, size: main } : run)) };
}
