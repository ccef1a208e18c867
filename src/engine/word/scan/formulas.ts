// Finds the formulas that stand by themselves and are more than a line of text: fractions, sums with limits, roots, matrices.
// As text they would fall apart into loose signs in a false order, so they leave as pictures.
import type { PDFPage } from 'mupdf';
import type { Box, Span } from '../../../shared/word/pageLayout';
import { Grid } from '../../base/Grid';
import { boxAround, byLeft, byTop, height, holds, holdsCentre, meet, middleY, overlapX, overlapY, width } from '../../base/boxes';
import { expand, point, transformRect, union, type Matrix } from '../../base/geometry';
import { joinPairs, stretches } from '../../base/groups';
import { best, isNear, largest, smallest } from '../../base/numbers';
import type { ContentObject, PageModel, TextRun } from '../../content/model';
import { seenBox } from '../../content/seenBox';
import type { Drawing, Rule } from '../../drawn/drawing';
import type { FontInfo } from '../../fonts/types';
import { layoutBasis, LEVEL_SLOPE } from '../../paragraphs/layoutBasis';
import { linesOfPage, type Line } from '../../paragraphs/lines';
import { MARK_SIZE } from '../../paragraphs/rows';
import { drawnMatrix, INVISIBLE_MODE, isLetter, placeRun, textRuns } from '../../paragraphs/runs';
import { CAPITAL } from '../measures/texts';
import { partsOf, writeDrawnLetters, type DrawnLetters } from './drawnLetters';
import {
  axisOf,
  choiceAt,
  fractionAt,
  limitsAt,
  NEARBY,
  OPERATOR,
  overlineAt,
  rootAt,
  TOUCHING,
  wideSignAt,
  type Piece,
  type PiecesIn,
} from './formulaSigns';
import { glyphInk } from './glyphInk';

interface Found {
  bbox: Box;
  members: Piece[];
  numbers: Piece[];
  isSetIn: boolean;
  /** In the line of text in which it stands. */
  neighbour?: Piece;
}

export interface Formula {
  bbox: Box;
  /** Where the numbers of its lines stand beside it, which stay text. */
  numbers: Box[];
  /** Other text that reaches into its box. */
  strangers: Box[];
  /** Stands for it in a line of text. */
  letter?: string;
}

/** No text holds them. A page with more formulas has them again, further down. */
const LETTERS = Array.from({ length: 32 }, (_, index) => String.fromCharCode(0xfdd0 + index));

const MATH_FONT = /^([A-Z]{6}\+)?(CM(MI|SY|EX|BSY)|Yhcmex|MS[AB]M|EU[FRSE]|RSFS)|math|^([A-Z]{6}\+)?(r?tx|r?px|nx|z)(sy|mi|ex)/i;
const LARGE_SIGN = /[∑∏∐∫∮⋃⋂⨄⋀⋁⨀⨁⨂⨆√⎛-⎳]/;
const PIECE_OF_BRACKET = /^[⎛-⎳]+$/;
const RELATION = /[=≠<>≤≥≈∼≡→⇒⇔∈]/;
const NAME_OF_FUNCTION =
  /^(arc)?(sin|cos|tan|cot|sec|csc)h?$|^(log|exp|lim|sup|inf|max|min|arg|det|gcd|dim|ker|deg|mod|var|cov|diag|rank|sgn|sign)$/i;
