// What a page calls its fields: many forms name theirs "Text1", which tells nothing to someone who doesn't see the words beside it.
import type { TextChar, TextLine } from '../../../../shared/operations/core';
import type { FormWidget } from '../../../../shared/operations/forms';
import type { Rect } from '../../../../shared/pageSpaces';
import { quadBounds } from '../../../viewer/quadBounds';

type Box = Rect<'shown'>;
type Field = Pick<FormWidget, 'id' | 'type' | 'rect' | 'name'>;

interface Words {
  text: string;
  box: Box;
  /** The low blank on which they are printed, such as "MM" where the month goes. */
  on?: Field;
}

/** In heights of the line: more than a space, and less than a column's gap or a drawn blank. */
const WIDEST_SPACE = 1;
/** In points. */
const NEAR = 60;
const FARTHEST_ABOVE = 25;
const TOUCH = 3;
/** A caption that the field's name tells stands so near above or below it. */
const CAPTION_GAP = 16;
/** Where a neighbour's caption is below it. */
const USUAL_GAP_BELOW = 8;
const FARTHEST_NEIGHBOUR = 150;
/** Such as "(City/Town)" below a line, but no "(a)" or "(iii)" of a list. */
const IN_BRACKETS = /^\((?=[^()]*[^\W\divxlc])[^()]{3,}\)$/iu;
/** In letters. */
const SHORTEST_NAME = 3;
/** Such as "1-49", behind a box to tick. Other numbers are mostly those of the form's lines. */
const RANGE = /^\D?\d[\d,.]*\s*\p{Pd}\s*\D?\d[\d,.]*$/u;
/** By so much, a label may begin farther left than its field. */
const INDENT = 12;

/** The stretches of upright text that a wide gap, a row of dots, a box to tick or the edge of a blank parts. */
function stretchesOf(lines: TextLine[], fields: Field[], isMirrored: boolean): Words[] {
  const upright = lines.filter(({ direction }) => direction[0] > 0.99);
  return upright.flatMap(({ chars }) => stretches(chars, boxesOf(chars, isMirrored), fields));
}

const mirrored = ([left, top, right, bottom]: Box): Box => [-right, top, -left, bottom];
const around = (a: Box, b: Box): Box => [Math.min(a[0], b[0]), Math.min(a[1], b[1]), Math.max(a[2], b[2]), Math.max(a[3], b[3])];

/** Letters that run against the page, such as a year in a Hebrew line, all have the box of their run: its far end comes first. */
function boxesOf(chars: TextChar[], isMirrored: boolean): Box[] {
  const boxes = chars.map(({ quad }) => (isMirrored ? mirrored(quadBounds(quad)) : quadBounds(quad)));
  const isAgainst = (index: number) => index < chars.length && (chars[index]!.bidi % 2 === 1) !== isMirrored;
  for (let start = 0, end = 0; start < chars.length; start = ++end) {
    while (isAgainst(end)) end++;
    if (end > start) boxes.fill(boxes.slice(start, end).reduce(around), start, end);
  }
  return boxes;
}

function stretches(chars: TextChar[], boxes: Box[], fields: Field[]): Words[] {
  const found: Words[] = [];
  let open: Words | undefined;
  let isNewWord = true;
  for (const [index, { c }] of chars.entries()) {
    if (/[\s._…]/u.test(c)) {
      if (open) open.text += c;
      isNewWord = true;
      continue;
    }
    const box = boxes[index]!;
    const [x0, y0, x1, y1] = box;
    const on = fields.find(({ rect }) => holds(rect, (x0 + x1) / 2, (y0 + y1) / 2));
    // Many forms draw their boxes as signs of a font.
    if (!/[\p{L}\p{N}]/u.test(c) && isToggle(on)) {
      open = undefined;
      continue;
    }
    const blank = on && !isToggle(on) && isPrintedIn(on.rect, y0, y1) ? on : undefined;
    if (isNewWord && blank !== open?.on) open = undefined;
    isNewWord = false;
    if (open && x0 - open.box[2] <= WIDEST_SPACE * (y1 - y0) && x0 >= open.box[0]) {
      open.text += c;
      open.box = around(open.box, box);
    } else found.push((open = { text: c, box, on: blank }));
  }
  return found.map(words => ({ ...words, text: words.text.replace(/[\s._…:]+$/u, '').replace(/\s+/g, ' ') }));
}

