// Keeps vector art as pictures, each with its labels. A small mark before a line is that line's bullet instead.
import type { Box, WordLine, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';
import {
  boxAround,
  byLeft,
  height,
  holds,
  holdsCentre,
  inside,
  isEmpty,
  meet,
  middleX,
  middleY,
  overlapX,
  overlapY,
  sharedArea,
  width,
  type Boxed,
} from '../../base/boxes';
import { isWhite, sameColour } from '../../base/colours';
import { area, expand, intersect, union } from '../../base/geometry';
import { ConnectedSets, joinPairs, neighbours } from '../../base/groups';
import { best, isNear, largest, median, sum } from '../../base/numbers';
import type { Fill } from '../../drawn/drawing';
import { ruleBox } from '../../drawn/sortPath';
import { BULLET_REACH } from '../../paragraphs/dividers';
import { paragraphsInCells } from '../measures/blocks';
import { areShortEntries, standLevel } from '../measures/rows';
import { CAPITAL, FIGURES, hasInk, inkCount, lineText, paragraphText, wordCount, wordsIn } from '../measures/texts';
import type { DrawnBullets } from './lists/markers';
import { freeFills, freeLines, freePictures, freeRules, isWhole, linesIn, ownedLines, ownWork, take } from './pageWork';
import type { OwnedLine, OwnWork, PageWork } from './pageWork';
import { cutParagraph, endOf, isPlainText, lineSize, startOf } from './paragraphs/lineMeasures';
import { wordsOf } from './paragraphs/runCuts';
import { cellLines } from './tables/splitColumnsOfCells';

const MOST_LABEL_WORDS = 12;
/** In letters, as in A'. */
const LONGEST_CORNER = 2;
const MOST_WORDS_OF_NAME = 3;
/** In points. Where two lines of a table meet, some programs fill the corner. */
const LARGEST_CORNER = 2;
/** Behind a sign within a sentence. */
const GOES_ON = /^\s*[.,;:)]/;
// In text sizes.
/** Logos in a row, or the parts of a figure, stand so close; two figures side by side further apart. */
const BETWEEN_PARTS = 4;
/** A mark before a line that is larger is a picture beside it. */
export const LARGEST_BULLET = 1.4;
const LARGEST_DOT = 0.9;
/** A label touches its drawing nearly; a caption stands a line away and stays text. */
const TO_LABEL = 0.6;
/** The names of what a chart shows stand outside its frame, behind the marks of its axis. */
const TO_AXIS = 1.5;
const LEAST_BETWEEN_HEADS = 0.4;
const FEWEST_HEADS = 3;
/** In points. */
const TO_HEADS = 4;

type BoxTest = (box: Box) => boolean;

/** The labels along a chart's axis or around its pie are read as one paragraph of many lines, but are none. */
function isLong(paragraph: WordParagraph, { charts }: PageWork): boolean {
  if (paragraph.turned) return false;
  if (wordsIn(paragraph) <= MOST_LABEL_WORDS && areShortEntries(paragraph.lines)) return false;
  if (charts.some(frame => holds(frame, paragraph.bbox)) && cellLines(paragraph)) return false;
  return paragraph.lines.length >= 3 || wordsIn(paragraph) > 25;
}

export function drawings(before: PageWork): { pictures: WordPicture[]; bullets: DrawnBullets; work: OwnWork } {
  const work = withCornersAlone(before);
  const bullets: DrawnBullets = new Map();
  const lines = freeLines(work);
  const seeds = seedsOf(work, lines);
  if (!seeds.length) return { pictures: [], bullets, work };

  const texts = work.paragraphs.filter(paragraph => isWhole(paragraph, work));
  const longTexts = texts.filter(text => isLong(text, work));
  const hasNoLongText: BoxTest = box => !longTexts.some(({ bbox }) => holdsCentre(box, bbox));
  const touching = mergeOverlapping(regionsAround(seeds, work), 2, hasNoLongText);
  const grown = withPictures(touching, freePictures(work), hasNoLongText);
  const regions = mergeSideBySide(grown, work.body, hasNoLongText);

  const kept: Box[] = [];
  for (const region of regions) {
    const owner = bulletOwner(region, lines, bullets, work.body);
    if (owner && isIcon(region, owner)) kept.push(region);
    else if (owner) bullets.set(owner, bulletAt(region, work));
    else if (hasNoLongText(region)) kept.push(...withLabels(region, texts, work, hasNoLongText));
  }
  const pictures = mergeOverlapping(kept, 1, hasNoLongText).flatMap(region => renderRegion(region, work));
  return { pictures, bullets, work };
}

