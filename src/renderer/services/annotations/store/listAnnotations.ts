// Lists a document's annotations. Thousands of them take long to read and to hand over, so after a change of ours only its pages are asked.
import type { OpResult } from '../../../../shared/documents';
import type { AnnotationSummary } from '../../../../shared/operations/annots';
import type { Engine } from '../../../engine-client/types';
import { tabFor } from '../../../state/store';
import type { Listed } from '../../follow-document/DocumentFollower';

type Item = AnnotationSummary & { docId: string };

/** The pages that each revision has changed, for the document that was changed last. */
let noted = { docId: '', pages: new Map<number, number[]>() };

export function noteChange(docId: string, { revision, changedPages }: Pick<OpResult, 'revision' | 'changedPages'>): void {
  if (noted.docId !== docId) noted = { docId, pages: new Map() };
  if (changedPages !== 'all') noted.pages.set(revision, changedPages);
}

/** Nothing unless every revision since `held` was noted. */
function pagesChangedSince(held: Listed, docId: string): number[] | undefined {
  const count = (tabFor(docId)?.info.revision ?? 0) - held.revision;
  if (held.docId !== docId || noted.docId !== docId || count <= 0) return undefined;
  const changes = Array.from({ length: count }, (_, index) => noted.pages.get(held.revision + 1 + index));
  return changes.every(pages => pages !== undefined) ? [...new Set(changes.flat())] : undefined;
}

export async function listAnnotations(engine: Engine, docId: string, held: Listed & { items: Item[] }): Promise<Item[]> {
  const list = async (pageId?: number) =>
    (await engine.call('annots.list', { docId, pageId })).items.map(item => ({ ...item, docId }));
  const changed = pagesChangedSince(held, docId);
  if (!changed) return list();
  const fresh = await Promise.all(changed.map(list));
  const kept = held.items.filter(item => !changed.includes(item.pageId));
  return kept.concat(...fresh).sort((a, b) => a.pageIndex - b.pageIndex);
}
