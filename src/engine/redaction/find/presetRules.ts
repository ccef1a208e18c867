// How each kind of personal data is recognised.
import type { PresetId } from '../../../shared/redactionPresets';
import { monthNumber } from '../../search/spelledOtherwise';

export interface Rule {
  /** With the flag g. */
  expression: RegExp;
  /** Gets the match without the white space around it. */
  isValid?: (text: string, match: RegExpExecArray) => boolean;
  /** What these match is something else. */
  without?: Rule[];
}

const ALONE_BEFORE = String.raw`(?<![\p{L}\p{N}])`;
const ALONE_AFTER = String.raw`(?![\p{L}\p{N}])`;
const DAY = String.raw`(?:0?[1-9]|[12]\d|3[01])(?:st|nd|rd|th|er|[º°])?`;
const MONTH = String.raw`(?<month>\p{L}{3,12})`;
const YEAR = String.raw`[12]\d{3}`;
const MAILBOX = String.raw`[\p{L}\p{N}._%+\-]`;
const DOMAIN_PART = String.raw`[\p{L}\p{N}\-]+`;

const alone = (pattern: string) => new RegExp(ALONE_BEFORE + pattern + ALONE_AFTER, 'gu');
/** The end of a time or a sum is no day. */
const inWords = (pattern: string) => new RegExp(String.raw`(?<![\p{L}\p{N}_]|\d[.:])${pattern}(?![\p{L}\p{N}_])`, 'giu');

const IBAN: Rule = { expression: alone(String.raw`[A-Z]{2}\d{2}(?: ?[A-Z\d]){11,30}`), isValid: ibanValid };
const IBANS: Rule[] = [
  IBAN,
  // By chance, "NR 34 DE89 3704 0044 0532" has the right check digits.
  { expression: alone(String.raw`[A-Z]{2} \d{2}(?: ?[A-Z\d]){11,30}`), isValid: ibanValid, without: [IBAN] },
  // Within Poland, they are written without the country.
  { expression: alone(String.raw`\d{2}(?: ?\d{4}){6}`), isValid: text => ibanValid(`PL${text}`) },
];

const namesMonth = (_: string, { groups }: RegExpExecArray) => monthNumber(groups!.month!) !== undefined;

const WRITTEN_DATES: Rule[] = [
  // "5th of May, 2026", "26-Jul-2025", "21 de abril de 2022", and in contracts "this 1st day of May, 2024".
  {
    expression: inWords(
      String.raw`${DAY}[\s.,\-/]*(?:(?:(?:day +)?of|de|di) +)?${MONTH}[\s.,\-/]*(?:(?:de|del|in the year(?: of)?) +)?${YEAR}`,
    ),
    isValid: namesMonth,
  },
  { expression: inWords(String.raw`${MONTH}[\s.\-/]*${DAY}[\s.,\-/]+${YEAR}`), isValid: namesMonth },
  { expression: /(?<!\d ?)\d{1,4} *[年년] *\d{1,2} *[月월] *\d{1,2} *[日일]/gu },
];
/** "07 Jun 26", "3-APR-22". */
const SHORT_YEAR: Rule = { expression: inWords(String.raw`${DAY}([ \-/.]?)${MONTH}\1\d\d`), isValid: namesMonth };