/** As the house before an address in a résumé: no dot is as high as its line's letters. */
const isIcon = (region: Box, line: WordLine) => Math.min(width(region), height(region)) > LARGEST_DOT * lineSize(line);

/** The letter at the corner of a triangle may stand so close below a sentence that it was read as its last line. */
function withCornersAlone(before: PageWork): OwnWork {
  const work = ownWork(before);
  const { shapes, nextId } = work;
  const isCorner = (line: WordLine) =>
    inkCount(lineText(line)) <= LONGEST_CORNER && shapes.some(({ bbox }) => meet(bbox, line.bbox, TO_HEADS));
  work.paragraphs = work.paragraphs.flatMap(paragraph =>
    paragraph.lines.length > 1 && isPlainText(paragraph)
      ? cutParagraph(paragraph, (line, above) => isCorner(line) !== isCorner(above), nextId)
      : paragraph,
  );
  return work;
}

/** Those of a table's cells, in which nothing else is taken for art. */
export function bulletsInTables({ tables, shapes, body, ...work }: PageWork): DrawnBullets {
  const bullets: DrawnBullets = new Map();
  for (const table of tables) {
    const lines = ownedLines(paragraphsInCells(table));
    for (const { bbox } of shapes.filter(shape => holdsCentre(table.bbox, shape.bbox))) {
      const owner = bulletOwner(bbox, lines, bullets, body);
      if (owner) bullets.set(owner, bulletAt(bbox, work));
    }
  }
  return bullets;
}

const bulletAt = (bbox: Box, work: Pick<PageWork, 'colourBehind'>) => ({ bbox, text: isHollow(bbox, work) ? '○' : '•' });

export function mergeOverlapping(boxes: Box[], distance: number, isAllowed: BoxTest = () => true): Box[] {
  return joinPairs(boxes, (a, b) => (meet(a, b, distance) && isAllowed(union(a, b)) ? union(a, b) : undefined), 'list order');
}

/** What may start a drawing: shapes, and the fills that are no ground for text. */
function seedsOf(work: PageWork, lines: OwnedLine[]): Box[] {
  const linesOn = new Map(
    work.fills.map(fill => [fill, lines.filter(({ line }) => holdsCentre(fill.rect, line.bbox) || liesInLine(fill.rect, line))]),
  );
  // With more than one name or figure on it, a fill is a row of a table.
  const bars = work.fills.filter(fill => linesOn.get(fill)!.length < 2);
  function isArt(fill: Fill): boolean {
    const held = linesOn.get(fill)!;
    if (Math.max(width(fill.rect), height(fill.rect)) < LARGEST_CORNER) return false;
    const isLabel =
      held.length === 1 && wordCount(lineText(held[0]!.line)) <= MOST_WORDS_OF_NAME && !isAsLongAs(held[0]!.line, fill.rect);
    return !held.length || (isLabel && isBar(fill, bars));
  }
  const fills = freeFills(work).filter(isArt);
  const frames = work.charts.filter(frame => !work.paragraphs.some(text => holdsCentre(frame, text.bbox) && isLong(text, work)));
  const lettering = piecesOfLettering(freePictures(work), lines);
  const emblems = work.outlines.filter(outline => isEmblem(outline, work));
  return [...frames, ...emblems, ...work.shapes.map(({ bbox }) => bbox), ...fills.map(({ rect }) => rect), ...lettering].filter(
    box => area(box) > 0.5 && !work.tables.some(({ bbox }) => holdsCentre(bbox, box)),
  );
}

/** A few words in a frame, over a corner of which a picture lies. */
export function isEmblem(frame: Box, work: PageWork): boolean {
  const corners = [frame[0], frame[2]].flatMap(x => [frame[1], frame[3]].map(y => [x, y] as const));
  const isOverCorner = ({ bbox }: WordPicture) => corners.filter(corner => inside(bbox, ...corner)).length === 1;
  if (!freePictures(work).some(isOverCorner)) return false;
  const lines = freeLines(work).filter(({ line }) => holdsCentre(frame, line.bbox));
  return lines.length > 0 && lines.every(({ line }) => wordCount(lineText(line)) <= MOST_WORDS_OF_NAME);
}

