// The changes that the window asks of annotations. Each tells its own failure, and answers once the store shows the result.
import type { OpResult } from '../../../../shared/documents';
import { hasCode, NOTHING_TO_FLATTEN } from '../../../../shared/errorCodes';
import type {
  AnnotationPatch,
  AnnotationSpec,
  CreateAnnotationRequest,
  FlattenScope,
} from '../../../../shared/operations/annots';
import type { Matrix } from '../../../../shared/pageSpaces';
import { pageNumbersText, plural } from '../../../../shared/plural';
import type { Engine } from '../../../engine-client/types';
import { errorText } from '../../../kit/errorText';
import type { Turn } from '../../../state/DocumentQueue';
import { queueOf } from '../../../state/engine';
import { endEditors } from '../../../state/openEditors';
import { useApp } from '../../../state/store';
import { speak, toast } from '../../../state/ui';
import {
  annotFollower,
  findItem,
  NOTHING_CHOSEN,
  refOf,
  sameRef,
  selectOnceMade,
  useAnnots,
  type AnnotRef,
  type PageRef,
} from './annotationStore';
import { tellIfCovering } from './coverings';
import { labelFor } from './descriptions';
import { noteChange } from './listAnnotations';

interface CreateOptions {
  label?: string;
  /** The annotation whose place the new one takes, with its id and its replies. */
  replaces?: number;
}

export function authorName(): string {
  return useApp.getState().settings.authorName.trim();
}

export function report(error: unknown): void {
  toast(hasCode(error, NOTHING_TO_FLATTEN) ? 'There is nothing to flatten.' : errorText(error));
}

/** The parts of a `prepared` change have its turn, and leave the list to it. */
async function change<Result extends OpResult>(
  docId: string,
  send: (engine: Engine) => Promise<Result>,
  turn?: Turn,
): Promise<Result | null> {
  const sendNow = () => send(annotFollower.context.engine);
  const result = await (turn ? turn.join(sendNow) : queueOf(docId).change(sendNow)).catch(error => {
    report(error);
    return null;
  });
  if (result) noteChange(docId, result);
  if (!turn) await annotFollower.refresh(true);
  return result;
}

/** For what has to be got ready before it is sent, such as fonts to measure a text: it has its place in the document meanwhile. */
export async function prepared<T>(docId: string, work: (turn: Turn) => Promise<T>): Promise<T> {
  const answer = await queueOf(docId).change(work);
  await annotFollower.refresh(true);
  return answer;
}

/** For such a change, where its place matters: the store may still show the annotation where it was before the last change. */
export async function asItIsNow<Known extends AnnotRef>(known: Known): Promise<Known> {
  const { docId, pageId, id } = known;
  // The change itself tells what is wrong.
  const listed = await annotFollower.context.engine.call('annots.list', { docId, pageId }).catch(() => undefined);
  return { ...known, ...listed?.items.find(item => item.id === id) };
}

/** The parts of a `prepared` change are not in the list yet. */
async function tellOnceListed(ref: AnnotRef): Promise<void> {
  await annotFollower.refresh();
  await tellIfCovering(ref);
}

/** What `createAnnotation` sends. */
export function creation({ docId, pageId }: PageRef, spec: AnnotationSpec, { label, replaces }: CreateOptions = {}) {
  const signed = { ...spec, author: (spec.author ?? authorName()) || undefined };
  return { method: 'annots.create', args: { docId, pageId, spec: signed, label, replaces } } as const;
}

export function createAnnotation(page: PageRef, spec: AnnotationSpec, turn?: Turn): Promise<AnnotRef | null> {
  return sendCreation(creation(page, spec).args, turn);
}

export async function createAndSelect(page: PageRef, spec: AnnotationSpec, options?: { inspector: boolean }): Promise<void> {
  const selectMade = selectOnceMade();
  const made = await createAnnotation(page, spec);
  if (!made) return;
  selectMade(made, options);
  sayAdded(made);
}

