// A font may draw several characters alike, by one glyph. Macs have told all of them for it, in the order of their codes: each blank of a
// page is "\t\r \u00a0" there, each hyphen "-\u00ad‐", and the "µ" of "10 µg" stands for two.

/** Each begins with the one that a person types. */
const ALIKE = [
  ' \t\n\r\u00a0',
  '-\u00ad\u2010\u2011',
  'µ\u03bc',
  'Ω\u2126',
  'Δ\u2206',
  '·\u2219',
  '\u2044\u2215',
  '¯\u02c9',
  ';\u037e',
];
const PLAIN = new Map(ALIKE.flatMap(signs => Array.from(signs, sign => [sign, signs[0]!] as const)));

/** Whether the second sign may go on a list of those that one glyph stands for. */
export const isListedAfter = (before: string, sign: string): boolean =>
  before < sign && PLAIN.has(sign) && PLAIN.get(before) === PLAIN.get(sign);

/** The one that is meant, if a glyph's text is such a list. */
export function withoutAlike(text: string): string {
  const signs = Array.from(text);
  const isList = signs.length > 1 && signs.every((sign, at) => at === 0 || isListedAfter(signs[at - 1]!, sign));
  return isList ? PLAIN.get(signs[0]!)! : text;
}
