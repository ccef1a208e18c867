// What ends a paragraph for the editor although the lines go on at the same step. Joined across these, a correction would set
// half a page anew, and a deleted line would pull a table's cells into the wrong rows.
import { transformRect, type Rect } from '../base/geometry';
import { flattenObjects, type PageModel } from '../content/model';
import { seenBox } from '../content/seenBox';
import { isContact } from './addresses';
import { likelyWordWidth, NARROWEST_TEXT, startOf, type AreDivided, type FindDividers } from './blocks';
import { cellRows } from './cellRows';
import { COLUMN_REACH } from './columns';
import type { DrawnCells } from './drawnCells';
import { layoutBasis } from './layoutBasis';
import type { Line } from './lines';
import { SAME_BASELINE } from './rows';
import { BEGINS_SENTENCE, ENDS_SENTENCE, isRunningText } from './sentences';
import { firstOf, indexBy } from './sortedLists';

/** In points: by so much a cell's border is longer than its text, and an underline is not. */
const OVERHANG = 1;

/** With a full stop behind it, it ends a sentence. */
export const ONE_FIGURE = /^[\p{Sc}\s(+\u2212-]*\p{N}[\p{N}\s.,:/'\u2019%\p{Sc})]*(?<!\.\s*)$/u;

/** In a narrow cell the year stands below the month, and that may stand below the day: "27 July 2026", "3 de mayo de 2026". */
const DATE = /^\s*(\d{1,2}(\.|\p{Ll}{2}|\u00ba)?\s+(de\s+)?\p{L}+\.?(\s+de)?|\p{L}+\.?\s+\d{1,2},)\s+\d{4}\s*$/u;

/** What names something that stands beside it. */
const LABEL = /[:\uff1a]\s*$/;

/** In text sizes: a bullet that is drawn as a shape is larger than a full stop and smaller than a tick box. */
const [SMALLEST_BULLET, LARGEST_BULLET] = [0.15, 0.8];
/** In text sizes: how far before its item a drawn bullet or a box to tick may stand. */
export const BULLET_REACH = 2.5;
/** In text sizes: the item before the tenth begins further in by the width of a figure, where numbers are held at their ends. */
const NUMBER_SHIFT = 0.6;
/** Of a footnote, a section or an article: "3 See above", "\u00a7 3 The seller", "Art. 3 The seller". */
const BARE_NUMBER = /^\s*(\u00a7|\p{Lu}\p{L}+\.?|)\s*(\d{1,3})[.:]?\s+\P{L}?\p{Lu}/u;
/** In text sizes, from one baseline to the next: beside a table, the lines of running text stand closer. */
const LOOSE_ROWS = 1.6;
/** In steps of the lines that run on nearby: the least room that word processors leave between paragraphs. */
const SPACED_STEP = 1.15;
const BEGINS_WITH_TICK_BOX = /^\s*[\u2610-\u2612]/;
/** Some draw the line below a header with underscores or hyphens. */
const DRAWN_LINE = /^\s*([_=*\p{Pd}])(\s*\1){9,}\s*$/u;
/** As that of an article in Japanese statutes: "\uff08\u76ee\u7684\uff09". */
const BRACKETED_HEADING = /^\s*\uff08[^\uff08\uff09]+\uff09\s*$/u;
const BEGINS_SMALL = /^\s*\p{Ll}/u;

/**
 * Blank lines divide, which a word processor draws as a space; so do the rules between a table's rows, figures in each, bullets
 * that are drawn as shapes, and the room between paragraphs.
 */
export function dividersOf(model: PageModel, { areParted }: DrawnCells): FindDividers {
  const hasBullet = drawnBullets(model);
  return lines => {
    const haveFigures = figureRows(lines);
    const areSpaced = spacedLines(lines);
    const isItem = numberedItems(lines);
    const areCellRows = cellRows(lines);
    const hasOwnValue = valuesBeside(lines);
    return (above, below) =>
      [above, below].some(({ text }) => !text.trim() || DRAWN_LINE.test(text)) ||
      isTickBox(above, below) ||
      isBesideHeading(above, below) ||
      isBesideHeading(below, above) ||
      [above, below].every(({ text }) => LABEL.test(text)) ||
      hasOwnValue(above, below) ||
      hasBullet(below) ||
      isItem(above, below) ||
      areSpaced(above, below) ||
      haveFigures(above, below) ||
      areParted(above, below) ||
      areCellRows(above, below);
  };
}

/** Each begins a paragraph, in which later lines stand under the text. */
const isTickBox: AreDivided = (above, below) =>
  BEGINS_WITH_TICK_BOX.test(below.text) || (BEGINS_WITH_TICK_BOX.test(above.text) && below.box[0] < above.box[0] + OVERHANG);

/** Below a label of several lines, another one of them begins where its value does, in the column beside them. */
function valuesBeside(lines: readonly Line[]): AreDivided {
  const linesNear = indexBy(lines, line => line.baseline);
  return (above, below) => {
    const { userSize } = below.mainRun;
    const isNarrow = ({ box: [left, , right] }: Line) => right - left < NARROWEST_TEXT * userSize;
    if (!LABEL.test(above.text) || !BEGINS_SENTENCE.test(below.text) || ![above, below].every(isNarrow)) return false;
    const end = Math.max(above.box[2], below.box[2]);
    const besides = ({ baseline }: Line) =>
      [...linesNear(baseline, SAME_BASELINE * userSize)].filter(({ box, text }) => text.trim() && box[0] > end);
    return besides(below).length > 0 && !besides(above).length;
  };
}

const isBesideHeading: AreDivided = (line, heading) =>
  BRACKETED_HEADING.test(heading.text) && (isRunningText(line) || ENDS_SENTENCE.test(line.text));

type RowIndex = ReturnType<typeof indexBy<Line>>;

/** Answers whether two lines stand in rows of a table, of which the lower has a figure below something of the upper. */
function figureRows(lines: readonly Line[]): AreDivided {
  const linesNear = indexBy(lines, line => line.baseline);
  const figuresNear = indexBy(
    lines.filter(line => /\p{N}/u.test(line.text)),
    line => line.baseline,
  );
  const rowOf = ({ baseline, mainRun }: Line, near: RowIndex) => [...near(baseline, SAME_BASELINE * mainRun.userSize)];
  const startsNear = indexBy(lines, line => line.box[0]);
  const isDate = (above: Line, figure: Line) => {
    const { userSize } = above.mainRun;
    const first = [...linesNear(above.baseline - 1.3 * userSize, 0.5 * userSize)].find(line => standInColumn(line, above));
    return [above.text, `${first?.text} ${above.text}`].some(text => DATE.test(`${text} ${figure.text}`));
  };
  // Beside running text, a table may stand that has nothing to do with it.
  const isAmidText = ({ box: [left], baseline, mainRun: { userSize } }: Line) => {
    const isNear = (line: Line) => Math.abs(line.baseline - baseline) <= COLUMN_REACH * userSize;
    const column = [...startsNear(left, OVERHANG)].filter(isNear);
    const longest = Math.max(...column.map(line => line.box[2] - left));
    const full = column.filter(line => line.box[2] - left >= 0.85 * longest);
    const beginning = column.filter(line => /^\P{L}*\p{Lu}/u.test(line.text));
    const isMostly = (some: Line[]) => some.length > 0.6 * column.length;
    return longest >= NARROWEST_TEXT * userSize && isMostly(full) && !isMostly(beginning);
  };
  const standInRows = (above: Line, below: Line) => {
    const heads = rowOf(above, linesNear);
    const haveCells = heads.length > 1 && rowOf(below, linesNear).length > 1 && ![above, below].some(isRunningText);
    const isBelow = (head: Line, figure: Line) =>
      ONE_FIGURE.test(figure.text) ? !isDate(head, figure) : haveCells && areAlike(head, figure);
    return rowOf(below, figuresNear).some(figure => heads.some(head => standInColumn(head, figure) && isBelow(head, figure)));
  };
  // Where letters have no case, or entries begin small, only the room between them tells a list of goods from a text.
  const areLoose = (above: Line, below: Line) => below.baseline - above.baseline > LOOSE_ROWS * above.mainRun.userSize;
  return (above, below) =>
    standInRows(above, below) &&
    (areLoose(above, below) || !isAmidText(above)) &&
    !(ONE_FIGURE.test(below.text) && runsOn(above));
}

/** They differ only in their figures, as "160 g | 590" and "50 g | 220" do, and do not count on. */
function areAlike(above: Line, below: Line): boolean {
  const [upper, lower] = [above, below].map(({ text }) => text.trim().split(/\d+/));
  const firstFigure = ({ text }: Line) => Number(/\d+/.exec(text));
  return !isContact(below.text) && upper!.join('0') === lower!.join('0') && firstFigure(below) !== firstFigure(above) + 1;
}

/** A figure alone on its line may still end a sentence that began above. */
const runsOn = ({ text }: Line) => !ONE_FIGURE.test(text) && (text.trim().split(/\s+/).length > 2 || /\p{Pd}\s*$/u.test(text));

/** The lines of a contract or a draft are often numbered, and no table for that. */
function standInColumn(above: Line, below: Line): boolean {
  const isEven = [0, 2].some(side => Math.abs(above.box[side]! - below.box[side]!) <= OVERHANG);
  return isEven && Number(below.text) !== Number(above.text) + 1;
}

/** Lines that begin with a small letter run on, and show how far apart the lines of one paragraph are. */
function spacedLines(lines: readonly Line[]): AreDivided {
  const linesNear = indexBy(lines, line => line.baseline);
  const widthOf = ({ box }: Line) => box[2] - box[0];
  const areAlike = (one: Line, other: Line) =>
    Math.abs(one.mainRun.userSize - other.mainRun.userSize) <= 0.02 * one.mainRun.userSize;
  const runningOn = lines.flatMap(line => {
    if (!BEGINS_SMALL.test(line.text)) return [];
    const { userSize } = line.mainRun;
    const aboves = [...linesNear(line.baseline - 1.5 * userSize, userSize)];
    const above = aboves.findLast(other => Math.abs(other.box[0] - line.box[0]) <= OVERHANG && areAlike(line, other));
    return above ? [{ line, step: line.baseline - above.baseline, width: widthOf(above) }] : [];
  });
  return (above, below) => {
    if (BEGINS_SMALL.test(below.text)) return false;
    const distance = ({ line }: (typeof runningOn)[number]) => Math.abs(line.baseline - below.baseline);
    const usual = runningOn
      .filter(({ line }) => areAlike(line, below))
      .reduce<(typeof runningOn)[number] | undefined>(
        (best, next) => (best && distance(best) <= distance(next) ? best : next),
        undefined,
      );
    if (!usual || below.baseline - above.baseline <= SPACED_STEP * usual.step) return false;
    return ENDS_SENTENCE.test(above.text) || widthOf(above) + likelyWordWidth(below) < usual.width;
  };
}

/** The items of one list begin below each other, and their numbers or letters follow each other. */
function numberedItems(lines: readonly Line[]): AreDivided {
  const places = new Map<Line, { kind: string; place: number }>();
  for (const line of lines) {
    const [, number, letter] = /^\s*\(?(?:(\d{1,3})|([a-z]))[.)]\s/i.exec(line.text) ?? [];
    const [, sign, bare] = BARE_NUMBER.exec(line.text) ?? [];
    if (number) places.set(line, { kind: 'number', place: Number(number) });
    else if (letter) places.set(line, { kind: 'letter', place: letter.codePointAt(0)! });
    else if (bare) places.set(line, { kind: `bare ${sign}`, place: Number(bare) });
  }
  const itemsNear = indexBy([...places.keys()], startOf);
  return (above, line) => {
    const own = places.get(line);
    // A sentence may run on with such a number.
    if (!own || (own.kind.startsWith('bare') && !ENDS_SENTENCE.test(above.text))) return false;
    const isNeighbour = (other: Line) => {
      const { kind, place } = places.get(other)!;
      return other !== line && kind === own.kind && place - own.place === Math.sign(other.baseline - line.baseline);
    };
    return firstOf(itemsNear(startOf(line), NUMBER_SHIFT * line.mainRun.userSize), isNeighbour) !== undefined;
  };
}

function isAsHighAsWide([left, top, right, bottom]: Rect): boolean {
  const [width, height] = [right - left, bottom - top];
  return Math.abs(width - height) <= 0.2 * height;
}

/** Browsers draw the bullets of a list as discs, rings and squares. */
function drawnBullets(model: PageModel): (line: Line) => boolean {
  const { userToLayout } = layoutBasis(model);
  const shapes = flattenObjects(model.objects)
    .filter(object => object.kind === 'path')
    .map(path => transformRect(seenBox(model, path), userToLayout))
    .filter(isAsHighAsWide);
  const shapesNear = indexBy(shapes, ([, top, , bottom]) => (top + bottom) / 2);
  return ({ baseline, box, direction, mainRun: { userSize } }) =>
    firstOf(shapesNear(baseline - 0.35 * userSize, 0.25 * userSize), ([left, top, right, bottom]) => {
      const [width, height] = [right - left, bottom - top];
      const gap = direction === 'rtl' ? left - box[2] : box[0] - right;
      const isSmall =
        Math.min(width, height) >= SMALLEST_BULLET * userSize && Math.max(width, height) <= LARGEST_BULLET * userSize;
      return isSmall && gap > 0 && gap <= BULLET_REACH * userSize;
    }) !== undefined;
}