export function sayAdded(made: AnnotRef): void {
  const item = findItem(made);
  if (item) speak(`${labelFor(item)} added on page ${item.pageIndex + 1}`);
}

export async function sendCreation(args: CreateAnnotationRequest, turn?: Turn): Promise<AnnotRef | null> {
  const { docId, pageId } = args;
  const result = await change(docId, engine => engine.call('annots.create', args), turn);
  const made = result && { docId, pageId, id: result.annotId };
  if (made) void tellOnceListed(made);
  return made;
}

export async function updateAnnotation(ref: AnnotRef, patch: AnnotationPatch, label: string, turn?: Turn): Promise<boolean> {
  const args = { ...refOf(ref), patch, label };
  const isChanged = (await change(ref.docId, engine => engine.call('annots.update', args), turn)) !== null;
  if (isChanged) void tellOnceListed(ref);
  return isChanged;
}

export async function transformAnnotation(ref: AnnotRef, matrix: Matrix<'shown'>, label: string): Promise<boolean> {
  const { docId, pageId, id } = ref;
  const args = { docId, pageId, ids: [id], matrix, label };
  const isMoved = (await change(docId, engine => engine.call('annots.transform', args))) !== null;
  if (isMoved) void tellIfCovering(ref);
  return isMoved;
}

const LOCKED = 'Whoever made this comment has locked it against changes. Delete it all the same?';
const beingDeleted = new Set<string>();

/** A second press, while the first is on its way, does nothing. */
export async function deleteAnnotation(ref: AnnotRef): Promise<void> {
  const { docId, pageId, id } = ref;
  const key = `${docId} ${pageId} ${id}`;
  if (beingDeleted.has(key)) return;
  beingDeleted.add(key);
  const item = findItem(ref);
  try {
    if (item?.locked && !(await annotFollower.context.ui.confirm(LOCKED))) return;
    // A change of it that still waits would be sent afterwards, and be refused.
    void endEditors(docId);
    const deleted = await change(docId, async engine => {
      const result = await engine.call('annots.delete', { docId, items: [{ pageId, id }] });
      unselect(ref);
      return result;
    });
    if (deleted && item) speak(`${labelFor(item)} deleted`);
  } finally {
    beingDeleted.delete(key);
  }
}

export function replyTo({ docId, pageId, id }: AnnotRef, contents: string) {
  return { method: 'annots.reply', args: { docId, pageId, parentId: id, contents, author: authorName() } } as const;
}

export async function replyToAnnotation(parent: AnnotRef, contents: string): Promise<boolean> {
  return (await change(parent.docId, engine => engine.call('annots.reply', replyTo(parent, contents).args))) !== null;
}

export async function flattenAnnotations(docId: string, scope: FlattenScope, refs?: AnnotRef[]): Promise<void> {
  const items = refs?.map(({ pageId, id }) => ({ pageId, id }));
  const result = await change(docId, engine => engine.call('annots.flatten', { docId, scope, items }));
  if (!result) return;
  const { baked, kept } = result;
  if (scope !== 'selected') toast(flattenedText(scope === 'fill-sign' ? 'item' : 'comment', baked, kept));
}

function flattenedText(noun: string, baked: number, kept: number[]): string {
  const flattened = `${plural(baked, noun)} flattened into the page.`;
  if (kept.length === 0) return flattened;
  const pages = [...new Set(kept)].map(index => index + 1);
  const [stay, them] = kept.length === 1 ? ['stays', 'it'] : ['stay', 'them'];
  const where = `${pages.length === 1 ? 'page' : 'pages'} ${pageNumbersText(pages)}`;
  return `${flattened} ${plural(kept.length, noun)} on ${where} ${stay}: a form field or film there would hide ${them}.`;
}

/** The person may be typing into another one by now. */
function unselect(gone: AnnotRef): void {
  useAnnots.setState(state => (sameRef(state.selected, gone) ? NOTHING_CHOSEN : state));
}
