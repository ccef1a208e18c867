// How the page tools word counts, page ranges and failures.
import { messageOf, NOTHING_TO_REMOVE, REFUSED_CHOICES } from '../../../shared/errorCodes';
import { ascending, parsePageRange } from '../../../shared/pages/pageRange';
import { bareMessage, errorText, WENT_WRONG } from '../../kit/errorText';

/** A count with its digits grouped, and its noun: "1 page", "1,204 pages". */
export function groupedPlural(count: number, one: string, many = `${one}s`): string {
  return `${count.toLocaleString()} ${count === 1 ? one : many}`;
}

/** The 0-based indices 7, 0, 1, 2 and 4 are "1-3, 5, 8". */
export function formatPageRange(indices: number[]): string {
  const runs: { first: number; last: number }[] = [];
  for (const index of ascending(new Set(indices))) {
    const run = runs.at(-1);
    if (run?.last === index - 1) run.last = index;
    else runs.push({ first: index, last: index });
  }
  return runs.map(({ first, last }) => (first === last ? `${first + 1}` : `${first + 1}-${last + 1}`)).join(', ');
}

const FILES_NAMED = 3;

/** For pages that took with them the last that an attached file belonged to. */
export function goneFilesText(names: string[]): string {
  const named = names.slice(0, FILES_NAMED).map(name => `“${name}”`);
  const more = names.length - named.length;
  const list = more > 0 ? `${named.join(', ')} and ${more} more` : named.join(', ');
  const [files, them] = names.length === 1 ? ['attached file', 'it'] : ['attached files', 'them'];
  return `The ${files} ${list} belonged only to the removed pages and went with them. Undo (Ctrl+Z) brings ${them} back.`;
}

/** What is wrong with a typed range; null when it gives at least one page. */
export function rangeError(input: string, pageCount: number, options?: { keepOrder?: boolean }): string | null {
  try {
    return parsePageRange(input, pageCount, options).length ? null : 'Choose at least one page.';
  } catch (error) {
    return messageOf(error);
  }
}

const withoutErrorPrefixes = (text: string) => text.replace(/^(Error:\s*)+/, '');
/** What the check of a request's payload reports. */
const SCHEMA_REPORT = /^\$?ZodError|"code"\s*:\s*"/;

/** One sentence for a toast or a dialog. */
export function friendlyError(error: unknown): string {
  const text = withoutErrorPrefixes(bareMessage(withoutErrorPrefixes(messageOf(error))));
  if (SCHEMA_REPORT.test(text)) return REFUSED_CHOICES;
  if (text.includes(NOTHING_TO_REMOVE)) return 'There is nothing to remove on these pages.';
  if (text.includes('PASSWORD')) return 'This file is protected with a password.';
  return text && errorText(error) !== WENT_WRONG ? text : 'The pages could not be changed.';
}
