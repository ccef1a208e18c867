// Page labels, the names that a document gives its pages ("ii", "A-1"): ranges of pages, and the text of each page.

/** Decimal, roman in lower and upper case, letters in lower and upper case. */
const STYLES = ['D', 'r', 'R', 'a', 'A'] as const;
/** The empty style has no number: the label is the prefix alone. */
export type LabelStyle = (typeof STYLES)[number] | '';

/** Covers the pages from the index `start` up to the next range. Lists of ranges are sorted by `start`. */
export interface LabelRange {
  start: number;
  style: LabelStyle;
  prefix: string;
  /** The number of its first page. */
  first: number;
}

/** The label of one page. */
export interface LabelSpec {
  style: LabelStyle;
  prefix: string;
  value: number;
}

/** A file may start counting at two thousand million, which would be 77 million letters for each page. */
const MOST_LETTERS = 100;
// prettier-ignore
const ROMAN_DIGITS: [value: number, letters: string][] = [
  [1000, 'm'], [900, 'cm'], [500, 'd'], [400, 'cd'], [100, 'c'], [90, 'xc'], [50, 'l'], [40, 'xl'], [10, 'x'], [9, 'ix'], [5, 'v'], [4, 'iv'], [1, 'i'],
];

export function labelStyle(name: string): LabelStyle {
  return STYLES.find(style => style === name) ?? '';
}

/** The ranges that begin on a page of the document, sorted. Of two with one start, the later. */
export function normaliseRanges(ranges: LabelRange[], pageCount: number): LabelRange[] {
  const byStart = new Map<number, LabelRange>();
  for (const { start, style, prefix = '', first } of ranges) {
    if (!Number.isInteger(start) || start < 0 || start >= pageCount) continue;
    byStart.set(start, { start, style: labelStyle(style), prefix, first: Math.max(1, Math.trunc(first) || 1) });
  }
  return [...byStart.values()].sort((a, b) => a.start - b.start);
}

export function sameRanges(a: LabelRange[] | null, b: LabelRange[] | null): boolean {
  if (!a || !b) return a === b;
  const keys = ['start', 'style', 'prefix', 'first'] as const;
  return a.length === b.length && a.every((range, position) => keys.every(key => range[key] === b[position]![key]));
}

/** True when the ranges label every page with its page number. */
export function isPlainNumbering(ranges: LabelRange[]): boolean {
  return sameRanges(ranges, [{ start: 0, style: 'D', prefix: '', first: 1 }]);
}

/** None for a page before the first range. */
function rangeFor(ranges: LabelRange[], index: number): LabelRange | undefined {
  return ranges.findLast(range => range.start <= index);
}

/** A page that no range covers has its page number. */
export function specFor(ranges: LabelRange[] | null, index: number): LabelSpec {
  const range = ranges && rangeFor(ranges, index);
  if (!range) return { style: 'D', prefix: '', value: index + 1 };
  return { style: range.style, prefix: range.prefix, value: range.first + index - range.start };
}

export function specsFor(ranges: LabelRange[] | null, pageCount: number): LabelSpec[] {
  return Array.from({ length: pageCount }, (_, index) => specFor(ranges, index));
}

/** The fewest ranges that give the pages these labels. */
export function compactSpecs(specs: LabelSpec[]): LabelRange[] {
  return specs.flatMap(({ style, prefix, value }, start) => {
    const previous = specs[start - 1];
    const continues = previous?.style === style && previous.prefix === prefix && (!style || value === previous.value + 1);
    return continues ? [] : { start, style, prefix, first: style ? value : 1 };
  });
}

export function labelStrings(ranges: LabelRange[] | null, pageCount: number): string[] {
  return specsFor(ranges, pageCount).map(formatSpec);
}

export function formatSpec({ style, prefix, value }: LabelSpec): string {
  if (style === '') return prefix;
  if (style === 'D') return prefix + value;
  const letters = style === 'r' || style === 'R' ? roman(value) : alpha(value);
  return prefix + (style === 'R' || style === 'A' ? letters.toUpperCase() : letters);
}

function roman(value: number): string {
  if (value < 1 || value >= 4000) return String(value);
  let text = '';
  let rest = value;
  for (const [digitValue, letters] of ROMAN_DIGITS) {
    text += letters.repeat(Math.floor(rest / digitValue));
    rest %= digitValue;
  }
  return text;
}

/** a to z, then aa to zz, and so on. */
function alpha(value: number): string {
  const length = Math.ceil(value / 26);
  if (value < 1 || length > MOST_LETTERS) return String(value);
  return String.fromCharCode('a'.charCodeAt(0) + ((value - 1) % 26)).repeat(length);
}
