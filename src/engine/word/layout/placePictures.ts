// Decides where each picture goes, and keeps text readable whose dark ground will not be behind it.
import { clamp } from '../../../shared/clamp';
import type { Box, WordBlock, WordParagraph, WordPicture, WordRun, WordTable } from '../../../shared/word/pageLayout';
import {
  boxAround,
  byTop,
  height,
  holds,
  holdsCentre,
  inside,
  meet,
  middleX,
  overlapX,
  overlapY,
  sharedArea,
  width,
  type Boxed,
} from '../../base/boxes';
import { BLACK, unreadableOnWhite } from '../../base/colours';
import { area } from '../../base/geometry';
import { neighbours } from '../../base/groups';
import { best, smallest } from '../../base/numbers';
import { paragraphsIn, WRAP_DISTANCE } from '../measures/blocks';
import { CAPITAL, hasInk, runsOf } from '../measures/texts';
import { isRunningText, LOWEST_COLUMNS } from './arrange';
import type { FloatingBlock } from './bands';
import type { PageWork } from './pageWork';
import { withLines } from './paragraphs/lineMeasures';

export interface PlacedPictures {
  /** Keep their places on the page, and take no room from the text. */
  pinned: WordPicture[];
  floats: FloatingBlock[];
  inline: WordPicture[];
  /** Those that stand in a row of text, as tick boxes and icons do. */
  inRows: WordParagraph[];
}

// In points.
const LEAST_OVERLAP = 4;
const PAGE_FOOT = 12;
const [THICKEST_LINE, SHORTEST_SIDE] = [6, 144];
/** Of a frame: a drawing that holds a smaller picture is no frame around it. */
const LEAST_FRAMED = 0.7;
/** In text sizes. Text so close above or below a picture goes on there, and shows how wide its column is. */
const NEARBY = 3;
/** In text sizes: so far a picture may reach out of its column. */
const EDGE = 0.5;
const LARGEST_IN_ROW = 2.2;
const NEAREST_IN_ROW = 2;

export const liesOnPicture = ({ bbox }: WordParagraph, picture: WordPicture) =>
  !picture.formula && !picture.drawing && holds(picture.bbox, bbox, 1);

export function placePictures(
  pictures: WordPicture[],
  flow: WordParagraph[],
  { page, body, tables, turned }: PageWork,
): PlacedPictures {
  const lines = flow.flatMap(paragraph => paragraph.lines);
  const frame = [...framePieces(pictures), ...framesOfPhotos(pictures)];
  const placed: PlacedPictures = {
    pinned: frame.map(picture => ({ ...picture, behind: true })),
    floats: [],
    inline: [],
    inRows: [],
  };
  for (const picture of pictures.filter(picture => !frame.includes(picture))) {
    if (picture.formula) {
      placed.inline.push(picture);
      continue;
    }
    const row = !lines.some(line => overlaps(line.bbox, picture.bbox)) && rowAround(picture.bbox, flow);
    if (row) {
      placed.inRows.push(asPiece(picture, row));
      continue;
    }
    const level = flow.filter(paragraph => standsBeside(paragraph.bbox, picture.bbox) || goesAround(paragraph, picture.bbox));
    const beside = headsColumn(picture.bbox, level, flow, body)
      ? []
      : level.filter(({ bbox }) => !areInColumns(bbox, picture.bbox, flow, body));
    const anchor = best(beside, ({ bbox }) => -bbox[1]);

    // In the flow, a picture would push aside what it overlaps, and slip from the foot of the page to the next.
    const isOverlapped = ({ bbox }: Boxed) => overlaps(bbox, picture.bbox);
    if (
      flow.some(paragraph => liesOnPicture(paragraph, picture)) ||
      lines.some(isOverlapped) ||
      turned.some(bbox => sharedArea(bbox, picture.bbox) > area(picture.bbox) / 2) ||
      picture.bbox[3] > page[3] - PAGE_FOOT
    )
      placed.pinned.push({ ...picture, behind: true });
    else if (tables.some(isOverlapped)) {
      // An arrow stays before the ground of its cells. Words could move under a drawing that surrounds them.
      const isOnWords = paragraphsIn([...tables]).some(paragraph => paragraph.lines.some(isOverlapped));
      placed.pinned.push({ ...picture, behind: !picture.drawing || isOnWords });
    } else if (anchor)
      placed.floats.push({ block: { ...picture, float: true, distance: distanceTo(beside, picture.bbox) }, anchor: anchor.id });
    else if (tables.some(table => picturesOfRows(table, pictures).includes(picture))) placed.pinned.push(picture);
    else placed.inline.push(picture);
  }
  return placed;
}

