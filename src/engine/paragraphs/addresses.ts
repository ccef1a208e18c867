// Tells the lines of an address, and ways to reach someone: each stands by itself, also where they happen to be equally long.
import { CJK } from '../base/scripts';

/** More words are no line of an address, and no entry or way to reach someone. */
const [MOST_ADDRESS_WORDS, MOST_ENTRY_WORDS] = [5, 7];
/** A telephone number or a mail address. */
const ENDS_IN_CONTACT = /(\d[\d ()/-]{6,}|\S@\S+\.\p{L}+)$/u;
/** A postcode before its town, or behind it. */
const TOWN = /^(\p{Lu}{1,2}-)?\d{4,6} \p{Lu}|\p{Lu}{2} \d{5}$/u;
/** "17, Aviation Road" above "Paperfield". */
const STREET = /^\d{1,4}\p{L}?,? \p{Lu}\p{L}+( \p{Lu}\p{L}+\.?){1,2},?$/u;
const PLACE = /^\p{Lu}\p{L}+([ -]\p{L}+){0,2}$/u;

/** Alone in its line, or behind what it is called. */
const CONTACT = /^\s*(\p{L}+[.:]*\s+)?(\+?\(?(\d[ ()/.\u2010-\u2013-]*){7,}(?<!\.\s*)|\S+@\S+\.\p{L}+)\s*$/u;
export const isContact = (line: string) => CONTACT.test(line);

export function isAddress(lines: readonly string[]): boolean {
  const texts = lines.map(line => line.trim());
  if (texts.slice(1).some(text => TOWN.test(text)) && areShort(texts, MOST_ADDRESS_WORDS)) return true;
  if (texts.length === 2 && STREET.test(texts[0]!) && PLACE.test(texts[1]!)) return true;
  const count = texts.filter(text => ENDS_IN_CONTACT.test(text)).length;
  return count >= 2 && (count === texts.length || areEntries(texts));
}

export const areEntries = (lines: readonly string[]) => areShort(lines, MOST_ENTRY_WORDS);

/** A few words in each line, and none that goes on in small letters. */
function areShort(texts: readonly string[], mostWords: number): boolean {
  const isShort = (text: string) => (text.match(/\S*[\p{L}\p{N}]\S*/gu) ?? []).length <= mostWords && !CJK.test(text);
  return texts.every(isShort) && !texts.slice(1).some(text => /^\p{Ll}+(?![\p{Ll}.@:])/u.test(text));
}
