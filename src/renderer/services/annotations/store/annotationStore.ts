// The annotations of the document in front, and which of them is selected or being typed into.
import { create } from 'zustand';
import type { AnnotationRef, AnnotationSpec, AnnotationSummary } from '../../../../shared/operations/annots';
import type { Matrix, Point, Quad } from '../../../../shared/pageSpaces';
import { pageModel, pRectToU, transformPoint, transformRect } from '../../../geometry';
import { openInspector } from '../../../app/panels';
import type { Dispose, PluginContext } from '../../../host/types';
import { host } from '../../../state/host';
import { holdDraft } from '../../../state/openEditors';
import { tabFor, useApp } from '../../../state/store';
import { findAgain } from '../../../viewer/edit-overlay/selectionItems';
import { DocumentFollower, type Listed } from '../../follow-document/DocumentFollower';
import { isTextPicture } from './descriptions';
import { listAnnotations } from './listAnnotations';

/** Page ids repeat between documents, so whatever is written later names its document too. */
export interface PageRef {
  docId: string;
  pageId: number;
}
export type AnnotRef = AnnotationRef & PageRef;
export type Annotation = AnnotationSummary & PageRef;

/** An annotation whose text is still to be typed. `point` is its top left corner. */
export interface AnnotationDraft extends PageRef {
  kind: 'note' | 'freetext';
  point: Point<'shown'>;
  spec: Partial<AnnotationSpec>;
  /** What the engine would not take at the last try. */
  refusedText?: string;
}

export interface TextSelectionDraft extends PageRef {
  quads: Quad<'shown'>[];
  text: string;
}

interface AnnotState extends Listed {
  items: Annotation[];
  selected: AnnotRef | null;
  /** Stands for an annotation that is still being made, and will be selected unless the person chooses otherwise until then. */
  awaited: object | null;
  editing: (AnnotRef & { refusedText?: string }) | null;
  popup: AnnotRef | null;
  draft: AnnotationDraft | null;
  textSelection: TextSelectionDraft | null;
}

const PROVIDER = 'annotations';
export const NOTHING_CHOSEN = { selected: null, awaited: null, editing: null, popup: null };
const EMPTY: AnnotState = { docId: null, revision: -1, items: [], ...NOTHING_CHOSEN, draft: null, textSelection: null };

export const useAnnots = create<AnnotState>(() => EMPTY);

type OpenEditor = Partial<Pick<AnnotState, 'draft' | 'editing'>>;

/** By document, until they are on a page again: another document or mode may be in front. Closing the tab asks about their text. */
const refusedEditors = new Map<string, { editor: OpenEditor; release: Dispose }>();

/** For an editor whose text was refused after it had closed. A new one that has taken its place hands over what it holds and goes. */
export function reopenEditor(docId: string, editor: OpenEditor): void {
  forgetRefusedEditor(docId);
  const isGone = editor.editing && useAnnots.getState().docId === docId && !findItem(editor.editing);
  if (isGone) return;
  const release = holdDraft(docId, () => false, { discard: () => forgetRefusedEditor(docId) });
  refusedEditors.set(docId, { editor, release });
  if (useApp.getState().activeId !== docId) return;
  useAnnots.setState(({ draft }) => (editor.draft && draft?.refusedText !== undefined ? {} : editor));
}

/** For the editor itself, which then holds its text. */
export function forgetRefusedEditor(docId: string): void {
  refusedEditors.get(docId)?.release();
  refusedEditors.delete(docId);
}

export const annotFollower = new DocumentFollower({
  notReady: 'Annotations are not ready yet.',
  held: () => useAnnots.getState(),
  list: (context, docId): Promise<Annotation[]> => listAnnotations(context.engine, docId, useAnnots.getState()),
  empty: () => useAnnots.setState(EMPTY),
  take(items, { docId, revision }) {
    const ifListed = <Ref extends AnnotRef>(ref: Ref | null) => (items.some(item => sameRef(item, ref)) ? ref : null);
    const refused = refusedEditors.get(docId)?.editor;
    useAnnots.setState(({ selected, editing, popup, draft, textSelection }) => ({
      docId,
      revision,
      items,
      selected: ifListed(selected),
      editing: ifListed(refused?.editing ?? editing),
      popup: ifListed(popup),
      draft: draft?.docId === docId ? draft : (refused?.draft ?? null),
      textSelection: textSelection?.docId === docId ? textSelection : null,
    }));
  },
});

