// Goes through some pages of a document's copy. A page that can't be drawn is left out, and doesn't end the export.
import type { DocumentInfo, PageInfo } from '../../../shared/documents';
import { pageNotShown } from '../../engine-client/errors';

/** Answers the numbers of the pages that were left out. `position` counts within `indices`. */
export async function eachPageOfCopy(
  copy: DocumentInfo,
  indices: number[],
  signal: AbortSignal,
  work: (page: PageInfo, position: number) => Promise<unknown>,
): Promise<number[]> {
  const leftOut: number[] = [];
  for (const [position, index] of indices.entries()) {
    signal.throwIfAborted();
    await work(copy.pages[index]!, position).catch(error => {
      if (!pageNotShown(error)) throw error;
      leftOut.push(index + 1);
    });
  }
  return leftOut;
}
