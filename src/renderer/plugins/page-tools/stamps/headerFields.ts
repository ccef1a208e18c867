// What the header and footer dialog holds: its first values, what can be wrong with them, and the stamp that they describe.
import { HEADER_SLOTS, type HeaderFooterSpec, type HeaderSlot, type Margins } from '../../../../shared/operations/pageStamps';
import { isBetween, LEAST_TEXT_SIZE, storedOr, storedTextStyle, textStyleSpec, type TextStyle } from './textStyle';

export const DATE_FORMATS = ['dmy', 'long', 'iso', 'mdy'] as const;
export type DateFormat = (typeof DATE_FORMATS)[number];

export const MOST_HEADER_SIZE = 96;
export const MOST_BATES_DIGITS = 12;

/** Numbers are kept as typed, but for the margins, which are points. */
export interface HeaderFields extends TextStyle {
  texts: HeaderFooterSpec['texts'];
  startNumber: string;
  dateFormat: DateFormat;
  bates: { prefix: string; start: string; digits: string; suffix: string };
  margins: Margins;
}

export const INITIAL_HEADER: HeaderFields = {
  texts: { bottomCenter: 'Page {page} of {pages}' },
  font: 'Helvetica',
  size: '10',
  color: '#000000',
  bold: false,
  startNumber: '1',
  dateFormat: 'dmy',
  bates: { prefix: '', start: '1', digits: '6', suffix: '' },
  margins: { top: 28, bottom: 28, left: 42, right: 42 },
};

export function hasText({ texts }: HeaderFields): boolean {
  return Object.values(texts).some(text => text.trim());
}

export function usesToken({ texts }: HeaderFields, token: string): boolean {
  return Object.values(texts).some(text => text.includes(token));
}

export function headerProblem(fields: HeaderFields): string | null {
  const { size, startNumber, bates } = fields;
  if (!isBetween(size, LEAST_TEXT_SIZE, MOST_HEADER_SIZE)) return 'Text size must be between 4 and 96 points.';
  if (!Number.isInteger(Number(startNumber))) return 'The first page number must be a whole number.';
  const isBatesSound = Number.isInteger(Number(bates.start)) && isBetween(bates.digits, 1, MOST_BATES_DIGITS);
  if (usesToken(fields, '{bates}') && !isBatesSound) return 'Bates numbers need a start number and 1 to 12 digits.';
  return null;
}

/** Null while there is no text, or a problem. */
export function headerSpec(fields: HeaderFields, fileName: string, today = new Date()): HeaderFooterSpec | null {
  if (!hasText(fields) || headerProblem(fields)) return null;
  const { texts, margins, startNumber, dateFormat, bates } = fields;
  return {
    kind: 'header-footer',
    texts,
    ...textStyleSpec(fields),
    margins,
    startNumber: Number(startNumber),
    dateText: formatDate(dateFormat, today),
    dateFormat,
    fileName,
    ...(usesToken(fields, '{bates}') && { bates: { ...bates, start: Number(bates.start), digits: Number(bates.digits) } }),
    direction: 'auto',
  };
}

export function storedHeader(stored: Partial<HeaderFooterSpec>): HeaderFields {
  const { margins, bates } = stored;
  const storedText = (slot: HeaderSlot) => storedOr(stored.texts?.[slot], '');
  const storedMargin = (side: keyof Margins) => storedOr(margins?.[side], INITIAL_HEADER.margins[side]);
  return {
    ...INITIAL_HEADER,
    ...storedTextStyle(stored, INITIAL_HEADER),
    texts: Object.fromEntries(HEADER_SLOTS.filter(storedText).map(slot => [slot, storedText(slot)])),
    startNumber: String(storedOr(stored.startNumber, 1)),
    dateFormat: DATE_FORMATS.find(format => format === stored.dateFormat) ?? INITIAL_HEADER.dateFormat,
    bates: {
      prefix: storedOr(bates?.prefix, ''),
      start: String(storedOr(bates?.start, 1)),
      digits: String(storedOr(bates?.digits, 6)),
      suffix: storedOr(bates?.suffix, ''),
    },
    margins: {
      top: storedMargin('top'),
      bottom: storedMargin('bottom'),
      left: storedMargin('left'),
      right: storedMargin('right'),
    },
  };
}

/** The same text whatever the person's own locale is. */
export function formatDate(format: DateFormat, date = new Date()): string {
  const [day, month, year] = [date.getDate(), date.getMonth() + 1, date.getFullYear()];
  const twoDigits = (number: number) => String(number).padStart(2, '0');
  if (format === 'long') return date.toLocaleDateString('en-GB', { day: 'numeric', month: 'long', year: 'numeric' });
  if (format === 'iso') return `${year}-${twoDigits(month)}-${twoDigits(day)}`;
  if (format === 'mdy') return `${month}/${day}/${year}`;
  return `${twoDigits(day)}/${twoDigits(month)}/${year}`;
}
