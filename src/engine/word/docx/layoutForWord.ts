// Chooses how a page is laid out: so that its text flows, or, where Word would tear a form apart that way, line by line in its place.
import type { Box, PageLayout, WordBlock, WordLine, WordParagraph, WordTable } from '../../../shared/word/pageLayout';
import { height, holds, holdsCentre, meet, middleX } from '../../base/boxes';
import { groupBy } from '../../base/groups';
import { best, sum } from '../../base/numbers';
import { isRunningText } from '../layout/arrange';
import { layoutInPlace } from '../layout/layoutInPlace';
import { layoutPage } from '../layout/layoutPage';
import { linesIn } from '../layout/pageWork';
import { wordsOf } from '../layout/paragraphs/runCuts';
import { blocksOf, paragraphsInCells, paragraphsOf, picturesIn } from '../measures/blocks';
import { inkCount, isFigure, lineText, paragraphText, wordsIn } from '../measures/texts';
import type { LayoutTools, PagePrimitives } from '../scan/primitives';
import { linesBelowPlace, overflowOf, withMovedLinesTold } from './movedLines';

/** Of a page's letters. */
const MOST_RUNNING = 2 / 3;
/** Of a page's letters, in running text and plain tables: beside more, the words in its pictures are labels of charts. */
const LEAST_PLAIN = 1 / 4;
/** Of a page's lines, and how many at least: one may be misread in a letter. */
const [MOST_UNTRUE, FEWEST_UNTRUE] = [0.04, 2];
/** On a page: fewer are a title, or a chart with its labels. */
const FEWEST_LINES = 12;
/** In words: also the ingredients of a dish. */
const LONGEST_LABEL = 15;
/** Signs, and lines of a table. */
const FEWEST_LOST = 3;
const FEWEST_BLANKS = 3;
/** Lines: the white cells of a table hold fewer. */
const FEWEST_ON_CARD = 4;
/** On a page: more are the labels and boxes of a form, row by row. */
const MOST_TABLES = 12;
/** The marks along the axes of two charts are fewer rows. */
const [FEWEST_ROWS, FEWEST_FIGURES] = [5, 4];
/** To fill in: a page with so many is there for nothing else, and each must stay beside its label. */
const FIELDS_OF_FORM = 20;
/** Drawn, to write on. They would come to stand beside other labels. */
const LINES_OF_FORM = 15;
/** In points. */
const LEAST_OVERLAP = 3;
/** In points. A menu may fill its page to the edge: where Word sets one line a little longer, the last one would stand alone. */
const LEAST_FOOT = 6;
const LARGEST_SIGN = 24;
const PAGE_NUMBER = /^\W*\d{1,4}\W*$/;

export function layoutForWord(primitives: PagePrimitives, index: number, tools: LayoutTools): PageLayout {
  const isFilledIn = primitives.fieldCount >= FIELDS_OF_FORM || isTickedByHand(primitives);
  const fixed = (isFilledIn || areFacingPages(primitives)) && layoutInPlace(primitives, index, tools);
  if (fixed) return fixed;
  const page = withMovedLinesTold(layoutPage(primitives, index, tools));
  if (page.scanned || page.recognised) return page;
  // A form may be as dense as a drawing, but its text is there to be changed.
  const isPicture = primitives.fields.length >= FEWEST_BLANKS && paragraphsOf(page).every(({ field }) => field);
  const letters = lettersIn(primitives.paragraphs);
  const running = lettersIn(paragraphsOf(page).filter(isText));
  // Of an article with a table of facts beside it, most is text that people want to change.
  const isArticle = running > MOST_RUNNING * letters;
  const isLinedForm = paragraphsOf(page).filter(({ rule }) => rule).length >= LINES_OF_FORM;
  const isTornForm = !isArticle && (isLinedForm || isTorn(page, primitives.fieldCount));
  if (isPicture || isTornForm || hasDrawnTable(page, primitives)) return layoutInPlace(primitives, index, tools) ?? page;

  const ruled = lettersIn(blocksOf(page).filter(isGrid).flatMap(paragraphsInCells));
  const isOnArt = (page.ground ?? []).some(({ drawing }) => !drawing);
  const isDesigned = running + ruled <= LEAST_PLAIN * letters || isOnArt;
  const foot = isDesigned ? LEAST_FOOT : 0;
  const isList = running <= LEAST_PLAIN * letters;
  const isOffGround = leavesGround(page, primitives);
  if (!isOffGround && !hasTornFigure(page) && (isArticle || !fallsApart(page, { isDesigned, isList, foot }))) return page;
  // Nobody knows how wide Word sets Arabic and Hebrew: in their places, such lines may reach over those beside them. Where the page is
  // drawn around its text, as in many a résumé, they would stand on something else if they flowed.
  if (!isOnArt && primitives.paragraphs.some(text => isRunningText(text) && text.lines.some(({ rtl }) => rtl))) return page;
  const inPlace = layoutInPlace(primitives, index, tools);
  return inPlace && (isOffGround || readsBetter(inPlace, page, foot)) ? inPlace : page;
}