const holds = ([left, top, right, bottom]: Box, x: number, y: number) => x > left && x < right && y > top && y < bottom;
/** By a point, letters may be higher than their blank. */
const isPrintedIn = ([, top, , bottom]: Box, y0: number, y1: number) =>
  top < y0 + 1 && bottom > y1 - 1 && bottom - top < 2 * (y1 - y0);
const isToggle = (field: Field | undefined) => field?.type === 'checkbox' || field?.type === 'radio';
/** Such as "Y" and "N" to circle one of. */
const isCircled = ({ text, box }: Words, field: Field) =>
  isToggle(field) && !/\d/.test(text) && holds(field.rect, (box[0] + box[2]) / 2, (box[1] + box[3]) / 2);
const isInRow = ([, top, , bottom]: Box, row: Box) => top + bottom >= 2 * row[1] && top + bottom <= 2 * row[3];
/** By more than half of the narrower one. */
const isAboveOrBelow = (a: Box, b: Box) => 2 * (Math.min(a[2], b[2]) - Math.max(a[0], b[0])) > Math.min(a[2] - a[0], b[2] - b[0]);

/** The names of a page's fields, by their ids. In a table, that is what stands at the head of the row and of the column. */
export function wordsBeside(listed: Field[], lines: TextLine[]): Map<number, string> {
  // A page that is read from the right is looked at in a mirror.
  const letters = lines.flatMap(({ chars }) => chars).filter(({ c }) => /\p{L}/u.test(c));
  const isMirrored = 2 * letters.filter(({ bidi }) => bidi % 2).length > letters.length;
  const fields = isMirrored ? listed.map(field => ({ ...field, rect: mirrored(field.rect) })) : listed;
  const stretches = stretchesOf(lines, fields, isMirrored);
  const named = stretches.filter(({ text }) => /\p{L}/u.test(text));
  const words = named.filter(text => !fields.some(field => isCircled(text, field)));
  const answers = stretches.filter(({ text }) => /\p{L}/u.test(text) || RANGE.test(text));
  const captions = new Map(fields.flatMap(field => captionOf(field, words).map(caption => [field, caption] as const)));
  const explanations = explanationsBelow(fields, words);
  const taken = new Set([...captions.values(), ...explanations.values()]);
  const free = words.filter(text => !taken.has(text));
  const found = fields.map(field => {
    const caption = explanations.get(field) ?? captions.get(field);
    if (caption) return { field, own: [caption], column: undefined };
    const column = headOfColumn(field, fields, words);
    if (isToggle(field)) return { field, own: wordsOfToggle(field, fields, answers), column };
    const below = column ? undefined : captionBelow(field, captions, free);
    return { field, own: below ? [below] : wordsOfBlank(field, column ? words : free, !!column), column };
  });
  // A row of dots may lead to a box from afar, if the words before it aren't those of another field.
  for (const entry of found) {
    if (!isToggle(entry.field) || entry.own.length || entry.column) continue;
    entry.own = wordsOfBlank(entry.field, words, true).filter(text => !found.some(({ own }) => own.includes(text)));
  }
  const isHeadOfRow = (text: Words | undefined) => found.filter(({ own }) => own[0] === text).length > 1;
  return new Map(
    found.flatMap(({ field, own, column }) => {
      const parts = own.map(({ text }) => text);
      if (column && (!own.length || (!isToggle(field) && isHeadOfRow(own[0])))) parts.push(column);
      return parts.length ? [[field.id, parts.join(': ')]] : [];
    }),
  );
}

const bare = (text: string) =>
  text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^\p{L}\d]/gu, '');

const wordsOf = (text: string): string[] => text.toLowerCase().match(/\p{L}{3,}/gu) ?? [];

