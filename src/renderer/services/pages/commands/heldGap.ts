// A gap between pages that is chosen while a command may still be changing them.
import { tabFor } from '../../../state/store';
import { indexOf } from '../selection';

/** Answers where the gap is by then: before the same pages, however many others have come or gone. */
export function heldGap(docId: string, gap: number): () => number {
  const pagesNow = () => tabFor(docId)?.info.pages ?? [];
  const followers = pagesNow().slice(gap);
  return () => {
    const pages = pagesNow();
    const next = followers.find(({ id }) => indexOf(pages, id) >= 0);
    return next ? indexOf(pages, next.id) : pages.length;
  };
}
