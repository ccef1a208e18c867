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
import type { Engine } from '../../../engine-client/types';
import { errorText } from '../../../kit/errorText';
import { settleEdits } from '../../../state/pendingEdits';
import { useApp } from '../../../state/store';
import { toast } from '../../../state/ui';
import {
  annotFollower,
  findItem,
  NOTHING_CHOSEN,
  sameRef,
  selectOnceMade,
  useAnnots,
  type AnnotRef,
  type PageRef,
} from './annotationStore';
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

async function change<Result extends OpResult>(docId: string, send: (engine: Engine) => Promise<Result>): Promise<Result | null> {
  const result = await send(annotFollower.context.engine).catch(error => {
    report(error);
    return null;
  });
  if (result) noteChange(docId, result);
  await annotFollower.refresh(true);
  return result;
}

/** What `createAnnotation` sends. */
export function creation({ docId, pageId }: PageRef, spec: AnnotationSpec, { label, replaces }: CreateOptions = {}) {
  const signed = { ...spec, author: (spec.author ?? authorName()) || undefined };
  return { method: 'annots.create', args: { docId, pageId, spec: signed, label, replaces } } as const;
}

export function createAnnotation(page: PageRef, spec: AnnotationSpec): Promise<AnnotRef | null> {
  return sendCreation(creation(page, spec).args);
}

export async function createAndSelect(page: PageRef, spec: AnnotationSpec, options?: { inspector: boolean }): Promise<void> {
  const selectMade = selectOnceMade();
  const made = await createAnnotation(page, spec);
  if (made) selectMade(made, options);
}

export async function sendCreation(args: CreateAnnotationRequest): Promise<AnnotRef | null> {
  const { docId, pageId } = args;
  const result = await change(docId, engine => engine.call('annots.create', args));
  return result && { docId, pageId, id: result.annotId };
}

export async function updateAnnotation({ docId, pageId, id }: AnnotRef, patch: AnnotationPatch, label: string): Promise<boolean> {
  return (await change(docId, engine => engine.call('annots.update', { docId, pageId, id, patch, label }))) !== null;
}

export async function transformAnnotation(
  { docId, pageId, id }: AnnotRef,
  matrix: Matrix<'shown'>,
  label: string,
): Promise<boolean> {
  return (await change(docId, engine => engine.call('annots.transform', { docId, pageId, ids: [id], matrix, label }))) !== null;
}

const LOCKED = 'Whoever made this comment has locked it against changes. Delete it all the same?';
const beingDeleted = new Set<string>();

/** A second press, while the first is on its way, does nothing. */
export async function deleteAnnotation(ref: AnnotRef): Promise<void> {
  const { docId, pageId, id } = ref;
  const key = `${docId} ${pageId} ${id}`;
  if (beingDeleted.has(key)) return;
  beingDeleted.add(key);
  try {
    // A change of it that still waits would be sent afterwards, and be refused.
    await settleEdits(docId);
    if (findItem(ref)?.locked && !(await annotFollower.context.ui.confirm(LOCKED))) return;
    await change(docId, async engine => {
      const result = await engine.call('annots.delete', { docId, items: [{ pageId, id }] });
      unselect(ref);
      return result;
    });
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

/** Answers how many were flattened. */
export async function flattenAnnotations(docId: string, scope: FlattenScope, refs?: AnnotRef[]): Promise<number> {
  const items = refs?.map(({ pageId, id }) => ({ pageId, id }));
  const result = await change(docId, engine => engine.call('annots.flatten', { docId, scope, items }));
  return result?.baked ?? 0;
}

/** The person may be typing into another one by now. */
function unselect(gone: AnnotRef): void {
  useAnnots.setState(state => (sameRef(state.selected, gone) ? NOTHING_CHOSEN : state));
}
