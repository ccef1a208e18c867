// Measures a paragraph's indents from where its lines stood, so that Word breaks them near the same places.
import type { ListMarker, WordParagraph } from '../../../shared/word/pageLayout';
import { middleX, width } from '../../base/boxes';
import { smallest, spread, sum } from '../../base/numbers';
import { endOf, farAligned, startOf } from '../layout/paragraphs/lineMeasures';
import type { Area } from './writer';

/** In points, from the sides on which reading starts and ends. */
export interface Indents {
  start: number;
  end: number;
  /** How far the first line starts behind the others. */
  shift: number;
}

/** In points. A line that had no room to spare would wrap by rounding alone. */
const JUSTIFIED_SPARE = 0.3;
/** In text sizes. */
const LEAST_SET_IN = 0.6;
/** In text sizes, a short word: so much shorter than the room may the longest of ragged lines be. */
const RAGGED_SPARE = 2;

export function indentsOf(paragraph: WordParagraph, { left, right, margin, used = [left, right] }: Area): Indents {
  const { lines, rtl, align, bbox, list, marker, size, hang, turned } = paragraph;
  if (turned) return { start: 0, end: 0, shift: 0 };
  const [areaStart, areaEnd] = rtl ? [-right, -left] : [left, right];
  const starts = lines.map(line => startOf(line, rtl) - areaStart);
  const ends = lines.map(line => areaEnd - endOf(line, rtl));
  const isSingle = lines.length === 1;
  // A cell's margins are those of most cells. Text that is wider than they allow reaches into them instead of wrapping.
  const spare = margin !== undefined ? 1 : -Infinity;

  if (align === 'centre') {
    const offCentre = (middleX(bbox) - (left + right) / 2) * (rtl ? -1 : 1);
    const lack = Math.min(0, smallest([...starts, ...ends]) - spare);
    return { start: Math.max(0, 2 * offCentre) + lack, end: Math.max(0, -2 * offCentre) + lack, shift: 0 };
  }

  const textStart = smallest(isSingle ? starts : starts.slice(1));
  const startAt = (x: number) => (rtl ? -x : x) - areaStart;
  const textAt = hang === undefined ? textStart : startAt(hang);
  // What the edge of its cell hides would reach into the one before.
  const held = Math.max(textAt, -(margin ?? Infinity));
  const { start, shift } =
    list && marker && !isSetIn(paragraph)
      ? hanging(marker, size, startAt)
      : { start: held, shift: (marker ? startAt(marker.x) : starts[0]!) - textAt };
  if (align === farAligned(rtl)) {
    return {
      start: isSingle ? Math.min(0, start - spare) : Math.max(0, start - Math.max(12, 0.15 * width(bbox))),
      end: smallest(ends),
      shift: 0,
    };
  }

  const wrapped = ends.slice(0, -1);
  if (align === 'justified') return { start, shift, end: isSingle ? 0 : smallest(wrapped) - Math.max(JUSTIFIED_SPARE, spare) };
  const unused = Math.max(0, (rtl ? used[0] - left : right - used[1]) - 1);
  const wrapsEarly = lines.length >= 3 && spread(wrapped) <= 3 && smallest(wrapped) > 24;
  if (wrapsEarly) return { start, shift, end: smallest(wrapped) - 3 };
  // Ragged lines that all end far from the edge had less room, as beside a picture or on a page with mirrored margins.
  const hadLessRoom = lines.length >= 3 && smallest(ends) > 2 * RAGGED_SPARE * size;
  const free = hadLessRoom ? Math.max(unused, smallest(ends) - RAGGED_SPARE * size) : unused;
  return { start, shift, end: Math.min(free, smallest(ends) - spare) };
}

/** Whether only the first line of an item stands further in, as in complaints. Else the others hang below its text. */
export const isSetIn = ({ list, marker, lines, rtl, size }: WordParagraph): boolean =>
  list !== undefined &&
  marker !== undefined &&
  !rtl &&
  lines.length > 1 &&
  smallest(lines.slice(1).map(({ bbox }) => bbox[0])) < marker.x - LEAST_SET_IN * size;

function hanging(marker: ListMarker, size: number, startAt: (x: number) => number): Omit<Indents, 'end'> {
  const room = roomOfSign(marker, size);
  return { start: startAt(marker.x) + room, shift: -room };
}

/** Up to the text. A number that runs into that would send it to the next tab stop. */
export function roomOfSign({ kind, text, x, textX }: ListMarker, size: number): number {
  const need = kind === 'number' ? (sum([...text].map(letterWidth)) + 0.25) * size : 0;
  return Math.max(Math.abs(textX - x), need);
}

/** In ems. */
function letterWidth(letter: string): number {
  if ('il.,:;!|'.includes(letter)) return 0.25;
  if ('-I()[]'.includes(letter)) return 0.33;
  if (/\d/.test(letter)) return 0.556;
  return /\p{Lu}/u.test(letter) ? 0.7 : 0.5;
}