const WORD = /^[("“]?\p{L}{3,}[)”"]?[,.;:]?$/u;
const ITEM_SIGN = /^([•–∗*·◦▪]|\(?(\d{1,3}|[a-z]|[ivx]+)[.)])$/;
const EQUATION_NUMBER = /^[([](\p{L}{1,2}[.\d]?)?\d*([.\-–]\d+)*\p{Ll}?[*'′]*[)\]]$/u;

// In text sizes.
/** How far above or below its letter a mark stands. */
const MARK_REACH = 0.2;
/** No sign within a line of text is so high. */
const TALL = 1.3;
/** Within a formula: two of TeX's wide spaces. */
const WIDEST_GAP = 4.5;
const BEFORE_NUMBER = 0.8;
/** In a line of text, it would part two columns. */
const WIDE_SPACE = 1.5;
/** A formula that stands by itself begins so far behind the margin, unless it fills the column. */
const SET_IN = 1.2;
const WORDS_IN_FORMULA = 2;
const MOST_WORDS = 3;
/** In points: with the room around it. */
const HIGHEST_BAR = 5;
/** From the ink of one row of a table to that of the next is less. */
const NEXT_ROW = 0.9;
/** Two stand one over the other in aligned equations, each with its condition. */
const FEWEST_ENTRIES = 3;
/** Of the height of the lower one. */
const LEAST_SHARED = 0.2;
/** Words that make a line one of running text, which tells how wide its column is. */
const RUNNING_WORDS = 5;

/** Takes them out of the model, whose forms must be dissolved, and out of the drawing. */
export function takeFormulas(page: PDFPage, model: PageModel, drawing: Drawing, pageToLayout: Matrix): Formula[] {
  const runs = textRuns(model).filter(run => run.renderMode !== INVISIBLE_MODE);
  const mathFonts = fontsOfFormulas(model, runs);
  const isMath = ({ fontKey, text }: TextRun) => mathFonts.has(fontKey) || LARGE_SIGN.test(text);
  if (!runs.some(run => isMath(run) || RELATION.test(run.text)) && !mayHoldFractions(runs, drawing)) return [];

  const pieces = piecesOf(page, model, runs, pageToLayout);
  const near = new Grid<Piece>(24);
  for (const piece of pieces) near.add(piece.bbox, piece);
  const piecesIn = (box: Box) => [...new Set(near.near(box))].filter(({ bbox }) => meet(bbox, box));

  const isMathPiece = ({ run, text }: Piece) => isMath(run) || RELATION.test(text);
  const isBracket = ({ run, text, bbox, size }: Piece) =>
    PIECE_OF_BRACKET.test(text) || (isMath(run) && height(bbox) > TALL * size && !OPERATOR.test(text) && !text.includes('√'));
  const brackets = touching(pieces.filter(isBracket).map(({ bbox }) => bbox));
  const fractionOf = new Map(drawing.rules.map(rule => [rule, fractionAt(rule, piecesIn, isMathPiece)]));
  const fractions = [...fractionOf.values()].filter(fraction => fraction !== undefined);
  const seeds = touching(
    [
      ...brackets,
      ...drawing.rules.map(
        rule => fractionOf.get(rule) ?? rootAt(rule, piecesIn) ?? overlineAt(rule, piecesIn, ({ run }) => isMath(run)),
      ),
      ...pieces.map(piece => (isMath(piece.run) && height(piece.bbox) > TALL * piece.size ? piece.bbox : undefined)),
      ...pieces.map(piece => limitsAt(piece, piecesIn) ?? choiceAt(piece, piecesIn) ?? wideSignAt(piece, piecesIn, isMath)),
    ].filter(seed => seed !== undefined),
    fractions,
  );
  // An "=" among words and figures makes no formula.
  const relations = runs.some(isMath) ? pieces.filter(({ text }) => RELATION.test(text)).map(({ bbox }) => bbox) : [];
  const bare = drawing.rules.map(rule => fractionAt(rule, piecesIn, () => true)).filter(seed => seed !== undefined);
  if (!seeds.length && !relations.length && !bare.length) return [];

  const lines = linesOfPage(model, new Map());
  const columnAt = columnsOf(lines, layoutBasis(model).width);
  const walls = drawing.rules.filter(({ vertical }) => vertical);
  const around = (seed: Box) => {
    const column = withWholeRow(columnAt(seed), seed, piecesIn);
    const formula = formulaAround(seed, between(column, seed, walls), piecesIn);
    return formula && !isRowOfTable(formula, piecesIn) ? formula : [];
  };
  const lineOf = new Map(lines.flatMap((line, index) => line.runs.map(run => [run, index])));
  const isPlain = ({ members }: Found) =>
    new Set(members.map(({ run }) => lineOf.get(run))).size === 1 && groupsApart(members, WIDE_SPACE).length === 1;
  const found = [
    ...seeds.flatMap(around),
    ...relations.flatMap(around).filter(one => one.isSetIn && one.members.some(({ run }) => isMath(run)) && !isPlain(one)),
  ];
  const apart = joined([...found, ...bare.flatMap(around).filter(one => isBareFraction(one, piecesIn))]);
  const isLeft = (box: Box) => !apart.some(formula => meet(formula.bbox, box));
  const inText = formulasInText(seeds.filter(isLeft), brackets, drawing.rules, piecesIn).sort(byTop);
  return take([...apart, ...inText], pieces, model, drawing);
}

/** A page may have those of bare digits, and no other sign of a formula. */
function mayHoldFractions(runs: TextRun[], { rules }: Drawing): boolean {
  const sizes = runs.map(({ userSize }) => userSize);
  return rules.some(({ vertical }) => !vertical) && smallest(sizes) <= MARK_SIZE * largest(sizes);
}

/** Within a line of text, only what is drawn above or below it makes a formula more than letters and marks. */
function formulasInText(seeds: Box[], brackets: Box[], rules: Rule[], piecesIn: PiecesIn): Found[] {
  const isWord = ({ text }: Piece) => WORD.test(text) && !NAME_OF_FUNCTION.test(text);
  /** Of roots, each of which is a formula by itself. */
  const isFraction = (above: Box, below: Box) =>
    rules.some(({ vertical, x0, x1, y0: y }) => {
      const isBetween =
        !vertical && y > middleY(above) && y > above[3] - 1 && y < below[1] + 1 && below[1] - above[3] < HIGHEST_BAR;
      return isBetween && [above, below].every(part => x0 < part[0] + 1 && x1 > part[2] - 1);
    });
  /** Brackets belong together with what stands between them. */
  function join(one: Box, other: Box): Box | undefined {
    const whole = union(one, other);
    const areBrackets = [one, other].every(seed => brackets.some(bracket => holds(seed, bracket)));
    const areLevel = areBrackets && overlapY(one, other) > 0.5 * Math.min(height(one), height(other));
    return meet(one, other) ||
      isFraction(one, other) ||
      isFraction(other, one) ||
      (areLevel && width(whole) < 12 * height(whole) && !piecesIn(whole).some(isWord))
      ? whole
      : undefined;
  }
  return joinPairs(seeds, join, 'any order').flatMap(seed => {
    const held = piecesIn(seed).filter(({ bbox }) => holdsCentre(seed, bbox));
    const size = largest(held.map(piece => piece.size));
    const [left, top, right, bottom] = seed;
    const isBehind = ({ bbox }: Piece) => bbox[0] > right - 1 && middleY(bbox) > top && middleY(bbox) < bottom;
    /** The exponent in a numerator may stand above all else. */
    const isOnLetter = (piece: Piece) =>
      held.some(({ bbox }) => {
        const gap = piece.bbox[0] - bbox[2];
        return gap > -1 && gap < TOUCHING * size && overlapY(expand(bbox, MARK_REACH * size), piece.bbox) > 0;
      });
    const marks = piecesIn(expand([left, top, right + TOUCHING * size, bottom], MARK_REACH * size)).filter(
      piece => !held.includes(piece) && piece.size < MARK_SIZE * size && (isBehind(piece) || isOnLetter(piece)),
    );
    const members = [...held, ...marks];
    if (!members.length) return [];
    const bbox = union(seed, boxAround(members));
    const beside = piecesIn([bbox[0] - NEARBY * size, bbox[1], bbox[2] + NEARBY * size, bbox[3]]).filter(
      piece => !members.includes(piece) && piece.size >= MARK_SIZE * size && !LARGE_SIGN.test(piece.text),
    );
    const gapTo = (piece: Piece) => Math.max(piece.bbox[0] - bbox[2], bbox[0] - piece.bbox[2]);
    const neighbour = best(beside, piece => -gapTo(piece) - 5 * Math.abs(axisOf(piece) - middleY(seed)));
    return neighbour ? [{ bbox, members, numbers: [], isSetIn: false, neighbour }] : [];
  });
}

/** But for the fractions of two lines. Where one is a part of the other, they have letters in common. */
function touching(boxes: Box[], fractions: Box[] = []): Box[] {
  const holdsFraction = (box: Box) => fractions.some(fraction => holds(box, fraction));
  const areOfTwoLines = (a: Box, b: Box) => onlyTouch(a, b) && [a, b].every(holdsFraction);
  return joinPairs(boxes, (a, b) => (meet(a, b, 0.5) && !areOfTwoLines(a, b) ? union(a, b) : undefined), 'any order');
}

/** One below the other. */
const onlyTouch = (a: Box, b: Box) => overlapX(a, b) > 0 && overlapY(a, b) < LEAST_SHARED * Math.min(height(a), height(b));

/** A bitmap font has no name, but one for text has words. */
function fontsOfFormulas({ fonts }: PageModel, runs: TextRun[]): Set<string> {
  const withWords = new Set(runs.filter(({ text }) => /\p{Ll}{4}/u.test(text)).map(({ fontKey }) => fontKey));
  const isOfFormulas = ({ key, baseName, subtype }: FontInfo) =>
    subtype === 'Type3' ? !withWords.has(key) : MATH_FONT.test(baseName);
  return new Set([...fonts.values()].filter(isOfFormulas).map(({ key }) => key));
}

function piecesOf(page: PDFPage, model: PageModel, runs: TextRun[], pageToLayout: Matrix): Piece[] {
  const { userToLayout } = layoutBasis(model);
  const inkAt = glyphInk(page, pageToLayout);
  return runs.flatMap(run => {
    const [a, b] = drawnMatrix(run);
    if (Math.abs(b) > LEVEL_SLOPE * Math.abs(a)) return [];
    const placed = run.glyphs.filter(isLetter).map(glyph => {
      const at = point(glyph.origin, userToLayout);
      const [left, , right] = transformRect(glyph.bbox, userToLayout);
      const body: Box = [left, at[1] - CAPITAL * run.userSize, right, at[1]];
      return { glyph, baseline: at[1], bbox: inkAt(at) ?? body };
    });
    const words = stretches(placed, ({ bbox }, word) => bbox[0] - word.at(-1)!.bbox[2] < TOUCHING * run.userSize);
    return words.map((word): Piece => {
      const glyphs = word.map(({ glyph }) => glyph);
      const text = glyphs.map(({ unicode }) => unicode).join('');
      return { run, glyphs, text, bbox: boxAround(word), baseline: word[0]!.baseline, size: run.userSize };
    });
  });
}

/** Answers the edges of the column of running text in which a box stands. */
function columnsOf(lines: Line[], page: number): (box: Box) => [left: number, right: number] {
  const running = lines.filter(({ text }) => (text.match(/\p{L}{2,}/gu) ?? []).length >= RUNNING_WORDS);
  return seed => {
    const distanceTo = (box: Box) => Math.abs(middleY(box) - middleY(seed));
    const nearest = running
      .map(({ box }) => box)
      .filter(box => overlapX(box, seed) > 0)
      .sort((a, b) => distanceTo(a) - distanceTo(b))
      .slice(0, 8);
    if (!nearest.length) return [0, page];
    // Most lines are full, but a title may span two columns.
    const usual = nearest.map(width).sort((a, b) => a - b)[Math.floor(0.75 * nearest.length)]!;
    const column = nearest.filter(box => width(box) <= 1.3 * usual);
    return [smallest(column.map(box => box[0])), largest(column.map(box => box[2]))];
  };
}

/** The nearest running text may be a page's foot, whose edges cut through what stands above. No gutter is as narrow as a space. */
function withWholeRow([left, right]: Span, seed: Box, piecesIn: PiecesIn): Span {
  const row = piecesIn([-Infinity, seed[1], Infinity, seed[3]]).filter(({ bbox }) => overlapY(bbox, seed) > 0.3 * height(bbox));
  const own = groupsApart(row.sort(byLeft), BEFORE_NUMBER).find(group => meet(boxAround(group), seed)) ?? [];
  return [smallest([left, ...own.map(({ bbox }) => bbox[0])]), largest([right, ...own.map(({ bbox }) => bbox[2])])];
}

/** A table's upright lines part a column. */
function between([left, right]: [left: number, right: number], seed: Box, walls: Rule[]): Box {
  const crossing = walls.filter(({ y0, y1 }) => y0 < seed[1] && y1 > seed[3]).map(({ x0 }) => x0);
  return [
    largest([left, ...crossing.filter(x => x <= seed[0])]),
    seed[1],
    smallest([right, ...crossing.filter(x => x >= seed[2])]),
    seed[3],
  ];
}

/** All that stands level with the seed; nothing where that is a line of text. */
function formulaAround(seed: Box, column: Box, piecesIn: PiecesIn): Found | undefined {
  let bbox = seed;
  for (;;) {
    const level = piecesIn([column[0] - 1, bbox[1], column[2] + 1, bbox[3]]).filter(
      piece => overlapY(piece.bbox, bbox) > 0.3 * height(piece.bbox) || holds(bbox, piece.bbox),
    );
    const { members, numbers } = withoutNumbers(groupsApart(level.sort(byLeft), BEFORE_NUMBER), seed);
    if (!members.length) return undefined;
    const grown = union(bbox, boxAround(members));
    if (holds(bbox, grown, 0)) {
      const isSetIn = standsInMiddle(members, column);
      return isFormula(members, isSetIn) ? { bbox, members, numbers, isSetIn } : undefined;
    }
    bbox = grown;
  }
}

/** Whole numbers by themselves, in the middle of the column. Sums have more above their line, or cents. */
function isBareFraction({ bbox, members, isSetIn }: Found, piecesIn: PiecesIn): boolean {
  const size = largest(members.map(piece => piece.size));
  const isNumber = ({ text }: Piece) => /^\d+$/.test(text);
  const beside = piecesIn([bbox[0] - WIDEST_GAP * size, bbox[1], bbox[2] + WIDEST_GAP * size, bbox[3]]);
  const above = piecesIn([bbox[0], bbox[1] - size, bbox[2], bbox[1]]).filter(piece => !members.includes(piece));
  return isSetIn && members.length === 2 && beside.length === 2 && members.every(isNumber) && !above.some(isNumber);
}

/** The text above or below it leaves the same gaps free. */
function isRowOfTable({ bbox, members }: Found, piecesIn: PiecesIn): boolean {
  const size = largest(members.map(piece => piece.size));
  const entriesBeside = ([top, bottom]: Span) => {
    const next = piecesIn([bbox[0], top, bbox[2], bottom]).filter(piece => !members.includes(piece));
    const entries = groupsApart([...members, ...next].sort(byLeft), BEFORE_NUMBER);
    return entries.filter(entry => [members, next].every(row => entry.some(piece => row.includes(piece)))).length;
  };
  const sides: Span[] = [
    [bbox[1] - NEXT_ROW * size, bbox[1]],
    [bbox[3], bbox[3] + NEXT_ROW * size],
  ];
  return sides.some(side => entriesBeside(side) >= FEWEST_ENTRIES);
}

/** The pieces come from the left. */
function groupsApart(pieces: Piece[], gap: number): Piece[][] {
  const reach = (group: Piece[]) => largest(group.map(({ bbox }) => bbox[2]));
  return stretches(pieces, ({ bbox, size }, group) => bbox[0] - reach(group) < gap * size);
}

function withoutNumbers(groups: Piece[][], seed: Box): { members: Piece[]; numbers: Piece[] } {
  const isNumber = (group: Piece[]) => EQUATION_NUMBER.test(group.map(({ text }) => text).join(''));
  const numbersAround = (all: Piece[][]) =>
    [all[0]!, all.at(-1)!].filter(group => all.length > 1 && isNumber(group) && !meet(boxAround(group), seed));
  const numbers = numbersAround(groups);
  const others = groups.filter(group => !numbers.includes(group)).flat();
  const members = groupsApart(others, WIDEST_GAP).find(group => meet(boxAround(group), seed)) ?? [];
  // In the second of two columns, the number at the left is another formula's.
  const own = members.length ? numbersAround(groupsApart(members, BEFORE_NUMBER)).flat() : [];
  return own.length
    ? { members: members.filter(piece => !own.includes(piece)), numbers: own }
    : { members, numbers: numbers.flat() };
}

/** Of the column, and behind its edge. */
function standsInMiddle(members: Piece[], column: Box): boolean {
  const { size } = members[0]!;
  const [left, , right] = boxAround(members);
  const [before, behind] = [left - column[0], column[2] - right];
  return before >= SET_IN * size && isNear(before, behind, 0.1 * width(column) + size);
}

function isFormula(members: Piece[], isSetIn: boolean): boolean {
  const [first] = members;
  if (ITEM_SIGN.test(first!.text)) return false;
  const words = members.filter(({ text }) => WORD.test(text) && !NAME_OF_FUNCTION.test(text));
  return isSetIn ? words.length <= MOST_WORDS : words.length <= WORDS_IN_FORMULA && !words.includes(first!);
}

/** Those whose boxes overlap are one, but for those beside labels of their own. */
function joined(found: Found[]): Found[] {
  return joinPairs(
    found,
    (one, other) =>
      meet(one.bbox, other.bbox) && (one.isSetIn || other.isSetIn || !onlyTouch(one.bbox, other.bbox))
        ? {
            bbox: union(one.bbox, other.bbox),
            members: [...new Set([...one.members, ...other.members])],
            numbers: [...new Set([...one.numbers, ...other.numbers])],
            isSetIn: one.isSetIn,
          }
        : undefined,
    'any order',
  );
}

function take(found: Found[], pieces: Piece[], model: PageModel, drawing: Drawing): Formula[] {
  const { userToLayout } = layoutBasis(model);
  const taken = new Set(found.flatMap(({ members }) => members.flatMap(({ glyphs }) => glyphs)));
  const boxes = found.map(({ bbox }) => expand(bbox, 1));

  const isTheirs = (box: Box) => boxes.some(own => holds(own, box));
  model.objects = model.objects.flatMap<ContentObject>(object => {
    if (object.kind === 'path') return isTheirs(transformRect(seenBox(model, object), userToLayout)) ? [] : object;
    if (object.kind !== 'text' || !object.glyphs.some(glyph => taken.has(glyph))) return object;
    return partsOf(object, glyph => taken.has(glyph)).filter(({ glyphs }) => !taken.has(glyphs[0]!) && glyphs.some(isLetter));
  });
  drawing.rules = drawing.rules.filter(({ x0, y0, x1, y1 }) => !isTheirs([x0, y0, x1, y1]));
  drawing.shapes = drawing.shapes.filter(({ bbox }) => !isTheirs(bbox));

  const letters = new Map(
    found.filter(({ neighbour }) => neighbour).map((formula, index) => [formula, LETTERS[index % LETTERS.length]!]),
  );
  writeDrawnLetters(
    model,
    Array.from(letters, ([{ bbox, neighbour }, text]): DrawnLetters => {
      const { run, baseline } = neighbour!;
      return { rect: bbox, text, baseline, neighbour: placeRun(run, userToLayout) };
    }),
  );

  return found.map((formula, index) => {
    const bbox = boxes[index]!;
    const { members } = formula;
    const others = pieces.filter(piece => !members.includes(piece) && meet(piece.bbox, bbox));
    const strangers = others.map(other => besideOwn(other.bbox, members));
    return { bbox, numbers: formula.numbers.map(number => number.bbox), strangers, letter: letters.get(formula) };
  });
}

/** What reaches down from the line above, or up from the one below, as far as none of a formula's own letters stands there. */
function besideOwn(stranger: Box, members: Piece[]): Box {
  const [left, top, right, bottom] = stranger;
  const touched = members.map(({ bbox }) => bbox).filter(own => meet(own, stranger) && onlyTouch(own, stranger));
  const [below, above] = [true, false].map(isBelow => touched.filter(own => middleY(own) > middleY(stranger) === isBelow));
  return [left, largest([top, ...above!.map(own => own[3])]), right, smallest([bottom, ...below!.map(own => own[1])])];
}