/** Pictures of lines that frame the page's text: beside an upright one, nothing as wide as the page would find room. */
function framePieces(pictures: WordPicture[]): WordPicture[] {
  const strips = pictures.filter(({ bbox }) => {
    const [thick, long] = [width(bbox), height(bbox)].sort((a, b) => a - b);
    return thick! <= THICKEST_LINE && long! >= SHORTEST_SIDE;
  });
  const upright = strips.filter(({ bbox }) => height(bbox) > width(bbox));
  return strips.filter(strip => upright.some(side => side === strip || meet(side.bbox, strip.bbox, THICKEST_LINE)));
}

/** Around a photo, perhaps with a shadow. One below the other, both would need the room of two. */
const framesOfPhotos = (pictures: WordPicture[]): WordPicture[] =>
  pictures.filter(({ bbox: frame }) =>
    pictures.some(({ drawing, formula, bbox }) => {
      const share = area(bbox) / area(frame);
      return !drawing && !formula && holds(frame, bbox, 1) && share > LEAST_FRAMED && share < 1;
    }),
  );

/** Text that has to keep further off than it does on the page goes below the picture in some word processors. */
function distanceTo(beside: WordParagraph[], [left, , right]: Box): number {
  const gaps = beside.map(({ bbox }) => Math.max(bbox[0] - right, left - bbox[2]));
  return clamp(smallest(gaps) - 1, 0, WRAP_DISTANCE);
}

/** The pictures of a cell, of which those that stand in a row of its text become a part. */
export const withinRows = (pictures: WordPicture[], texts: WordParagraph[]): WordBlock[] =>
  pictures.map(picture => {
    const row = rowAround(picture.bbox, texts);
    return row ? asPiece(picture, row) : picture;
  });

/** A single line right beside which a picture as small as a tick box or an icon stands. */
function rowAround(picture: Box, flow: WordParagraph[]): WordParagraph | undefined {
  return flow.find(({ bbox, lines, size, turned, rtl }) => {
    const [line, more] = lines;
    if (!line || more || turned || rtl || Math.max(width(picture), height(picture)) > LARGEST_IN_ROW * size) return false;
    const gap = Math.max(picture[0] - bbox[2], bbox[0] - picture[2]);
    return gap <= NEAREST_IN_ROW * size && inside(picture, middleX(picture), line.baseline - size / 3);
  });
}

/** Of its row, whose other pieces stand level with it. */
function asPiece(picture: WordPicture, { lines: [line], ...row }: WordParagraph): WordParagraph {
  const [x0, , x1] = picture.bbox;
  const { baseline, runs } = line!;
  const { font, lineHeight, size, color } = runs[0]!;
  const look = { font, lineHeight, size, color, bold: false, italic: false, rtl: false };
  const bbox: Box = [x0, line!.bbox[1], x1, line!.bbox[3]];
  const run: WordRun = { ...look, text: '\ufffc', x0, x1, shows: { picture, below: picture.bbox[3] - baseline } };
  const { type, leading, kind } = row;
  return {
    ...{ type, leading, kind, font, lineHeight, size, id: picture.id, bbox, rtl: false, align: 'left', bold: false },
    lines: [{ bbox, baseline, runs: [run], rtl: false }],
  };
}

const overlaps = (a: Box, b: Box) => overlapX(a, b) > LEAST_OVERLAP && overlapY(a, b) > LEAST_OVERLAP;

/** Text goes on above or below the picture without ever reaching across to `beside`: the picture is part of its column. */
function areInColumns(beside: Box, picture: Box, flow: WordParagraph[], body: number): boolean {
  const surroundings: Box = [picture[0], picture[1] - NEARBY * body, picture[2], picture[3] + NEARBY * body];
  const near = flow.filter(({ bbox }) => meet(bbox, surroundings));
  const column = near.length ? boxAround([{ bbox: picture }, ...near]) : undefined;
  return column !== undefined && !overlapX(column, beside);
}