/** As "Name (type or print)" is part of "users1_name". */
function isPartOf(name: string, text: string): boolean {
  const [words, parts] = [wordsOf(text.replace(/\(.*/, '')), wordsOf(name)];
  return words.length > 0 && words.every(word => parts.includes(word));
}

/** The words that a blank is named after, if they alone are near it. Court forms mostly write them below the line. */
function captionOf(field: Field, words: Words[]): Words[] {
  const ownName = field.name.slice(field.name.lastIndexOf('.') + 1);
  const name = bare(ownName.replace(/[\s_]*(\d+|\[\d+\])$/, ''));
  if (isToggle(field) || name.length < SHORTEST_NAME) return [];
  const [x0, y0, x1, y1] = field.rect;
  const named = words.filter(({ text, box }) => {
    if (isRightBelow(box, field.rect) && isPartOf(ownName, text)) return true;
    const [shorter, longer] = [bare(text), name].sort((a, b) => a.length - b.length) as [string, string];
    return shorter.length >= SHORTEST_NAME && longer.length <= 2 * shorter.length && longer.includes(shorter);
  });
  const isBeside = ({ box }: Words) =>
    box[1] + box[3] >= 2 * y0 && box[1] + box[3] <= 2 * y1 && x0 - box[2] <= NEAR && box[0] - x1 <= NEAR;
  const isNext = ({ box }: Words) =>
    isAboveOrBelow(box, field.rect) &&
    box[0] >= x0 - INDENT &&
    Math.max(y0 - box[3], box[1] - y1) <= CAPTION_GAP &&
    (box[1] < y0 || box[3] > y1);
  const inRow = named.filter(isBeside);
  const near = inRow.length ? inRow : named.filter(isNext);
  return near.length === 1 ? near : [];
}

/** A page that says in brackets below a line what belongs there does so more than once. Else it may be a hint. */
function explanationsBelow(fields: Field[], words: Words[]): Map<Field, Words> {
  const reachesInto = ({ box }: Words, { rect }: Field) => box[1] < rect[1] && box[3] > rect[1] + 1 && isAboveOrBelow(box, rect);
  const inBrackets = words.filter(text => IN_BRACKETS.test(text.text) && !fields.some(field => reachesInto(text, field)));
  const found = fields.flatMap(field => {
    const below = isToggle(field) ? [] : inBrackets.filter(({ box }) => isRightBelow(box, field.rect));
    return below.length === 1 ? [[field, below[0]!] as const] : [];
  });
  return new Map(new Set(found.map(([, { text }]) => text)).size > 1 ? found : []);
}

/** For a blank whose name tells nothing, if the nearest caption of another one stands below that. */
function captionBelow({ rect }: Field, captions: Map<Field, Words>, words: Words[]): Words | undefined {
  const distanceTo = (other: Box) =>
    Math.hypot(Math.max(0, other[0] - rect[2], rect[0] - other[2]), Math.max(0, other[1] - rect[3], rect[1] - other[3]));
  const neighbours = [...captions].map(([field, caption]) => ({ field, caption, distance: distanceTo(field.rect) }));
  const [nearest] = neighbours.sort((a, b) => a.distance - b.distance);
  if (!nearest || nearest.distance > FARTHEST_NEIGHBOUR || nearest.caption.box[1] + TOUCH < nearest.field.rect[3])
    return undefined;
  return words.filter(({ box }) => isRightBelow(box, rect)).sort((a, b) => a.box[0] - b.box[0])[0];
}

function isRightBelow(box: Box, field: Box): boolean {
  const gap = box[1] - field[3];
  return gap >= -TOUCH && gap <= USUAL_GAP_BELOW && isAboveOrBelow(box, field);
}

/**
 * Boxes to tick have their words behind them or before them, all in a row the same way. Words at its other end belong to the box
 * beside them, too: "Paid: □ yes □ no" and "Yes □ go to 4   No □ go to 5".
 */
function wordsOfToggle(field: Field, fields: Field[], words: Words[]): Words[] {
  const printed = words.filter(text => isCircled(text, field));
  if (printed.length) return printed;
  const row = fields.filter(({ rect }) => isInRow(rect, field.rect)).sort((a, b) => a.rect[0] - b.rect[0]);
  const texts = words.filter(({ box }) => isInRow(box, field.rect)).sort((a, b) => a.box[0] - b.box[0]);
  /** Between the field at an index and the one before it: the words behind that, and those before this. */
  function between(index: number) {
    const [left, right] = [row[index - 1]?.rect[2] ?? -Infinity, row[index]?.rect[0] ?? Infinity];
    const here = texts.filter(({ box }) => box[0] >= left - TOUCH && box[2] <= right + TOUCH);
    const behind = here.find(({ box }) => box[0] - left < NEAR);
    const before = here.findLast(({ box }) => right - box[2] < NEAR);
    return {
      behind,
      before,
      isShared: !!behind && behind === before && isToggle(row[index - 1]) && isToggle(row[index]),
      left,
      right,
    };
  }
  const index = row.indexOf(field);
  let [first, last] = [index, index];
  while (isToggle(row[first - 1])) first--;
  while (isToggle(row[last + 1])) last++;
  // Where the gaps before the words are no wider than those behind them, the end of the row tells.
  let [nearer, height] = [0, 0];
  for (let at = first + 1; at <= last; at++) {
    const { isShared, behind, left, right } = between(at);
    if (!isShared) continue;
    const [x0, y0, x1, y1] = behind!.box;
    nearer += right - x1 - (x0 - left);
    height = y1 - y0;
  }
  const [left, right] = [between(index), between(index + 1)];
  // A single box between words has those that stand nearer, if the others may be those of a blank.
  if (first === last && left.before && right.behind) {
    nearer = left.right - left.before.box[2] - (right.behind.box[0] - right.left);
    height = right.behind.box[3] - right.behind.box[1];
  }
  const areBehind = Math.abs(nearer) > WIDEST_SPACE * height ? nearer > 0 : !!between(last + 1).behind;
  const isOfBlank = row[index + 1] !== undefined && right.behind === right.before;
  const own = [left.isShared && areBehind ? undefined : left.before, isOfBlank && !areBehind ? undefined : right.behind];
  return own.filter(text => text !== undefined);
}

/** The words that stand on the field, else the nearest in its row, else those above it, else words farther off in the row. */
function wordsOfBlank(field: Field, words: Words[], isInColumn: boolean): Words[] {
  const [x0, y0, x1, y1] = field.rect;
  const printed = words.filter(text => text.on === field);
  const near = words.flatMap(text => {
    if (text.on) return [];
    const [left, top, right, bottom] = text.box;
    const middle = (top + bottom) / 2;
    if (middle >= y0 && middle <= y1) {
      const distance = x0 - right;
      // Of a tall field, the first row, or words close to it.
      if (distance < -TOUCH || distance > (middle <= y0 + 2 * (bottom - top) ? Infinity : WIDEST_SPACE * (bottom - top)))
        return [];
      return [{ text, distance: distance + (distance > NEAR ? FARTHEST_ABOVE : 0) }];
    }
    const gap = Math.max(0, y0 - bottom);
    if (isInColumn || printed.length || middle > y0 || gap > FARTHEST_ABOVE || left > x1 || left < x0 - INDENT) return [];
    return [{ text, distance: gap <= TOUCH && left < x0 + INDENT ? gap : NEAR + gap }];
  });
  near.sort((a, b) => a.distance - b.distance);
  return [...near.slice(0, 1).map(({ text }) => text), ...printed];
}

/** The lines above fields that stand one below the other, with no words between them. */
function headOfColumn({ rect }: Field, fields: Field[], words: Words[]): string | undefined {
  const column = fields.map(field => field.rect).filter(other => isAboveOrBelow(other, rect));
  const over = words.filter(({ box }) => isAboveOrBelow(box, rect));
  const isNext = (above: Box, below: Box) =>
    Math.abs(above[0] - below[0]) < TOUCH &&
    Math.abs(above[2] - below[2]) < TOUCH &&
    below[1] > above[1] &&
    below[1] - above[3] < NEAR &&
    !over.some(({ box }) => box[1] > above[1] && box[3] < below[3]);
  let top = rect;
  for (let above; (above = column.find(other => isNext(other, top)));) top = above;
  if (top === rect && !column.some(other => isNext(rect, other))) return undefined;

  const highest = Math.max(top[1] - NEAR, ...column.map(([, , , bottom]) => bottom).filter(bottom => bottom < top[1]));
  /** Not a whole sentence that ends right above the table. */
  const isHead = ({ box }: Words) => box[2] - box[0] < top[2] - top[0] + 2 * NEAR;
  const lines: Words[] = [];
  for (const line of over.filter(({ box }) => box[3] < top[1] + TOUCH).sort((a, b) => b.box[3] - a.box[3])) {
    if (line.box[1] < highest || (lines[0] && (lines[0].box[1] - line.box[3] > TOUCH || !isHead(line)))) break;
    lines.unshift(line);
  }
  return lines.map(({ text }) => text).join(' ') || undefined;
}
