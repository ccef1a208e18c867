// Makes comments a part of their pages, after asking.
import { NEVER_FLATTENED } from '../../../shared/operations/annots';
import { plural } from '../../../shared/plural';
import { annotFollower, useAnnots, type AnnotRef } from '../../services/annotations/store/annotationStore';
import { flattenAnnotations } from '../../services/annotations/store/changes';
import { isComment } from '../../services/annotations/store/descriptions';
import { settleEdits } from '../../state/pendingEdits';
import { toast } from '../../state/ui';

function confirmFlatten(what: string, count = 1): Promise<boolean> {
  const [they, comments] = count === 1 ? ['It becomes', 'a comment'] : ['They become', 'comments'];
  return annotFollower.context.ui.confirm(
    `Flatten ${what} into the page? ${they} part of the page content and can no longer be edited as ${comments}. You can undo this.`,
  );
}

export async function flattenComment(ref: AnnotRef): Promise<void> {
  if ((await settleEdits(ref.docId)) && (await confirmFlatten('this comment')))
    await flattenAnnotations(ref.docId, 'selected', [ref]);
}

export async function flattenAllComments(docId: string): Promise<void> {
  if (!(await settleEdits(docId))) return;
  await annotFollower.refresh();
  const count = useAnnots
    .getState()
    .items.filter(item => item.docId === docId && isComment(item) && !NEVER_FLATTENED.includes(item.type)).length;
  if (count === 0) return toast('There are no comments to flatten.');
  if (!(await confirmFlatten(count === 1 ? 'the comment' : `all ${count} comments`, count))) return;
  const baked = await flattenAnnotations(docId, 'comments');
  if (baked > 0) toast(`${plural(baked, 'comment')} flattened into the page.`);
}
