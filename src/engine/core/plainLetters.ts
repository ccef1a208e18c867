// Letters without their accents, which keyboards and tickets leave out, and some recognised text.

/** As passports have them. The last two of Arabic are one letter to many who type it, and Russian keyboards lack the Uzbek and Tajik ones. */
const PLAIN: Record<string, string> = Object.fromEntries(
  ['øo', 'łl', 'đd', 'ðd', 'þth', 'ıi', 'æa', 'œo', 'ةه', 'қк', 'ҳх', 'ғг', 'ўу', 'ҷч'].map(([letter, ...plain]) => [
    letter,
    plain.join(''),
  ]),
);
/** A Russian й is a letter of its own. */
const ACCENT = /(?<!\p{sc=Cyrl})[\u0300-\u036f]|[\u0301\u0653-\u0655]/gu;

export const withoutAccents = (word: string) => [...word].map(plainLetter).join('');

const plainLetters = new Map<string, string>();

export function plainLetter(c: string): string {
  const cached = plainLetters.get(c);
  if (cached !== undefined) return cached;
  const bare = c.normalize('NFD').replace(ACCENT, '').normalize('NFC');
  const plain = PLAIN[bare] ?? PLAIN[bare.toLowerCase()]?.toUpperCase() ?? bare;
  plainLetters.set(c, plain);
  return plain;
}
