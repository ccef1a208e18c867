// Letters without their accents, which keyboards and tickets leave out, and some recognised text.

/** As passports have them. */
const LATIN = { ø: 'o', ł: 'l', đ: 'd', ð: 'd', þ: 'th', ı: 'i', æ: 'a', œ: 'o' };
/** Of Uzbek and Tajik. Many type them on Russian keyboards, which lack them. */
const CYRILLIC = { ғ: 'г', қ: 'к', ҳ: 'х', ҷ: 'ч', ў: 'у', ӯ: 'у', ӣ: 'и' };
/** One letter to many who type Arabic. */
const ARABIC = { ة: 'ه' };
const PLAIN: Record<string, string> = { ...LATIN, ...CYRILLIC, ...ARABIC };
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