const PHONE: Rule = {
  expression: alone(String.raw`(?<!\+)(?:\(?\+|[(0])[\d\s().\-]{6,22}\d`),
  isValid: phoneValid,
  without: IBANS,
};
const AREA = String.raw`\(?(?:\+\d{1,3}[ .\-]?(?:\(0\))?[ .\-]?|0)\d{1,5}\)?`;
/** "0170 / 1249776", "+49 89/99822-0". But 2018/0170/124 and 017/2018 are numbers of files. */
const PHONE_WITH_SLASH: Rule = {
  expression: alone(String.raw`(?<![\d./])${AREA} ?/ ?(?!(?:19|20)\d\d(?!\d))\d[\d \-]{3,12}\d`),
  isValid: text => isLongAsPhone(text, 8),
};
/** "800-343-0660", "1-800.343.0660". */
const AMERICAN_PHONE: Rule = { expression: alone(String.raw`(?:1[\-. ])?[2-9]\d\d[\-./ ][2-9]\d\d[\-.]\d{4}`) };
/** However it is written, as in "Fax 089/99823-0". */
const NAMED_PHONE: Rule = {
  expression:
    /(?=[+(\d])(?<=(?<!\p{L})(?:(?:tele)?(?:ph|f)on|t[eé]l|fax|m[oó][bv]il|cell|тел|факс|τηλ|電話|电话|전화)\p{L}{0,6}[^\p{L}\p{N}]{0,4})(?=(?:[+\s()./\-]*\d){8})[+(]{0,2}\d[\d\s()./\-]{6,20}\d(?![\p{L}\p{N}])/giu,
  without: [...IBANS, PHONE],
};

/** For text with plain blanks and hyphens. */
export const RULES: Record<PresetId, Rule[]> = {
  email: [{ expression: alone(String.raw`(?<!${MAILBOX})${MAILBOX}+@${DOMAIN_PART}(?:\.${DOMAIN_PART})*\.\p{L}{2,}`) }],
  phone: [PHONE, PHONE_WITH_SLASH, AMERICAN_PHONE, NAMED_PHONE],
  date: [
    // "2.30/4.00" are prices, or hours.
    {
      expression: alone(String.raw`(?<!\d\.)(\d{1,2})[/.\-](\d{1,2})[/.\-](\d{4}|\d{2}(?!\.\d))`),
      isValid: (_, [, first, second]) => validDayMonth(first, second) || validDayMonth(second, first),
    },
    {
      expression: alone(String.raw`(\d{4})[/.\-](\d{1,2})[/.\-](\d{1,2})`),
      isValid: (_, [, , month, day]) => validDayMonth(day, month),
    },
    { expression: alone(String.raw`${DAY} ?[/.\-] ?(?:0?[1-9]|1[0-2]) ?[/.\-] ?${YEAR}`) },
    ...WRITTEN_DATES,
    SHORT_YEAR,
  ],
  ukNi: [{ expression: alone(String.raw`(?!BG|GB|NK|KN|TN|NT|ZZ)[A-CEGHJ-PR-TW-Z][A-CEGHJ-NPR-TW-Z](?: ?\d{2}){3} ?[A-D]`) }],
  iban: IBANS,
  // None begins with 0, while many phone numbers do.
  card: [{ expression: alone(String.raw`[1-9](?:[ \-]?\d){12,18}`), isValid: luhnValid, without: IBANS }],
};

/** For what begins on one line and ends on the next. In a table other numbers meet there, so these are stricter. */
export const RULES_ACROSS_LINES: Partial<Record<PresetId, Rule[]>> = {
  email: RULES.email,
  phone: [
    { expression: alone(String.raw`\(?\+[\d\s().\-]{6,22}\d`), isValid: phoneValid },
    { expression: alone(String.raw`(?<!\+)(?:0\d|\(0)[\d\s()]{5,21}\d`), isValid: phoneValid, without: IBANS },
  ],
  date: WRITTEN_DATES,
  ukNi: RULES.ukNi,
  iban: IBANS,
  card: [{ expression: alone(String.raw`[1-9]\d{3}(?:[ \-]\d{4}){3}`), isValid: luhnValid, without: IBANS }],
};

const digitsOf = (text: string) => text.replace(/\D/g, '');

function phoneValid(text: string): boolean {
  const isDate = /^\d{1,2}[./-]\d{1,2}[./-]\d{2,4}$/.test(text);
  const isFraction = /^0\.\d+$/.test(text);
  if (isDate || isFraction || /\.\.|--/.test(text) || text.split('(').length !== text.split(')').length) return false;
  return isLongAsPhone(text, /^\(?\+/.test(text) ? 8 : 10);
}

function isLongAsPhone(text: string, fewest: number): boolean {
  const { length } = digitsOf(text);
  return length >= fewest && length <= 15;
}

/** The length of the month is not checked. */
function validDayMonth(day = '', month = ''): boolean {
  return Number(day) >= 1 && Number(day) <= 31 && Number(month) >= 1 && Number(month) <= 12;
}

/** The check digits of ISO 13616. */
function ibanValid(text: string): boolean {
  const compact = text.replace(/\s/g, '');
  const digits = (compact.slice(4) + compact.slice(0, 4)).replace(/[A-Z]/g, letter => String(parseInt(letter, 36)));
  return [...digits].reduce((remainder, digit) => (remainder * 10 + Number(digit)) % 97, 0) === 1;
}

function luhnValid(text: string): boolean {
  const weighted = [...digitsOf(text)].reverse().map((digit, place) => Number(digit) * (1 + (place % 2)));
  return weighted.reduce((sum, value) => sum + (value > 9 ? value - 9 : value), 0) % 10 === 0;
}