/** Letters with a shadow or an outline are stored as pictures, a few words in each, whose edges overlap. Little faces are text. */
function piecesOfLettering(pictures: WordPicture[], lines: OwnedLine[]): Box[] {
  const isInText = (box: Box) => lines.some(({ line }) => meet(line.bbox, box, -1));
  const pieces = pictures.flatMap(({ bbox, hasHoles }) => (hasHoles && !isInText(bbox) ? [bbox] : []));
  const goesOn = (a: Box, b: Box) => isNear(a[1], b[1], 1) && isNear(a[3], b[3], 1) && !isNear(a[0], b[0], 1) && meet(a, b, 1);
  return pieces.filter(piece => pieces.some(other => goesOn(piece, other)));
}

/** The ground of a command or a key ends with its letters, and a bar where its figure says. */
export const isAsLongAs = ({ bbox }: WordLine, fill: Box) => isNear(width(fill), width(bbox), height(bbox));

/** Behind some of its words. */
function liesInLine(fill: Box, { bbox }: WordLine): boolean {
  const isLevel = middleY(bbox) > fill[1] && middleY(bbox) < fill[3] && height(fill) <= 2 * height(bbox);
  return isLevel && overlapX(fill, bbox) > 0.5 * Math.min(width(fill), height(bbox));
}

export function isBar({ rect: own, color }: Fill, fills: Fill[]): boolean {
  const standsBeside = (other: Box) =>
    isNear(other[3], own[3], 1) && !isNear(height(other), height(own), 1) && !overlapX(other, own);
  const liesAlong = (other: Box) => isNear(other[0], own[0], 1) && !isNear(width(other), width(own), 1) && !overlapY(other, own);
  return fills.some(other => (standsBeside(other.rect) || liesAlong(other.rect)) && sameColour(other.color, color));
}

/** Rules join a region, but never start one. */
export function regionsAround(seeds: Box[], work: Pick<PageWork, 'rules' | 'taken'>): Box[] {
  const items = [
    ...seeds.map(bbox => ({ bbox, isSeed: true })),
    ...freeRules(work).map(({ x0, y0, x1, y1, width }) => ({ bbox: expand([x0, y0, x1, y1], width / 2), isSeed: false })),
  ].sort(byLeft);
  const sets = new ConnectedSets(items);
  items.forEach(({ bbox }, index) => {
    const reach = expand(bbox, 3);
    for (let later = index + 1; later < items.length && items[later]!.bbox[0] <= reach[2]; later++) {
      if (overlapY(reach, items[later]!.bbox) > 0) sets.join(index, later);
    }
  });
  return sets
    .groups()
    .filter(group => group.some(({ isSeed }) => isSeed))
    .map(boxAround)
    .filter(region => width(region) >= 3 || height(region) >= 3);
}

/** Grows the regions over the pictures that they overlap. Only a render takes a picture: a region may yet be dropped. */
function withPictures(regions: Box[], pictures: WordPicture[], isAllowed: BoxTest): Box[] {
  const grown = [...regions];
  const apart = pictures.filter(({ bbox }) => {
    const index = grown.findIndex(region => sharedArea(region, bbox) > 1 && isAllowed(union(region, bbox)));
    if (index >= 0) grown[index] = union(grown[index]!, bbox);
    return index < 0;
  });
  return apart.length === pictures.length ? regions : withPictures(mergeOverlapping(grown, 2, isAllowed), apart, isAllowed);
}

function mergeSideBySide(regions: Box[], body: number, isAllowed: BoxTest): Box[] {
  function join(left: Box, right: Box): Box | undefined {
    const gap = right[0] - left[2];
    const arePair = gap >= 0 && gap <= BETWEEN_PARTS * body && overlapY(left, right) >= Math.min(height(left), height(right)) / 2;
    return arePair && isAllowed(union(left, right)) ? union(left, right) : undefined;
  }
  return joinPairs(regions, join, 'any order');
}

function bulletOwner(region: Box, lines: OwnedLine[], bullets: DrawnBullets, body: number): WordLine | undefined {
  if (Math.max(width(region), height(region)) > LARGEST_BULLET * body) return undefined;
  const middle = middleY(region);
  const behind = lines.filter(({ line, paragraph }) => {
    const gap = startOf(line, paragraph.rtl) - endOf({ bbox: region }, paragraph.rtl);
    // What hangs below the letters is the corner of a box around them.
    const isLevel = middle >= line.bbox[1] - 1 && middle <= line.baseline + 1;
    return (
      isLevel &&
      !GOES_ON.test(lineText(line)) &&
      gap >= -0.5 &&
      gap <= BULLET_REACH * Math.max(paragraph.size, body) &&
      !bullets.has(line)
    );
  });
  return best(behind, ({ line, paragraph }) => -startOf(line, paragraph.rtl))?.line;
}

