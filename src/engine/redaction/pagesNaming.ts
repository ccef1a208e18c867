// Who redacts one "Acme Ltd" must hear of the others.
import type { NamedPlace, NameElsewhere } from '../../shared/operations/redact';
import { WRAPS_ANYWHERE } from '../search/findText';
import type { EngineContext } from '../document/context';
import { ALL_LETTERS, wordsOf } from './allLetters';
import { isTelling } from './outOfSight';

/** Names, numbers, mail addresses, and all words of scripts without capitals. Others may mean anything. */
const TELLS_OF_SOMEBODY = /[\p{Lu}\p{Lo}\p{N}@]/u;

/**
 * Adds the pages whose content still has these phrases, and leaves out what stands nowhere. Comments and fields are places of their
 * own, and people who are told of by their last names aren't told of twice.
 */
export function withPagesNaming(
  context: EngineContext,
  docId: string,
  phrases: NameElsewhere[],
  told: NameElsewhere[],
): NameElsewhere[] {
  const toldNames = told.map(({ name }) => wordsOf(name));
  const wanted = phrases
    .filter(({ name }) => TELLS_OF_SOMEBODY.test(name))
    .map(phrase => ({ phrase, words: soughtIn(phrase.name) }))
    .filter(({ words }) => isTelling(words.trim()) && !toldNames.some(name => ` ${words} `.includes(` ${name} `)));
  for (const { index } of wanted.length ? context.pages(docId) : []) {
    if (context.skipBlocked(docId, index)) continue;
    const { words: onPage } = context.reading(docId, index, ALL_LETTERS);
    const [apart, joined] = [` ${onPage} `, onPage.replaceAll(' ', '')];
    for (const { phrase, words } of wanted)
      if ((words.startsWith(' ') ? apart : joined).includes(words)) phrase.pages.push(index);
  }
  return phrases.filter(({ pages, places }) => pages.length > 0 || Object.keys(places).length > 0);
}

/** Between blanks, so that only whole words are alike. Chinese, Thai and the like have none. */
function soughtIn(phrase: string): string {
  const words = wordsOf(phrase);
  return WRAPS_ANYWHERE.test(words) ? words.replaceAll(' ', '') : ` ${words} `;
}

/** Without those that stand only within a longer one, as the parts of a name that runs over the end of a line do. */
export function withoutParts(names: NameElsewhere[]): NameElsewhere[] {
  const isPartOf = (part: NameElsewhere, whole: NameElsewhere) =>
    whole.name.length > part.name.length &&
    soughtIn(whole.name).includes(soughtIn(part.name)) &&
    part.pages.every(page => whole.pages.includes(page)) &&
    (Object.keys(part.places) as NamedPlace[]).every(place => part.places[place]! <= (whole.places[place] ?? 0));
  return names.filter(part => !names.some(whole => isPartOf(part, whole)));
}