/**
 * Two pages of a booklet on one sheet, each with its number at its foot. In Word's columns, half of a recipe would come to stand behind
 * the next one's title as soon as it needed a line more.
 */
function areFacingPages({ paragraphs, width, height }: PagePrimitives): boolean {
  const [fold, lines] = [width / 2, linesIn(paragraphs)];
  if (width < height || lines.some(({ bbox: [left, , right] }) => left < fold && right > fold)) return false;
  return [true, false].every(isLeft => {
    const page = lines.filter(({ bbox }) => middleX(bbox) < fold === isLeft);
    const foot = best(page, ({ baseline }) => baseline);
    return foot && PAGE_NUMBER.test(lineText(foot)) && page.every(line => line === foot || line.baseline < foot.bbox[1]);
  });
}

/** The white cards of a newsletter stay where they are, as parts of its picture, and so must what is written on them. */
function leavesGround(page: PageLayout, { panels, width, height }: PagePrimitives): boolean {
  const { ground = [], overlays = [] } = page;
  const art = [...ground, ...overlays.filter(({ behind }) => behind)].filter(({ drawing }) => !drawing);
  const cards = panels.filter(card => !holds(card, [0, 0, width, height], 1) && art.some(({ bbox }) => meet(bbox, card)));
  return cards.length > 0 && linesBelowPlace(page, cards).some(lines => lines >= FEWEST_ON_CARD);
}

/** Also the short paragraphs of a report or a letter. */
const isText = (paragraph: WordParagraph) =>
  isRunningText(paragraph) || (paragraph.lines.length > 1 && wordsIn(paragraph) > LONGEST_LABEL);

/** Words that only a picture shows are still read as they were. */
function readsBetter(one: PageLayout, other: PageLayout, foot: number): boolean {
  const [faults, others] = [one, other].map(page => {
    const { readOtherwise = 0, lostDrawings = 0 } = page;
    return readOtherwise + lostDrawings + (overflowOf(page) > -foot ? 1 : 0);
  }) as [number, number];
  return faults < others || (faults === others && (one.linesInPictures ?? 0) < (other.linesInPictures ?? 0));
}

/** Which has lost lines, and whose words stand elsewhere: also in an article, nobody would understand it. */
const hasTornFigure = ({ lostDrawings = 0, readOtherwise = 0, unreadTexts = 0 }: PageLayout) =>
  lostDrawings >= FEWEST_LOST && readOtherwise + unreadTexts > 0;

/** As menus, posters, leaflets and the like do, whose text has its sense only in its place. */
function fallsApart(
  page: PageLayout,
  { isDesigned, isList, foot }: { isDesigned: boolean; isList: boolean; foot: number },
): boolean {
  const { readOtherwise = 0, lostDrawings = 0, linesInPictures = 0 } = page;
  const untrue = readOtherwise + lostDrawings + (isDesigned ? linesInPictures : 0);
  const lines = linesIn(paragraphsOf(page)).length + linesInPictures;
  // Where hardly any text runs on, each line may as well keep its place. Only a drawn table is none then, so more must be wrong with it.
  const fewest = isDesigned || isForm(page) ? FEWEST_UNTRUE : FEWEST_LOST;
  const isMuch = (isList && readOtherwise >= fewest) || untrue >= Math.max(FEWEST_UNTRUE, MOST_UNTRUE * lines);
  return lines >= FEWEST_LINES && (isMuch || lostDrawings >= FEWEST_LOST || overflowOf(page) > -foot);
}