/** As the choice that was not taken, in a printed form. */
function isHollow(region: Box, { colourBehind }: Pick<PageWork, 'colourBehind'>): boolean {
  const [x, y] = [middleX(region), middleY(region)];
  return isWhite(colourBehind([x - 0.5, y - 0.5, x + 0.5, y + 0.5]));
}

/** Nothing for the trimmings of a table. */
export function withLabels(region: Box, texts: WordParagraph[], work: PageWork, isAllowed: BoxTest): Box[] {
  const { body, tables, charts } = work;
  if (sum(tables.map(({ bbox }) => sharedArea(bbox, region))) > area(region) / 2) return [];
  // The letters of a drawn heading, or the black box over a name, stand among lines of text.
  const isLine = height(region) <= LARGEST_BULLET * body;
  const isLabel = (text: WordParagraph) =>
    meet(region, text.bbox, Math.max(6, TO_LABEL * body)) &&
    wordsIn(text) <= MOST_LABEL_WORDS &&
    ((!isLine && width(text.bbox) - overlapX(text.bbox, region) <= width(region)) ||
      holdsCentre([0, region[1], work.page[2], region[3]], text.bbox));
  /** What the bars of a chart stand for. */
  const isAlongAxis = (text: WordParagraph) =>
    charts.some(frame => holds(region, frame)) &&
    meet(region, text.bbox, TO_AXIS * body) &&
    (overlapY(text.bbox, region) > 0.9 * height(text.bbox) || overlapX(text.bbox, region) > 0.9 * width(text.bbox)) &&
    cellLines(text);
  /** As the title beside an icon, which with it would cut through the line below. */
  const reachesIntoText = ({ bbox }: WordParagraph) => {
    const box = union(region, bbox);
    const isCut = (text: Box) =>
      meet(box, text, -2) && middleY(text) > box[1] && middleY(text) < box[3] && !holds(box, text, 2) && !meet(region, text, -2);
    return texts.some(text => isCut(text.bbox) && !isLabel(text));
  };
  const times = timesAround(region, texts, work);
  // A line that reaches far out of the drawing would take in the text above it.
  const own = texts.filter(
    text =>
      holdsCentre(region, text.bbox) ||
      (!times.includes(text) &&
        (isLabel(text) || isAlongAxis(text)) &&
        isAllowed(union(region, text.bbox)) &&
        !reachesIntoText(text)),
  );
  const whole = boxAround([
    { bbox: region },
    ...own,
    ...lettersOfRules(region, work).filter(({ bbox }) => isAllowed(union(region, bbox))),
  ]);
  return [boxAround([{ bbox: whole }, ...namesOfRows(whole, texts, body)])];
}

/** In a timetable, an arrow goes past stops from one time to a later one, each of which stands in its row. */
function timesAround(region: Box, texts: WordParagraph[], { shapes, body }: PageWork): WordParagraph[] {
  const isHead = ({ bbox }: Boxed) => Math.max(width(bbox), height(bbox)) <= LARGEST_BULLET * body;
  const art = shapes.filter(({ bbox }) => holdsCentre(region, bbox));
  if (!art.length || !art.every(isHead)) return [];
  const times = texts.filter(
    text => meet(region, text.bbox, TO_AXIS * body) && overlapX(region, text.bbox) > 0 && FIGURES.test(paragraphText(text)),
  );
  const [above, below] = [true, false].map(side => times.filter(({ bbox }) => middleY(bbox) < middleY(region) === side));
  return above!.length && below!.length ? times : [];
}

/** They stand before the rows of a timetable that has become a drawing, and as text they would slip beside other times. */
function namesOfRows(region: Box, texts: WordParagraph[], body: number): WordParagraph[] {
  const rows = linesIn(texts).filter(line => holdsCentre(region, line.bbox) && FIGURES.test(lineText(line)));
  const before = texts.filter(({ bbox }) => bbox[2] <= region[0] + 1 && holdsCentre([0, region[1], region[2], region[3]], bbox));
  const names = linesIn(before);
  const isOfRow = (name: WordLine) =>
    /\p{L}/u.test(lineText(name)) && rows.some(({ baseline }) => standLevel(baseline, name.baseline, body));
  const isClose = largest(names.map(({ bbox }) => bbox[2])) > region[0] - BETWEEN_PARTS * body;
  return names.length >= FEWEST_HEADS && isClose && names.every(isOfRow) ? before : [];
}

