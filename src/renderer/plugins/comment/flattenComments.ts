// Makes comments a part of their pages, after asking.
import { NEVER_FLATTENED } from '../../../shared/operations/annots';
import {
  annotFollower,
  findItem,
  useAnnots,
  type Annotation,
  type AnnotRef,
} from '../../services/annotations/store/annotationStore';
import { flattenAnnotations } from '../../services/annotations/store/changes';
import { isComment } from '../../services/annotations/store/descriptions';
import { threadsOf } from '../../services/annotations/store/threads';
import { queueOf } from '../../state/engine';
import { toast } from '../../state/ui';

/** Only these show on the page what is written in them. */
const SHOW_TEXT = ['FreeText', 'Stamp'];

function confirmFlatten(what: string, comments: Annotation[]): Promise<boolean> {
  const { repliesTo } = threadsOf(useAnnots.getState().items);
  const going = [...comments.filter(({ type }) => !SHOW_TEXT.includes(type)), ...comments.flatMap(repliesTo)];
  const losesText = going.some(({ contents }) => contents.trim());
  const [they, edited] = comments.length === 1 ? ['It becomes', 'a comment'] : ['They become', 'comments'];
  return annotFollower.context.ui.confirm(
    `Flatten ${what} into the page? ${they} part of the page content and can no longer be edited as ${edited}. ` +
      `${losesText ? 'Text that only the comments list shows, such as that of notes and replies, is removed. ' : ''}You can undo this.`,
  );
}

export async function flattenComment(ref: AnnotRef): Promise<void> {
  if (!(await queueOf(ref.docId).ask(() => true))) return;
  const comment = findItem(ref);
  if (comment && (await confirmFlatten('this comment', [comment]))) await flattenAnnotations(ref.docId, 'selected', [ref]);
}

export async function flattenAllComments(docId: string): Promise<void> {
  if (!(await queueOf(docId).ask(() => true))) return;
  await annotFollower.refresh();
  const comments = useAnnots
    .getState()
    .items.filter(item => item.docId === docId && isComment(item) && !item.hidden && !NEVER_FLATTENED.includes(item.type));
  if (comments.length === 0) return toast('There are no comments to flatten.');
  if (!(await confirmFlatten(comments.length === 1 ? 'the comment' : `all ${comments.length} comments`, comments))) return;
  await flattenAnnotations(docId, 'comments');
}
