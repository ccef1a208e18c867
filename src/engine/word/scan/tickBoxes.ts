// Turns the small squares that a form has beside its texts, printed or to be clicked, into signs of that text.
import type { Box, Colour, WordParagraph } from '../../../shared/word/pageLayout';
import { Grid } from '../../base/Grid';
import { height, holds, holdsCentre, meet, middleX, middleY, overlapY, width } from '../../base/boxes';
import { colourGap } from '../../base/colours';
import { expand, transformRect } from '../../base/geometry';
import { groupBy } from '../../base/groups';
import { isNear, best } from '../../base/numbers';
import type { Glyph, PageModel, TextRun } from '../../content/model';
import type { Drawing, Rule } from '../../drawn/drawing';
import { ruleBox } from '../../drawn/sortPath';
import { BULLET_REACH } from '../../paragraphs/dividers';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { isLetter, type PlacedRun } from '../../paragraphs/runs';
import { LETTER_OR_DIGIT, paragraphText } from '../measures/texts';
import { HIGHEST_IN_LINE, letteredRuns, writeDrawnLetters, type DrawnLetters } from './drawnLetters';

const [EMPTY, TICKED] = ['☐', '☒'] as const;
/** Where only one of several may be chosen. */
const [OPEN, CHOSEN] = ['○', '◉'] as const;
/** In points. */
const [SMALLEST, LARGEST] = [4, 20];
/** In text sizes: a smaller square is a bullet. */
const LOWEST = 0.5;
/** In heights of a box, to the words above or below it. Further away lie the corners of a QR code, and parts of drawings. */
const FARTHEST = 2;
const WHITE: Colour = [1, 1, 1];
/** From white. */
const DARK = 0.5;
/** Of a box: a larger fill is its ground. */
const LARGEST_DOT = 0.75;

interface TickBox {
  rect: Box;
  /** The one to click, which tells its state. */
  field?: WordParagraph;
  isRound?: boolean;
}

/**
 * Adds the signs to the model, whose forms must be dissolved, and takes the squares out of the drawing. Answers the fields
 * without those that are now signs, and the places of all boxes that signs stand for.
 */
