// Who redacts one "Acme Ltd" must hear of the others.
import type { LastNameElsewhere } from '../../shared/operations/redact';
import { WRAPS_ANYWHERE } from '../core/findText';
import type { EngineContext } from '../document/context';
import { ALL_LETTERS, wordsOf } from './allLetters';
import { isTelling } from './outOfSight';

/** Names, numbers, and all words of scripts without capitals. Others may mean anything. */
const TELLS_OF_SOMEBODY = /[\p{Lu}\p{Lo}\p{N}]/u;

/**
 * The indexes of the pages whose content still has one of these phrases. Comments and fields are places of their own, and people who
 * are told of by their last names aren't told of twice.
 */
export function pagesNaming(context: EngineContext, docId: string, phrases: string[], told: LastNameElsewhere[]): number[] {
  const toldNames = told.map(({ name }) => wordsOf(name));
  const wanted = [...new Set(phrases.filter(phrase => TELLS_OF_SOMEBODY.test(phrase)).map(soughtIn))].filter(
    words => isTelling(words.trim()) && !toldNames.some(name => ` ${words} `.includes(` ${name} `)),
  );
  if (!wanted.length) return [];
  return context.pages(docId).flatMap(({ index }) => {
    if (context.skipBlocked(docId, index)) return [];
    const { words } = context.reading(docId, index, ALL_LETTERS);
    const [apart, joined] = [` ${words} `, words.replaceAll(' ', '')];
    return wanted.some(phrase => (phrase.startsWith(' ') ? apart : joined).includes(phrase)) ? index : [];
  });
}

/** Between blanks, so that only whole words are alike. Chinese, Thai and the like have none. */
function soughtIn(phrase: string): string {
  const words = wordsOf(phrase);
  return WRAPS_ANYWHERE.test(words) ? words.replaceAll(' ', '') : ` ${words} `;
}
