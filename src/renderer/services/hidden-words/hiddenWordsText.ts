import type { HiddenWords } from '../../../shared/operations/core';
import { pageCountText, pageNumbersText, PAGES_NAMED } from '../../../shared/plural';

/** What both searches say of scans, and of other pages whose words are pictures, shapes or letters of an unknown kind. */
export function hiddenWordsText(pages: ReadonlyMap<number, HiddenWords>): string {
  const kinds = new Set(pages.values());
  const numbers = [...pages.keys()];
  const named =
    numbers.length > PAGES_NAMED
      ? pageCountText(numbers.length)
      : `${numbers.length === 1 ? 'page' : 'pages'} ${pageNumbersText(numbers)}`;
  if (kinds.has('recognised')) return `${kinds.size === 1 ? 'Recognised words' : 'Words'} on ${named} may be misread or missed`;
  return `${kinds.has('many') ? 'Words' : 'A few words'} on ${named} are pictures or shapes, which no search finds`;
}