export function tickBoxesToText(
  model: PageModel,
  drawing: Drawing,
  fields: WordParagraph[],
  framed: Box[],
): { fields: WordParagraph[]; tickBoxes: Box[] } {
  const dots = [...drawing.fills.map(({ rect }) => rect), ...drawing.shapes.flatMap(({ bbox, color }) => (color ? [bbox] : []))];
  const hasDot = (box: Box) => dots.some(dot => isDotIn(box, dot));
  const drawn = closedSquares(drawing.rules).filter(
    square => !drawing.fills.some(({ rect }) => holdsCentre(square, rect, 1) && !isDotIn(square, rect)),
  );
  // Browsers fill a ticked box with colour.
  const filled = drawing.fills
    .map(({ rect }) => rect)
    .filter(rect => isSquare(rect) && drawing.ticks.some(tick => holds(rect, tick)));
  // Others are drawn as a coloured square with a white one on it.
  const isHollow = (rect: Box) =>
    drawing.panels.some(panel => holds(rect, panel) && !isDotIn(rect, panel) && width(panel) < width(rect));
  const hollow = drawing.fills.map(({ rect }) => rect).filter(rect => isSquare(rect) && isHollow(rect));
  // Forms also show a choice as a box that is dark all over, beside those that are empty.
  const dark = [
    ...drawing.fills.map(({ rect, color }) => ({ box: rect, color })),
    ...drawing.shapes.map(({ bbox, color }) => ({ box: bbox, color })),
  ].flatMap(({ box, color }) => (color && isSquare(box) && colourGap(color, WHITE) > DARK ? [box] : []));
  const isDark = (rect: Box) =>
    !isHollow(rect) && dark.some(box => isNear(width(box), width(rect), 2) && holdsCentre(rect, box) && holdsCentre(box, rect));
  const isBesideEmpty = (rect: Box) =>
    drawn.some(other => isNear(width(other), width(rect), 1.5) && isNear(middleY(other), middleY(rect), 2));
  const full = drawing.fills.map(({ rect }) => rect).filter(rect => isSquare(rect) && isDark(rect) && isBesideEmpty(rect));
  const squares = outermost([...drawn, ...filled, ...hollow, ...full]);
  // Squares that touch are the places of single letters, or a grid.
  const places = new Grid<Box>(LARGEST);
  for (const square of squares) places.add(square, square);
  const single = squares.filter(square =>
    places.near(expand(square, 1.5)).every(other => other === square || !meet(other, square, 1.5)),
  );
  const isFree = (box: Box) => !fields.some(({ bbox }) => meet(bbox, box));
  const rounds = drawing.circles.filter(circle => isSquare(circle) && isFree(circle) && standsAlone(circle, drawing));
  const toClick = fields.filter(
    field => isTickField(field) && !squares.some(square => meet(square, field.bbox) && !single.includes(square)),
  );
  const boxes: TickBox[] = [
    ...single.filter(square => isFree(square) && standsAlone(square, drawing)).map(rect => ({ rect })),
    ...rounds.map(rect => ({ rect, isRound: true })),
    ...toClick.map(field => ({ rect: single.find(square => holdsCentre(square, field.bbox)) ?? squareIn(field.bbox), field })),
  ];
  if (!boxes.length) return { fields, tickBoxes: [] };

  const { userToLayout } = layoutBasis(model);
  const placesOf = ({ glyphs }: TextRun, isWanted: (glyph: Glyph) => boolean) =>
    glyphs.filter(isWanted).map(({ bbox }) => transformRect(bbox, userToLayout));
  const runs = letteredRuns(model).map(run => ({ run, letters: placesOf(run.run, isLetter) }));
  const written = new Set<WordParagraph>();
  const isTicked = (rect: Box) => hasDot(rect) || isDark(rect) || drawing.shapes.some(({ bbox }) => holds(expand(rect, 3), bbox));
  const signOf = ({ rect, isRound }: TickBox) =>
    isRound ? (hasDot(rect) || isDark(rect) ? CHOSEN : OPEN) : isTicked(rect) ? TICKED : EMPTY;
  /** Where its words stand above or below it, as in the columns of a checklist. One alone of its size is part of a drawing. */
  function apartFromWords(rect: Box): DrawnLetters[] {
    const isAlike = (other: Box) =>
      other !== rect && isNear(width(other), width(rect), 1) && (isNear(other[1], rect[1], 1) || isNear(other[0], rect[0], 1));
    const fitting = runs.filter(({ run }) => isAsHigh(rect, run)).map(({ run }) => run);
    const distanceTo = ({ baseline, left, right }: PlacedRun) =>
      Math.hypot(baseline - middleY(rect), Math.max(0, left - rect[2], rect[0] - right));
    const neighbour = best(fitting, run => -distanceTo(run));
    if (!neighbour || distanceTo(neighbour) > FARTHEST * height(rect)) return [];
    if (!single.some(isAlike)) return [];
    return [{ rect, text: isTicked(rect) ? TICKED : EMPTY, baseline: rect[3], neighbour }];
  }
  const isOnWord = (rect: Box) =>
    runs.some(({ run }) => placesOf(run.run, ({ unicode }) => LETTER_OR_DIGIT.test(unicode)).some(box => holdsCentre(rect, box)));
  const signs = boxes.flatMap((box): DrawnLetters[] => {
    const { rect, field, isRound } = box;
    const isBeside = (letter: Box, size: number) =>
      Math.max(letter[0] - rect[2], rect[0] - letter[2]) <= BULLET_REACH * size && overlapY(letter, rect) > 0;
    const level = runs.filter(({ run, letters }) => fits(rect, run) && letters.some(letter => isBeside(letter, run.size)));
    const isEmpty = !runs.some(({ letters }) => letters.some(letter => holdsCentre(rect, letter)));
    const next = level.find(({ run }) => run.left > rect[0]) ?? level[0];
    if (!isEmpty) {
      // Nothing but the letter is seen that it lies on.
      if (field && paragraphText(field) === EMPTY && isOnWord(rect)) written.add(field);
      return [];
    }
    if (!next) return field || isRound ? [] : apartFromWords(rect);
    if (field) written.add(field);
    const text = field ? paragraphText(field) : signOf(box);
    return [{ rect, text, baseline: next.run.baseline, neighbour: next.run }];
  });

  // The sign of a field that stands alone shows its box as well.
  const isLeft = ({ field }: TickBox) => field && !written.has(field);
  const shown = [...signs, ...boxes.filter(isLeft)].map(({ rect }) => {
    const frame = framed.find(box => holdsCentre(box, rect));
    return frame ? squareIn(frame) : rect;
  });
  const isPartOf = (box: Box) => shown.some(rect => holds(expand(rect, 3), box));
  drawing.rules = drawing.rules.filter(rule => !isPartOf([rule.x0, rule.y0, rule.x1, rule.y1]));
  drawing.shapes = drawing.shapes.filter(({ bbox }) => !isPartOf(bbox));
  drawing.fills = drawing.fills.filter(({ rect }) => !isPartOf(rect));
  writeDrawnLetters(model, signs);
  return { fields: fields.filter(field => !written.has(field)), tickBoxes: shown };
}

