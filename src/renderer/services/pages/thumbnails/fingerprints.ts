// Keeps the fingerprints of pages known, asking for each once a revision.
import { PRIORITY } from '../../../engine-client/priorities';
import { pageContext } from '../pageContext';
import { useOrganize } from '../store';

/** By document id and page id: the revision at which the fingerprint was last read. */
const readAt = new Map<string, Map<number, number>>();
/** The questions under way, as "document:revision:page". */
const asked = new Set<string>();

/** Returns at once; the answers arrive in the organize store. A failure leaves the pages to be asked for again. */
export function wantFingerprints(
  docId: string,
  revision: number,
  pageIds: number[],
  priority: number = PRIORITY.fingerprints,
): void {
  const read = readAt.get(docId) ?? new Map<number, number>();
  readAt.set(docId, read);
  const questionOf = (pageId: number) => `${docId}:${revision}:${pageId}`;
  const needed = pageIds.filter(pageId => read.get(pageId) !== revision && !asked.has(questionOf(pageId)));
  if (!needed.length) return;

  async function ask() {
    const values = await pageContext().engine.call('pages.fingerprints', { docId, pageIds: needed }, { priority });
    if (readAt.get(docId) !== read) return;
    for (const pageId of needed) read.set(pageId, Math.max(revision, read.get(pageId) ?? revision));
    useOrganize.getState().mergeFingerprints(docId, values);
  }
  for (const pageId of needed) asked.add(questionOf(pageId));
  void ask()
    .catch(() => {})
    .finally(() => needed.forEach(pageId => asked.delete(questionOf(pageId))));
}

export function keepFingerprintsOf(openDocIds: ReadonlySet<string>): void {
  for (const docId of readAt.keys()) if (!openDocIds.has(docId)) readAt.delete(docId);
}
