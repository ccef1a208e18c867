// Tells a page's ground from its drawings: art that covers half of the page or runs off it lies behind the text, which stays
// text.
import type { Box, WordLine, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';
import { boxAround, height, holds, holdsCentre, isEmpty, meet, width } from '../../base/boxes';
import { BLACK, colourGap, isWhite, sameColour, unreadableOnWhite } from '../../base/colours';
import { area, expand, intersect } from '../../base/geometry';
import { groupBy } from '../../base/groups';
import { Grid } from '../../base/Grid';
import { best, isNear } from '../../base/numbers';
import type { Drawing, Fill, Rule, Shape } from '../../drawn/drawing';
import { ruleAlong, ruleBox } from '../../drawn/sortPath';
import { standLevel } from '../measures/rows';
import { CAPITAL, LETTER_OR_DIGIT, lineText } from '../measures/texts';
import type { LayoutTools, PagePrimitives } from '../scan/primitives';
import { isBar, regionsAround } from './drawings';
import { joinFills } from './joinFills';
import { lineSize } from './paragraphs/lineMeasures';

/** In points. */
const EDGE = 1;
const COVERING = 0.5;
/** In points. Word allows ornaments up to 31 points wide. */
const LARGEST_TILE = 40;
const FEWEST_TILES = 20;
/** In points. */
const WIDEST_SHADOW = 20;
const OUTLINE = 0.5;
/** In points. */
const LONGEST_STROKE = 20;
/** Of its line's height, with the blur around two lines of a title. */
const HIGHEST_SHADOW = 4;
const FEWEST_LETTERS = 3;
/** Of 1: on such a ground, nobody could read the text. */
const ALIKE = 0.2;
/** In text sizes: how far it may have slipped from the text. */
const BESIDE = 0.3;
/** Of each channel. */
const PALEST = 0.6;

interface PartedDrawing extends Pick<Drawing, 'rules' | 'fills' | 'shapes' | 'pictures'> {
  ground: WordPicture[];
}

/** The line along a coloured side of the page. A level one is a separator. */
export const isSideLine = ({ vertical, y0, y1 }: Rule, page: Box) => vertical && y1 - y0 >= COVERING * height(page);

const lengthOf = ({ x0, y0, x1, y1 }: Rule) => x1 - x0 + (y1 - y0);

/** Of a drawn letter. */
export const isStroke = (rule: Rule) => lengthOf(rule) <= LONGEST_STROKE;

/**
 * What lies behind all else, and the drawing without it. Pictures without white panels on them need no painting: they are
 * answered as they are.
 */
export function partGround(primitives: PagePrimitives, { renderGround }: LayoutTools): PartedDrawing {
  const { rules, shapes, pictures, panels } = primitives;
  const page: Box = [0, 0, primitives.width, primitives.height];
  const all = joinFills(primitives.fills);
  const lines = primitives.paragraphs.flatMap(paragraph => paragraph.lines);
  const rows = all.filter(fill => isTableRow(fill, all, lines));
  const fills = all.filter(fill => !rows.includes(fill));

  function isLarge(box: Box): boolean {
    const [left, top, right, bottom] = intersect(box, page);
    const touchesEdge = left <= EDGE || top <= EDGE || right >= page[2] - EDGE || bottom >= page[3] - EDGE;
    return touchesEdge || area([left, top, right, bottom]) >= COVERING * area(page);
  }
  const isShown = (box: Box) => !isEmpty(intersect(box, page));
  const isAlongSide = (rule: Rule) => isSideLine(rule, page) && isLarge(ruleBox(rule));
  const large = [...fills.map(({ rect }) => rect), ...shapes.map(({ bbox }) => bbox)].filter(box => isShown(box) && isLarge(box));
  // Rings in a corner belong together, though only the outer ones reach the edge.
  const corners = large.filter(box => area(intersect(box, page)) < COVERING * area(page));
  const loose = shapes.map(({ bbox }) => bbox).filter(box => !isLarge(box) && corners.some(corner => holds(corner, box, 0)));
  const tiles = tilesOfFrame(pictures, page);
  const strokes = rules.filter(rule => isStroke(rule) && loose.some(shape => meet(shape, ruleBox(rule), lengthOf(rule))));
  const art = [...loose, ...strokes.map(ruleBox), ...tiles, ...artBehindText(primitives, isLarge)];
  const isGround = (box: Box) => isShown(box) && (isLarge(box) || art.some(other => holds(other, box)));

  const behind = pictures.filter(({ bbox }) => isLarge(bbox) || tiles.includes(bbox));
  // The numbers beside a page's lines are text, which would not be painted again.
  const [numbers, painted] = [behind.filter(({ drawing }) => drawing), behind.filter(({ drawing }) => !drawing)];
  const isOnPicture = (panel: Box) => !holds(panel, page, 1) && painted.some(({ bbox }) => meet(bbox, panel));
  const whole = () => intersect(boxAround([...[...large, ...art].map(bbox => ({ bbox })), ...painted]), page);
  const ground =
    large.length || tiles.length || panels.some(isOnPicture) ? [renderGround(whole(), isGround), ...numbers] : behind;
  return {
    ground: ground.map(picture => ({ ...picture, behind: true })),
    pictures: pictures.filter(picture => !behind.includes(picture)),
    fills: [...rows, ...fills.filter(({ rect }) => isShown(rect) && !isGround(rect))],
    shapes: shapes.filter(({ bbox }) => isShown(bbox) && !isGround(bbox)),
    rules: large.length ? rules.filter(rule => !isAlongSide(rule) && !strokes.includes(rule)) : rules,
  };
}

/** Pale art that runs off the page, as a plant behind the end of a menu. All of its pieces have one colour. */
function artBehindText({ shapes, paragraphs }: PagePrimitives, isLarge: (box: Box) => boolean): Box[] {
  const lines = paragraphs.flatMap(paragraph => paragraph.lines);
  const pale = shapes.filter(({ color }) => color?.every(channel => channel >= PALEST));
  if (!pale.some(({ bbox }) => isLarge(bbox))) return [];
  return groupBy(pale, ({ color }) => String(color)).flatMap(pieces => {
    const boxes = pieces.map(({ bbox }) => bbox);
    const art = regionsAround(boxes, { rules: [], taken: new Set() });
    const behind = art.filter(region => isLarge(region) && lines.some(({ bbox }) => holdsCentre(region, bbox)));
    return boxes.filter(box => behind.some(region => holds(region, box)));
  });
}

/** Word paints the ornament around a page piece by piece. */
function tilesOfFrame(pictures: WordPicture[], page: Box): Box[] {
  const small = pictures.map(({ bbox }) => bbox).filter(box => Math.max(width(box), height(box)) <= LARGEST_TILE);
  if (small.length < FEWEST_TILES) return [];
  const frames = regionsAround(small, { rules: [], taken: new Set() }).filter(box => area(box) >= COVERING * area(page));
  return small.filter(tile => frames.some(frame => holds(frame, tile) && !holds(expand(frame, -EDGE), tile)));
}

/** A bar as wide as its neighbour, with several texts in one line: as ground it would stay where its text may move. */
function isTableRow(fill: Fill, fills: Fill[], lines: WordLine[]): boolean {
  const [left, , right] = fill.rect;
  const high = height(fill.rect);
  // The band at the head of a page may be as high as the one at its foot.
  const isNextRow = ({ rect }: Fill) =>
    isNear(rect[0], left, 1) &&
    isNear(rect[2], right, 1) &&
    isNear(height(rect), high, 0.4 * high) &&
    meet(rect, fill.rect, 2 * high);
  if (!fills.some(other => other !== fill && isNextRow(other))) return false;
  const held = lines.filter(({ bbox }) => holdsCentre(fill.rect, bbox));
  return held.some(line => held.some(other => other !== line && standLevel(other.baseline, line.baseline, lineSize(line))));
}

/** Without what nobody sees, and with what shows only by its shadow. */
export function drawingAsSeen(
  primitives: PagePrimitives,
  tools: LayoutTools,
): Pick<Drawing, 'rules' | 'fills' | 'shapes' | 'pictures'> {
  // Of a band in many colours, white art upon it may be the commonest. The band stays a drawing.
  const bands = shadedBands(primitives).filter(({ bbox }) => !isWhite(tools.colourBehind(bbox)));
  const letters = lettersDrawnAgain(primitives);
  const shaded = bands.map(({ bbox }): Fill => ({ rect: bbox, color: BLACK, isMasked: true }));
  const own = primitives.fills.filter(({ rect }) => !letters.some(({ bbox }) => holds(bbox, rect)));
  const fills = withoutUnseenFills(withoutFadedFills([...shaded, ...own], tools));
  const rules = withoutEdgesOfStripes([...primitives.rules, ...cardOutlines(primitives)], fills);
  const shapes = primitives.shapes.filter(shape => !bands.includes(shape) && !letters.includes(shape));
  return { rules, fills, shapes, pictures: withoutShadows(primitives) };
}

/** Some programs draw words as text and once more as a shape. On any other in nearly their colour, nobody could read them. */
export function lettersDrawnAgain({ shapes, paragraphs }: PagePrimitives): Shape[] {
  function drawsOver({ bbox, color }: Shape, { lines }: WordParagraph): boolean {
    const drawn = lines.flatMap(({ baseline, runs }) =>
      runs.flatMap(run => {
        const middle = baseline - (CAPITAL / 2) * run.size;
        if (!run.xs || middle < bbox[1] || middle > bbox[3] || colourGap(run.color, color!) > ALIKE) return [];
        return run.xs.filter((x, at) => x >= bbox[0] - EDGE && x < bbox[2] && LETTER_OR_DIGIT.test(run.text[at]!));
      }),
    );
    return drawn.length >= FEWEST_LETTERS;
  }
  const near = new Grid<WordParagraph>(64);
  for (const paragraph of paragraphs) near.add(paragraph.bbox, paragraph);
  return shapes.filter(
    shape =>
      shape.color &&
      near
        .near(shape.bbox)
        .some(paragraph => holds(paragraph.bbox, shape.bbox, BESIDE * paragraph.size) && drawsOver(shape, paragraph)),
  );
}

/** A band along a title is its ground, be its colours ever so many. The bars of a chart are as long as their figures say. */
function shadedBands({ shapes, paragraphs, width: across, height: down }: PagePrimitives): Shape[] {
  const shaded = shapes.filter(({ isShadedBox, bbox }) => isShadedBox && area(bbox) < COVERING * across * down);
  const bars = shaded.map(({ bbox }): Fill => ({ rect: bbox, color: BLACK }));
  const lines = shaded.length ? paragraphs.flatMap(paragraph => paragraph.lines) : [];
  return shaded.filter(({ bbox }, index) => {
    const isTitle = (line: WordLine) => holdsCentre(bbox, line.bbox) && /\p{L}{3}/u.test(lineText(line));
    return lines.some(isTitle) && !isBar(bars[index]!, bars);
  });
}

/** What is painted through a soft mask gets the colour that the page shows there. The shadow around a white card shows none. */
function withoutFadedFills(fills: Fill[], { colourBehind }: LayoutTools): Fill[] {
  const seen = fills.map(fill => (fill.isMasked ? { ...fill, color: colourBehind(fill.rect) } : fill));
  return seen.filter(({ isMasked, color }) => !isMasked || !isWhite(color));
}

/** On a black page, office programs paint the ground of each of a table's cells black once more. */
function withoutUnseenFills(fills: Fill[]): Fill[] {
  const seen = new Grid<{ fill: Fill; index: number }>(64);
  return fills.filter((fill, index) => {
    const { rect, color } = fill;
    const under = seen.near(rect).filter(other => meet(other.fill.rect, rect, -EDGE));
    const below = best(under, other => other.index)?.fill;
    const isSeen = !below || !holds(below.rect, rect) || !sameColour(below.color, color);
    if (isSeen) seen.add(rect, { fill, index });
    return isSeen;
  });
}

/** A white card on white paper shows only by its shadow, which Word's tables don't have. */
function cardOutlines({ fills, panels }: PagePrimitives): Rule[] {
  const isShadowOf = (card: Box, { isMasked, rect }: Fill) =>
    isMasked === true && holds(rect, card) && holds(expand(card, WIDEST_SHADOW), rect);
  return panels.flatMap(card => {
    const shadow = fills.find(fill => isShadowOf(card, fill));
    const [left, top, right, bottom] = card;
    const sides: Box[] = [
      [left, top, right, top],
      [left, bottom, right, bottom],
      [left, top, left, bottom],
      [right, top, right, bottom],
    ];
    return shadow ? sides.map(side => ruleAlong(side, OUTLINE, shadow.color)) : [];
  });
}

/** The lines in its own colour around a table's tinted row aren't seen, and would make a table of each such row. */
function withoutEdgesOfStripes(rules: Rule[], fills: Fill[]): Rule[] {
  const tints = fills.filter(({ color }) => unreadableOnWhite(color));
  const stripes = groupBy(tints, ({ rect: [left, , right] }) => `${Math.round(left)} ${Math.round(right)}`)
    .filter(alike => alike.length > 1)
    .flat();
  if (!stripes.length) return rules;
  const isUnseenOn = (rule: Rule, { rect, color }: Fill) => sameColour(rule.color, color) && holds(rect, ruleBox(rule), EDGE);
  // Others at its sides make it a row of cells.
  const isCell = (stripe: Fill) =>
    rules.some(rule => rule.vertical && meet(ruleBox(rule), stripe.rect, EDGE) && !isUnseenOn(rule, stripe));
  const rows = stripes.filter(stripe => !isCell(stripe));
  return rules.filter(rule => !rows.some(row => isUnseenOn(rule, row)));
}

/** A nearly clear picture on a line of text is that text's shadow, or a watermark, which is far higher, or ends elsewhere than several lines. */
function withoutShadows({ pictures, paragraphs }: PagePrimitives): WordPicture[] {
  const lines = paragraphs.flatMap(paragraph => paragraph.lines);
  function isOfAllLines(shadow: Box): boolean {
    const under = lines.filter(({ bbox }) => meet(bbox, shadow));
    return under.length > 0 && boxAround(under).every((edge, side) => isNear(edge, shadow[side]!, lineSize(under[0]!)));
  }
  const isShadow = ({ faint, bbox }: WordPicture) =>
    faint === true &&
    (isOfAllLines(bbox) ||
      lines.some(
        line =>
          height(bbox) <= HIGHEST_SHADOW * height(line.bbox) &&
          meet(line.bbox, [bbox[0], (bbox[1] + bbox[3]) / 2 - 1, bbox[2], (bbox[1] + bbox[3]) / 2 + 1]),
      ));
  return pictures.filter(picture => !isShadow(picture));
}