/** Where its text moved, the tick would stand at another box. */
function isTickedByHand({ comments, paragraphs }: PagePrimitives): boolean {
  if (!comments.length) return false;
  const boxes = linesIn(paragraphs).flatMap(({ runs, bbox: [, top, , bottom] }) =>
    runs
      .flatMap(wordsOf)
      .filter(({ text }) => /^[☐□▢❏❑❒○]/.test(text))
      .map(({ x0 }): Box => [x0, top, x0 + bottom - top, bottom]),
  );
  return comments.some(({ bbox }) => boxes.some(box => holdsCentre(bbox, box)));
}

const lettersIn = (paragraphs: WordParagraph[]) => sum(paragraphs.map(paragraph => inkCount(paragraphText(paragraph))));

/** Tables that overlap can't in Word: the boxes of one would stand below the text that belongs in them. */
function isTorn(page: PageLayout, fieldCount: number): boolean {
  const grids = blocksOf(page).filter(isGrid);
  const overlap = (a: WordTable, index: number) => grids.slice(index + 1).some(b => meet(a.bbox, b.bbox, -LEAST_OVERLAP));
  // A leaflet has lines and drawings, too.
  const isToFillIn = fieldCount > 0 || boxesToTick(page) > 0;
  const isOfTables = grids.length > 0 && blocksOf(page).filter(({ type }) => type === 'table').length >= MOST_TABLES;
  return (
    isOfTables ||
    grids.some(overlap) ||
    (isForm(page) && ((isToFillIn && isDrawnOver(page)) || losesDrawings(page) || overflowOf(page) > 0))
  );
}

/** A drawing between the questions of a form holds some of them as well, and comes to lie over others. */
function isDrawnOver(page: PageLayout): boolean {
  const drawn = (page.overlays ?? []).filter(({ drawing, behind, bbox }) => drawing && behind && height(bbox) > LARGEST_SIGN);
  return paragraphsOf(page).some(({ lines }) =>
    lines.some(line => drawn.some(({ bbox }) => meet(bbox, line.bbox, -LEAST_OVERLAP))),
  );
}

/** Arrows and braces among its rows make a drawing of a timetable, whose times are there to be changed. */
function hasDrawnTable(page: PageLayout, { paragraphs }: PagePrimitives): boolean {
  const drawings = [...picturesIn(blocksOf(page)), ...(page.overlays ?? [])].filter(({ drawing }) => drawing);
  if (!drawings.length) return false;
  const figuresIn = (line: WordLine) => lineText(line).split(/\s+/).filter(isFigure).length;
  const isDrawn = ({ bbox }: WordLine) => drawings.some(drawing => holdsCentre(drawing.bbox, bbox));
  const level = groupBy(linesIn(paragraphs).filter(isDrawn), ({ baseline }) => Math.round(baseline));
  const rows = level.filter(row => sum(row.map(figuresIn)) >= FEWEST_FIGURES);
  return rows.length >= FEWEST_ROWS && !paragraphs.some(text => isRunningText(text) && !text.lines.some(figuresIn));
}

/** Such as short lines to write on, between the parts of a date. */
const losesDrawings = ({ lostDrawings = 0 }: PageLayout) => lostDrawings > 0;

/** By its boxes to tick, and its lines to write on. */
function isForm(page: PageLayout): boolean {
  return boxesToTick(page) + paragraphsOf(page).filter(({ rule }) => rule).length >= FEWEST_BLANKS;
}

const boxesToTick = (page: PageLayout) =>
  sum(paragraphsOf(page).map(paragraph => paragraphText(paragraph).match(/[☐☒○◉]/g)?.length ?? 0));

const isGrid = (block: WordBlock): block is WordTable => block.type === 'table' && block.ruled;
