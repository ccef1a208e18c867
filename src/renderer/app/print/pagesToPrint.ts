// Which pages a print run takes.
import type { PageInfo } from '../../../shared/documents';
import { MOST_PRINTED_PAGES } from '../../../shared/limits';
import { blockedPages } from '../../state/notShown';
import { parsePrintRange } from './parsePrintRange';

/** Throws a sentence for the user where `range` can't be printed. */
export function pagesToPrint(docId: string, pages: PageInfo[], range: string): PageInfo[] {
  const chosen = parsePrintRange(range, pages.length).map(index => pages[index]!);
  const blocked = blockedPages(docId);
  // The job would refuse them too, but only after 500 were drawn.
  if (chosen.filter(page => !blocked.includes(page.id)).length > MOST_PRINTED_PAGES) {
    throw new Error(`Print job is limited to ${MOST_PRINTED_PAGES} pages.`);
  }
  return chosen;
}