/** What is above may reach across, as a title or the page's head: below the picture, its column goes on beside running text. */
function headsColumn(picture: Box, beside: WordParagraph[], flow: WordParagraph[], body: number): boolean {
  if (!beside.some(isRunningText)) return false;
  const others = boxAround(beside);
  const below = flow.filter(({ bbox }) => bbox[1] >= picture[3] - 1 && overlapX(bbox, picture) > 0).sort(byTop);
  const end = below.findIndex(({ bbox }) => overlapX(bbox, others) > 0);
  const column = end < 0 ? below : below.slice(0, end);
  if (!column.some(isRunningText)) return false;
  const [left, top, right, bottom] = boxAround(column);
  const isAsWide = picture[0] > left - EDGE * body && picture[2] < right + EDGE * body;
  return isAsWide && bottom - top >= LOWEST_COLUMNS * body;
}

/** Some of its lines are shorter, to leave room for the picture. */
const goesAround = ({ bbox, lines }: WordParagraph, picture: Box) =>
  overlaps(bbox, picture) && lines.some(line => standsBeside(line.bbox, picture));

function standsBeside(text: Box, picture: Box): boolean {
  const isClear = text[0] >= picture[2] - 2 || text[2] <= picture[0] + 2;
  return isClear && overlapY(text, picture) >= 0.4 * Math.min(height(text), height(picture));
}

/** As the drawings beside the steps of a manual. One alone, or one beside several rows, stands beside the whole table. */
function picturesOfRows({ bbox, ys }: WordTable, pictures: WordPicture[]): WordPicture[] {
  const isBeside = (box: Box) => overlapX(box, bbox) <= LEAST_OVERLAP && overlapY(box, bbox) > 0;
  const rowsBeginningBeside = ([, top, , bottom]: Box) => ys.slice(0, -1).filter(y => y > top && y < bottom).length;
  const found = pictures.filter(({ bbox: box }) => isBeside(box) && rowsBeginningBeside(box) <= 1);
  const areStacked = neighbours(found.toSorted(byTop)).every(([above, below]) => !overlapY(above.bbox, below.bbox));
  return found.length > 1 && areStacked ? found : [];
}

/** Answers what keeps a paragraph readable. */
export function shadingOnLostGrounds({ inline, floats }: PlacedPictures, work: PageWork): (text: WordParagraph) => WordParagraph {
  const grounds = [
    ...work.fills.map(({ rect }) => rect),
    ...[...work.shapes, ...inline, ...floats.map(({ block }) => block)].map(({ bbox }) => bbox),
  ];
  return paragraph => {
    const changed = new Map<WordRun, WordRun>();
    for (const { runs, bbox } of paleStretches(paragraph)) {
      if (!grounds.some(ground => holdsCentre(ground, bbox))) continue;
      const behind = work.colourBehind(bbox);
      // Where the page shows as light a colour, the text could not be read there either.
      const look = unreadableOnWhite(behind) ? { color: BLACK } : { shading: behind };
      for (const run of runs) changed.set(run, { ...run, ...look });
    }
    if (!changed.size) return paragraph;
    return withLines(paragraph, line => ({ ...line, runs: line.runs.map(run => changed.get(run) ?? run) }));
  };
}

/** One, where all of the paragraph is pale; else each of its pale runs, as in a button's name within a sentence. */
function paleStretches(paragraph: WordParagraph): { runs: WordRun[]; bbox: Box }[] {
  const isPale = ({ color }: WordRun) => unreadableOnWhite(color);
  const runs = runsOf(paragraph);
  if (runs.every(run => isPale(run) || !hasInk(run)))
    return runs.some(isPale) ? [{ runs: runs.filter(isPale), bbox: paragraph.bbox }] : [];
  return paragraph.lines.flatMap(({ runs, baseline }) =>
    runs
      .filter(run => isPale(run) && hasInk(run))
      .map(run => ({ runs: [run], bbox: [run.x0, baseline - CAPITAL * run.size, run.x1, baseline] as Box })),
  );
}