export function connectAnnotStore(context: PluginContext): Dispose {
  const disconnect = annotFollower.connect(context);
  let published: AnnotRef | null = null;
  const isStillShown = () => context.selection.get().some(({ providerId }) => providerId === PROVIDER);
  const unsubscribe = useAnnots.subscribe(({ selected, items }, before) => {
    if (selected === before.selected && items === before.items) return;
    // The list is read anew after every change, when the person may long have selected something else.
    if (selected === published && !isStillShown()) return;
    publishSelection(context);
    published = findItem(selected, items) ? selected : null;
  });
  return () => {
    unsubscribe();
    disconnect();
  };
}

export function isOnPage(ref: PageRef | null, page: PageRef): boolean {
  return ref?.pageId === page.pageId && ref.docId === page.docId;
}

export function sameRef(a: AnnotRef | null, b: AnnotRef | null): boolean {
  return a !== null && b !== null && a.id === b.id && isOnPage(a, b);
}

export function refOf({ docId, pageId, id }: AnnotRef): AnnotRef {
  return { docId, pageId, id };
}

export function findItem(ref: AnnotRef | null, items = useAnnots.getState().items): Annotation | undefined {
  return ref ? items.find(item => sameRef(item, ref)) : undefined;
}

/** To be called before an annotation is made: by the time it is there, the person may have selected another, and Delete is meant for that. */
export function selectOnceMade(): (made: AnnotRef, options?: { inspector?: boolean }) => void {
  const awaited = {};
  const before = host.ctx.selection.get();
  useAnnots.setState({ awaited });
  return (made, options) => {
    // After a switch of modes it may be a picture or a paragraph. One that was chosen before is listed anew after a change.
    const chosen = host.ctx.selection.get();
    const kept = findAgain(before, chosen);
    const hasOther = chosen.some(item => item.providerId !== PROVIDER && !kept.includes(item));
    if (useAnnots.getState().awaited === awaited && !hasOther) select(made, options);
  };
}

/** An annotation of a document that is no longer in front is not selected. */
export function select(ref: AnnotRef | null, { inspector = false } = {}): void {
  const { docId, selected, editing, popup, textSelection } = useAnnots.getState();
  useAnnots.setState({ awaited: null });
  if ((ref && ref.docId !== docId) || (sameRef(ref, selected) && !inspector)) return;
  useAnnots.setState({
    selected: ref && refOf(ref),
    editing: sameRef(ref, editing) ? editing : null,
    popup: sameRef(ref, popup) ? popup : null,
    textSelection: ref ? null : textSelection,
  });
  if (ref && inspector) openInspector();
}

/** Until it is listed there: on a page that is slow to draw, a move would seem refused, and be made once more. */
export function showTransformed(ref: AnnotRef, matrix: Matrix<'shown'>): void {
  const moved = (points: Point<'shown'>[]) => points.map(point => transformPoint(matrix, point));
  const transformed = ({ bounds, rect, vertices, line, ink }: Annotation) => ({
    bounds: transformRect(matrix, bounds),
    rect: rect && transformRect(matrix, rect),
    vertices: vertices && moved(vertices),
    line: line && (moved(line) as typeof line),
    ink: ink?.map(moved),
  });
  useAnnots.setState(({ items }) => ({
    items: items.map(item => (sameRef(item, ref) ? { ...item, ...transformed(item) } : item)),
  }));
}

/** Opens a text box's editor or a note's pop-up. Answers whether the annotation has either. */
export function openForTyping(item: Annotation): boolean {
  const ref = refOf(item);
  if (item.type === 'FreeText' || isTextPicture(item)) useAnnots.setState({ selected: ref, editing: ref, awaited: null });
  else if (item.type === 'Text') useAnnots.setState({ selected: ref, popup: ref, awaited: null });
  else return false;
  return true;
}

function publishSelection({ selection }: PluginContext): void {
  const item = findItem(useAnnots.getState().selected);
  const page = item && tabFor(item.docId)?.info.pages.find(({ id }) => id === item.pageId);
  if (item && page) {
    const { docId, pageId, id } = item;
    const bounds = pRectToU(pageModel(docId, page), item.bounds);
    selection.set([{ id: `annot:${pageId}:${id}`, providerId: PROVIDER, kind: 'annotation', docId, pageId, bounds, data: item }]);
  } else if (selection.get().some(({ providerId }) => providerId === PROVIDER)) {
    selection.set([]);
  }
}
