// Puts the pages of files, or of another open document, into a document.
import type { CopyResult, PageSize, PageSource } from '../../../../shared/operations/pages';
import type { PageRangeText } from '../../../../shared/pages/pageRange';
import type { Turn } from '../../../state/DocumentQueue';
import { queueOf } from '../../../state/engine';
import { toast } from '../../../state/ui';
import { pageOp } from '../pageOp';
import { groupedPlural } from '../pageTexts';
import { selectionToCome } from '../store';
import type { FileToInsert } from './sourceFiles';

export interface InsertOptions {
  /** Holds for every file. */
  pages?: PageRangeText;
  /** The size of the pages that pictures become. */
  fitTo?: PageSize;
  /** For pages that were cut out of this document: what tied them to the others comes back, too. */
  returning?: boolean;
  /** Tells how many pages have arrived. */
  announce?: boolean;
  /** Where a failure is told, if not in a toast. */
  tell?(failure: string): void;
  /** Of the command that this is a part of. */
  turn?: Turn;
  /** For the new pages, from the beginning of a command that has had to wait for them. */
  select?(ids: number[]): void;
}

const isPdfName = (name: string) => /\.pdf$/i.test(name);

/** With a copy of the bytes: the engine takes those that it is sent. */
export function pageSourceOf({ name, bytes }: FileToInsert, { pages, fitTo }: InsertOptions = {}): PageSource {
  return { bytes: bytes.slice(0), name, pages: pages || undefined, fitTo: isPdfName(name) ? undefined : fitTo };
}

/** Answers the ids of the new pages, which are then selected; null when there was nothing to insert, or a failure. */
export async function insertFiles(
  docId: string,
  at: number,
  files: FileToInsert[],
  options?: InsertOptions,
): Promise<number[] | null> {
  if (!files.length) return null;
  const sources = files.map(file => pageSourceOf(file, options));
  const { returning, tell, turn, select = selectionToCome(docId) } = options ?? {};
  const result = await pageOp('pages.insertFrom', { docId, at, sources, returning }, { tell, turn });
  if (!result) return null;
  const { inserted = [] } = result;
  select(inserted);
  notifyArrival(options?.announce && `Inserted ${groupedPlural(inserted.length, 'page')}.`, result);
  return inserted;
}

/** In one toast, since each takes the place of the one before. */
export function notifyArrival(news: string | undefined | false, { renamedFields: { length: renamed } }: CopyResult): void {
  const renaming = renamed && `${renamed} form ${renamed === 1 ? 'field was' : 'fields were'} renamed to keep names unique.`;
  const sentences = [news, renaming].filter(Boolean);
  if (sentences.length) toast(sentences.join(' '));
}

/** Answers how many pages have arrived. Both documents are asked at once, so that neither waits for what was asked later. */
export async function copyPagesTo(fromDocId: string, ids: number[], toDocId: string, gap: () => number): Promise<number> {
  const extracted = pageOp('pages.extract', { docId: fromDocId, pageIds: ids });
  const inserted = await queueOf(toDocId).changeAll(async turn => {
    const select = selectionToCome(toDocId);
    return insertFiles(toDocId, gap(), (await extracted)?.files ?? [], { turn, select });
  });
  return inserted?.length ?? 0;
}