/** In the drawn name beside a logo, a letter may be of straight lines only, as a square D is. */
function lettersOfRules(region: Box, work: PageWork): Boxed[] {
  const { body } = work;
  const rules = freeRules(work)
    .map(ruleBox)
    .filter(rule => Math.max(width(rule), height(rule)) <= body && meet(region, rule, body));
  return mergeOverlapping(rules, 0.5)
    .filter(letter => Math.min(width(letter), height(letter)) > body / 4 && meet(region, letter, TO_LABEL * body))
    .map(bbox => ({ bbox }));
}

/** Its words stand over the columns of a timetable that has become a drawing, and as text they would close up. */
function areHeadsOf(region: Box, { bbox, lines, size }: WordParagraph): boolean {
  const gaps = neighbours(lines[0]!.runs.flatMap(wordsOf)).map(([before, after]) => after.x0 - before.x1);
  const isAtTop = isNear(bbox[3], region[1], TO_HEADS) && overlapX(bbox, region) > 0.9 * width(bbox);
  return isAtTop && lines.length === 1 && gaps.length >= FEWEST_HEADS && median(gaps) >= LEAST_BETWEEN_HEADS * size;
}

/** The render grows over what lies mostly in it, long text aside, and takes only what it then holds. */
export function renderRegion(region: Box, work: OwnWork): WordPicture[] {
  const liesMostlyIn = ({ bbox }: { bbox: Box }) => sharedArea(expand(region, 1.5), bbox) > area(bbox) / 2;
  const texts = work.paragraphs.filter(
    paragraph => (liesMostlyIn(paragraph) || areHeadsOf(region, paragraph)) && isWhole(paragraph, work),
  );
  const pictures = freePictures(work);
  const whole = expand(
    boxAround([
      { bbox: region },
      ...texts.filter(text => !isLong(text, work)).map(withCapitals),
      ...pictures.filter(liesMostlyIn),
    ]),
    1.5,
  );
  const box = intersect(whole, work.page);
  if (isEmpty(box)) return [];

  const held = work.paragraphs.filter(paragraph => holds(whole, paragraph.bbox));
  take(
    [...linesIn([...texts, ...held]), ...pictures].filter(({ bbox }) => holds(whole, bbox)),
    work,
  );
  work.tables = work.tables.filter(table => !holds(whole, table.bbox));
  return [{ ...work.render(box, writtenIn(box, work)), drawing: true }];
}

/** Some fonts say that they are lower than their letters, which the edge of a picture would cut. */
function withCapitals({ bbox, lines, size, turned }: WordParagraph): Boxed {
  const top = lines[0]!.baseline - CAPITAL * size;
  return { bbox: turned ? bbox : union(bbox, [bbox[0], top, bbox[2], bbox[3]]) };
}

/** The lines that reach into a render and stay text, so that they would show twice. Those that lie on art must. */
function writtenIn(box: Box, work: PageWork): Box[] {
  const art = [...work.fills.map(({ rect }) => rect), ...[...work.shapes, ...work.pictures].map(({ bbox }) => bbox)];
  const isOnArt = (line: Box) => art.some(piece => meet(piece, line, -1));
  const free = freeLines(work).filter(({ line }) => !isOnArt(line.bbox));
  const inTables = ownedLines(work.tables.flatMap(paragraphsInCells));
  return [...free, ...inTables].filter(({ line }) => meet(line.bbox, box)).flatMap(({ line }) => inkOf(line));
}

/** None reaches below the baseline. */
const STANDING_LETTERS = /^[A-IK-PR-Za-eh-ik-or-xz\d\s.:!?'"-]*$/;
/** Capitals may have marks above them. */
const LOW_LETTERS = /^[ -~ß-ÿα-ω]*$/;
/** In text sizes. */
const LOW_HEIGHT = 0.75;

/** A larger sign in a line reaches up beside the words of the one above, and the frame of a drawing stands close to its letters. */
function inkOf({ runs, bbox, baseline }: WordLine): Box[] {
  return runs.filter(hasInk).map(({ text, x0, x1, size }) => {
    const top = baseline - (LOW_LETTERS.test(text) ? LOW_HEIGHT : 1) * size;
    const bottom = baseline + (STANDING_LETTERS.test(text) ? 0 : size / 4);
    return expand(intersect([x0, top, x1, bottom], bbox), 1);
  });
}