/** A field may draw a box of its own into the printed one, and that with two edges. */
function outermost(squares: Box[]): Box[] {
  const places = new Grid<Box>(LARGEST);
  for (const square of squares) places.add(square, square);
  const isAround = (other: Box, square: Box) =>
    isNear(middleX(other), middleX(square), 1) &&
    isNear(middleY(other), middleY(square), 1) &&
    (width(other) - width(square) || squares.indexOf(square) - squares.indexOf(other)) > 0;
  return squares.filter(square => !places.near(square).some(other => isAround(other, square)));
}

function isTickField(field: WordParagraph): boolean {
  const text = paragraphText(field);
  return text === EMPTY || text === TICKED;
}

/** The field may be wider than the box that it shows. */
function squareIn(box: Box): Box {
  const half = Math.min(width(box), height(box)) / 2;
  return [middleX(box) - half, middleY(box) - half, middleX(box) + half, middleY(box) + half];
}

const isDotIn = (box: Box, dot: Box) => holds(box, dot) && width(dot) < LARGEST_DOT * width(box);

/** No knot of a drawing, to which lines lead. */
function standsAlone(sign: Box, { rules, shapes }: Drawing): boolean {
  const touches = (box: Box) => meet(box, sign, 0.5) && !holds(expand(sign, 2), box);
  return !rules.some(rule => touches(ruleBox(rule))) && !shapes.some(({ bbox }) => touches(bbox));
}

const isSquare = (rect: Box) =>
  height(rect) >= SMALLEST && height(rect) <= LARGEST && isNear(width(rect), height(rect), 0.2 * height(rect));

const isAsHigh = (rect: Box, { size }: PlacedRun) => height(rect) >= LOWEST * size && height(rect) <= HIGHEST_IN_LINE * size;

function fits(rect: Box, run: PlacedRun): boolean {
  const { baseline, size } = run;
  return isAsHigh(rect, run) && baseline > rect[1] + 0.4 * height(rect) && baseline < rect[3] + 0.4 * size;
}

/** Four rules that end where they meet. */
function closedSquares(rules: Rule[]): Box[] {
  const sides = new Grid<Rule>(LARGEST);
  const boxOfRule = ({ x0, y0, x1, y1 }: Rule): Box => [x0, y0, x1, y1];
  const isSide = ({ x0, y0, x1, y1 }: Rule) => isNear(x1 - x0 + (y1 - y0), (SMALLEST + LARGEST) / 2, (LARGEST - SMALLEST) / 2);
  const all = rules.filter(isSide);
  for (const side of all) sides.add(boxOfRule(side), side);
  const isDrawn = (line: Box) =>
    sides.near(line).some(side => boxOfRule(side).every((edge, index) => isNear(edge, line[index]!, 1)));

  const found = all.flatMap(({ vertical, x0: left, y0: top, y1: bottom }): Box[] => {
    if (!vertical) return [];
    const right = sides
      .near([left, top, left + 1.2 * (bottom - top), bottom])
      .find(
        other => other.vertical && isNear(other.x0 - left, bottom - top, 0.2 * (bottom - top)) && isNear(other.y0, top, 1),
      )?.x0;
    const edges: Box[] = right === undefined ? [] : [top, bottom].map(y => [left, y, right, y]);
    return right !== undefined && edges.every(isDrawn) ? [[left, top, right, bottom]] : [];
  });
  // Some are drawn twice.
  return groupBy(found, square => square.map(Math.round).join()).map(([square]) => square!);
}
