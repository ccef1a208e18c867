// The one kind of script that we work out ourselves, and the numbers that it reads and writes.
import { clamp } from '../../shared/clamp';

const OPERATIONS = {
  SUM: sumOf,
  PRD: (values: number[]) => values.reduce((product, value) => product * value, 1),
  AVG: (values: number[]) => sumOf(values) / values.length,
  MIN: (values: number[]) => Math.min(...values),
  MAX: (values: number[]) => Math.max(...values),
};

/** What a number holds exactly. */
const SIGNIFICANT_DIGITS = 15;

export interface SimpleCalculation {
  op: keyof typeof OPERATIONS;
  fields: string[];
}

const CALL = /^AFSimple_Calculate\s*\(\s*(["'])(SUM|PRD|AVG|MIN|MAX)\1\s*,([^]*)\)\s*;?$/;
/** Quoted texts, what stands between them, and last a quotation mark that nothing closes. */
const PIECES = /"((?:[^"\\]|\\[^])*)"|'((?:[^'\\]|\\[^])*)'|[^"']+|(["'])/g;
/** Lists, after every quoted text in them has become one quotation mark. */
const ARRAY = /^(?:new\s+Array\s*\([\s,"]*\)|\[[\s,"]*\])$/;
const NUMBER_FORMAT = /AFNumber_Format\s*\(\s*(\d+)\s*,\s*(\d+)/;
/** With all that it asks for, and nothing else. */
const WHOLE_NUMBER_FORMAT =
  /^\s*AFNumber_Format\s*\(\s*\d+\s*,\s*[0-3]\s*,\s*([0-3])\s*,\s*\d+\s*,\s*(["'])((?:\\u[\da-fA-F]{4}|[^"'\\])*)\2\s*,\s*(true|false)\s*\)\s*;?\s*$/;
/** By separator style: what stands between the groups, and before the decimals. */
const SEPARATORS = [
  [',', '.'],
  ['', '.'],
  ['.', ','],
  ['', ','],
];

/** A longer text is no amount, and could be made to take minutes. */
const LONGEST_AMOUNT = 200;
/** Those that Word puts in the place of a minus, and the minus of mathematics. */
const DASHES = /[\u2010-\u2015\u2212]/g;
/** From the first digit to the last, or from the point before it: "Fr. 100" has none. */
const DIGITS = /(?:(?<!\p{L})[.,])?\d(?:.*\d)?/u;
const SIGN_BEFORE = /^-|-\P{L}*$/u;
/** As bookkeepers write losses: all digits in brackets, or a minus right behind the last one. "350,-" is no loss. */
const WRITTEN_AS_LOSS = /^\D*\([^()]*\)\D*$|\d-\D*$/;

/** Nothing that may be a date, a number of an account or the like. */
const PLAIN_AMOUNT = /^-?(?!0\d)(?:\d+(?:[.,]\d+)?|\d{1,3}(?:,\d{3})+(?:\.\d+)?|\d{1,3}(?:\.\d{3})+(?:,\d+)?)$/;

/** "19 %", and "%19" as in Turkish. */
const PERCENTS = /\d\s*%\s*$|^\s*%\s*\d/;
/** Of Chinese and Japanese keyboards: each stands this far behind the sign that it is. */
const [FULL_WIDTH, FULL_WIDTH_SHIFT] = [/[\uff01-\uff5e]/g, 0xfee0];
const ARABIC_SIGNS: Record<string, string> = { '\u066a': '%', '\u066b': '.', '\u066c': ',' };

const THOUSAND_BY_COMMA = /^[1-9]\d{0,2},\d{3}$/;
const POINT_GROUPS = /^[1-9]\d{0,2}(\.\d{3})+$/;
const EUROPEAN = /^(\d{1,3}(\.\d{3})+,\d+|\d*,\d+|\d{1,3}(\.\d{3}){2,})$/;
/** Not "Apt 3,5" or "May 3,24". */
const TELLS_OF_DECIMAL_COMMAS = /^\P{L}{0,5}[\d.\s]*\d,\d{1,2}\D{0,5}$/u;

export function parseCalculation(script: string): SimpleCalculation | undefined {
  const [, , op, rest = ''] = CALL.exec(script.trim()) ?? [];
  const fields = namesIn(rest.trim())
    .map(name => name.trim())
    .filter(Boolean);
  return fields.length ? { op: op as SimpleCalculation['op'], fields } : undefined;
}

function namesIn(list: string): string[] {
  const quoted: string[] = [];
  let shape = '';
  for (const [piece, double, single, unclosed] of list.matchAll(PIECES)) {
    // Going on would read the rest once for every further mark.
    if (unclosed) return [];
    const text = double ?? single;
    if (text !== undefined) quoted.push(text);
    shape += text === undefined ? piece : '"';
  }
  if (ARRAY.test(shape)) return quoted.map(name => name.replace(/\\([^])/g, '$1'));
  return shape === '"' && quoted[0] ? quoted[0].split(',') : [];
}

/** A price times "19 %" is a share of the price. Percents that are added up or compared stay as they are written. */
export function isShareIn(op: SimpleCalculation['op'], text: string): boolean {
  return op === 'PRD' && text.length <= LONGEST_AMOUNT && PERCENTS.test(inPlainFigures(text));
}

/** With the figures and signs that programs count with, whatever keyboard has typed them. */
function inPlainFigures(text: string): string {
  return text
    .replace(FULL_WIDTH, sign => String.fromCharCode(sign.charCodeAt(0) - FULL_WIDTH_SHIFT))
    .replace(/[\u066a-\u066c]/g, sign => ARABIC_SIGNS[sign]!)
    .replace(/(?!\d)\p{Nd}/gu, valueOfFigure);
}

/** Unicode has the ten figures of each script in a row, from zero on. */
function valueOfFigure(figure: string): string {
  const code = figure.codePointAt(0)!;
  let zero = code;
  while (/\p{Nd}/u.test(String.fromCodePoint(zero - 1))) zero--;
  return String((code - zero) % 10);
}

export function calculate(op: SimpleCalculation['op'], values: number[]): number {
  const result = OPERATIONS[op](values);
  return Number.isFinite(result) ? result : 0;
}

/** Without the rest that binary fractions leave: 1000.1 - 1000 would else be 0.100000000000023. */
function sumOf(values: number[]): number {
  const add = (sum: number, value: number) => sum + value;
  const magnitude = Math.floor(Math.log10(values.map(Math.abs).reduce(add, 0)));
  return Number(values.reduce(add, 0).toFixed(clamp(SIGNIFICANT_DIGITS - 1 - magnitude, 0, 100)));
}

/** Whether one of a form's values, such as "12,50", shows that a comma stands before its decimals. */
export function haveDecimalCommas(values: string[]): boolean {
  return values.some(value => TELLS_OF_DECIMAL_COMMAS.test(value));
}

/**
 * `formatScript` is that of the field which holds the text: it decides what "1,234" and "1.234" mean. Without one, the first is a
 * thousand and more, unless the form `hasDecimalCommas`.
 */
export function toNumber(text: string, formatScript = '', hasDecimalCommas = false): number {
  if (text.length > LONGEST_AMOUNT) return 0;
  const written = inPlainFigures(text).replace(DASHES, '-');
  const bare = written.replace(/\s/g, '');
  const { 0: digits, index: start } = DIGITS.exec(bare) ?? { 0: '', index: 0 };
  const decimalSign = numberFormatOf(formatScript)?.decimalSign ?? (hasDecimalCommas ? ',' : '.');
  const plain = hasDecimalComma(digits, decimalSign) ? digits.replaceAll('.', '').replace(',', '.') : digits.replaceAll(',', '');
  const size = Number(plain.replace(/[^\d.+\-eE]/g, ''));
  const isNegative = SIGN_BEFORE.test(bare.slice(0, start)) || WRITTEN_AS_LOSS.test(written);
  return Number.isFinite(size) && size !== 0 ? (isNegative ? -size : size) : 0;
}

function hasDecimalComma(digits: string, decimalSign: string): boolean {
  if (THOUSAND_BY_COMMA.test(digits)) return decimalSign === ',';
  return (decimalSign === ',' && POINT_GROUPS.test(digits)) || EUROPEAN.test(digits);
}

export function formatNumber(value: number, formatScript: string): string {
  const format = numberFormatOf(formatScript);
  if (!format) return Number.isInteger(value) ? BigInt(value).toString() : String(Number(value.toPrecision(SIGNIFICANT_DIGITS)));
  // A binary fraction may lie just below the half that it stands for, and half a cent is rounded up.
  const size = Math.abs(value) * (1 + 2 * Number.EPSILON);
  const [whole = '', decimals] = size.toFixed(format.decimals).split('.');
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, format.group);
  return (value < 0 ? '-' : '') + grouped + (decimals ? format.decimalSign + decimals : '');
}

/** How a field with a number format shows what was typed. All but plain amounts stay as they are, and so does what it would round. */
export function inNumberFormat(text: string, formatScript: string): string {
  const [call, negativeStyle, , currency = '', isBefore] = WHOLE_NUMBER_FORMAT.exec(formatScript) ?? [];
  const typed = text.trim();
  if (!call || typed.length > SIGNIFICANT_DIGITS || !PLAIN_AMOUNT.test(typed)) return text;
  const number = toNumber(typed, formatScript);
  const size = Math.abs(number);
  const isWhole = size === Number(typed.replace(/\D/g, ''));
  const [, decimals = ''] = (!isWhole && /[.,](\d+)$/.exec(typed)) || [];
  if (decimals.length > numberFormatOf(formatScript)!.decimals) return text;

  const sign = currency.replace(/\\u(....)/g, (_, code: string) => String.fromCharCode(parseInt(code, 16)));
  const amount = formatNumber(size, formatScript);
  const whole = isBefore === 'true' ? sign + amount : amount + sign;
  if (number >= 0) return whole;
  // Where only red would tell of a loss, it keeps its minus.
  return Number(negativeStyle) >= 2 ? `(${whole})` : `-${whole}`;
}

function numberFormatOf(script: string): { decimals: number; group: string; decimalSign: string } | undefined {
  const match = NUMBER_FORMAT.exec(script);
  if (!match) return undefined;
  const [group = '', decimalSign = '.'] = SEPARATORS[Number(match[2])] ?? [];
  return { decimals: Math.min(10, Number(match[1])), group, decimalSign };
}
