// The actions of the Bookmarks panel for one document. An edit sends the whole tree, and so is made on the tree as the document has
// it when its turn comes: built on an older one, it would take back what happened since.
import { createStore } from 'zustand';
import type { EngineCall } from '../../../../shared/engineOperations';
import type { OutlineNode } from '../../../../shared/operations/outline';
import { PRIORITY } from '../../../engine-client/priorities';
import type { PluginContext } from '../../../host/types';
import { queueOf } from '../../../state/engine';
import { holdEdit } from '../../../state/openEditors';
import { tabFor, useApp } from '../../../state/store';
import { revealPage } from '../../../viewer/viewerHandle';
import { toastFailure } from '../documentPanel';
import { NEW_ID, newBookmark, UNTITLED } from './newBookmark';
import { afterReading, revealing, type Editing, type PanelState, type SentEdit } from './panelState';
import { findNode, flatten, insertNode, removeNode, renameNode, type Tree } from './tree';

/** Answers nothing when there is nothing to send. */
type Edit = (tree: Tree) => Tree | undefined;

export class BookmarkEditor {
  readonly store = createStore<PanelState>(() => ({ expanded: new Set() }));
  /** Settles when every edit that was asked for has ended. */
  private edits = Promise.resolve();
  private reading?: { revision: number; done: Promise<void> };
  /** The edit that has been written and not read back yet. */
  private sent?: SentEdit;

  constructor(
    private readonly context: PluginContext,
    readonly docId: string,
  ) {}

  /** Follows the document until the answered function is called. */
  start(): () => void {
    void this.load();
    const unsubscribe = useApp.subscribe(() => void this.load());
    const release = holdEdit(this.docId, () => this.finishEdit(true), { unsent: () => this.unsentEdit() });
    return () => {
      unsubscribe();
      void this.finishEdit(true).then(release);
    };
  }

  select(id: string): void {
    this.store.setState({ selected: id, reveal: { id } });
  }

  go({ id, pageIndex }: OutlineNode): void {
    this.select(id);
    if (pageIndex !== null) revealPage(this.docId, pageIndex);
  }

  toggle(id: string): void {
    void this.finishEdit(true);
    const expanded = new Set(this.state.expanded);
    if (!expanded.delete(id)) expanded.add(id);
    this.store.setState({ expanded });
  }

  /** Shows a new bookmark for the current page, to be named. Nothing is sent before that is finished. */
  add(): void {
    const queue = queueOf(this.docId);
    const pageInView = () => newBookmark(this.docId);
    // A click on a page that still has to wait comes first.
    const found = queue.hasWaitingKey ? queue.follow(pageInView).catch(() => undefined) : pageInView();
    void this.edits.then(async () => {
      const node = await found;
      await this.load();
      const { tree = [], selected, editing } = this.state;
      if (!node || editing) return;
      const draft = insertNode(tree, node, selected);
      const naming = { selected: NEW_ID, editing: { id: NEW_ID, text: node.title, shownTitle: node.title } };
      this.store.setState({ draft, ...naming, ...revealing(this.state.expanded, draft, NEW_ID) });
    });
  }

  rename({ id, title }: OutlineNode): void {
    if (id === NEW_ID) return;
    this.select(id);
    this.store.setState({ editing: { id, text: title, shownTitle: title } });
  }

  type(text: string): void {
    this.store.setState(({ editing }) => ({ editing: editing && { ...editing, text } }));
  }

  /** Ends the renaming, if there is one. Settles when the document holds every edit made so far. */
  finishEdit(save: boolean): Promise<void> {
    const { editing } = this.state;
    if (!editing) return this.edits;
    this.store.setState({ editing: undefined });
    const naming = save ? this.namingOf(editing) : undefined;
    if (editing.id === NEW_ID) this.store.setState({ draft: naming?.draft });
    if (naming) this.commit(naming.label, naming.edit);
    return this.edits;
  }

  async remove({ id, title, children }: OutlineNode): Promise<void> {
    const inside = flatten(children).length;
    if (inside > 0 && !(await this.context.ui.confirm(`Delete "${title}" and the ${inside} bookmarks inside it?`))) return;
    this.store.setState({ selected: undefined });
    this.commit('Delete bookmark', tree => findNode(tree, id) && removeNode(tree, id));
  }

  /** The bookmark stays selected and in sight, wherever `edit` puts it. */
  move(id: string, edit: Edit): void {
    this.store.setState({ selected: id });
    this.commit('Move bookmark', edit, id);
  }

  private get state(): PanelState {
    return this.store.getState();
  }

  /** What the text in the title field does to the tree. A new bookmark is shown in a draft until it is written. */
  private namingOf({ id, text, shownTitle }: Editing): { label: string; edit: Edit; draft?: Tree } | undefined {
    const title = text.trim();
    if (id === NEW_ID) {
      const draft = this.state.draft && renameNode(this.state.draft, NEW_ID, title || UNTITLED);
      const place = draft && findNode(draft, NEW_ID);
      if (!place) return undefined;
      const edit: Edit = tree => insertNode(tree, place.node, place.siblings[place.index - 1]?.id);
      return { label: 'Add bookmark', edit, draft };
    }
    if (!title || text === shownTitle) return undefined;
    const edit: Edit = tree => {
      const node = findNode(tree, id)?.node;
      return node && node.title !== title ? renameNode(tree, id, title) : undefined;
    };
    return { label: 'Rename bookmark', edit };
  }

  /** For a recovery copy. */
  private async unsentEdit(): Promise<EngineCall[]> {
    const { editing } = this.state;
    const naming = editing && this.namingOf(editing);
    const tree = naming?.edit(await this.presentTree());
    return tree ? [{ method: 'outline.set', args: { docId: this.docId, tree, label: naming!.label } }] : [];
  }

  private commit(label: string, edit: Edit, movedId?: string): void {
    const { docId, context } = this;
    const edited = queueOf(docId).change(async () => {
      if (!tabFor(docId)) return;
      try {
        const tree = edit(await this.presentTree());
        if (!tree) return;
        await context.engine.call('outline.set', { docId, tree, label });
        this.sent = { tree, movedId };
        await this.load();
      } finally {
        this.sent = undefined;
        // The draft may hold another new bookmark by now, which is still being named.
        this.store.setState(({ draft, editing }) => ({ draft: editing?.id === NEW_ID ? draft : undefined }));
      }
    });
    this.edits = Promise.all([this.edits, edited.catch(toastFailure(context))]).then(() => {});
  }

  /** Reads again when the document has changed meanwhile: a bookmark that is gone would return without its target. */
  private async presentTree(): Promise<Tree> {
    const revision = this.revision();
    const tree = await this.context.engine.call('outline.get', { docId: this.docId });
    return this.revision() === revision ? tree : this.presentTree();
  }

  /** Reads the tree once for each revision. Never fails. */
  private async load(): Promise<void> {
    const revision = this.revision();
    if (revision === undefined) return;
    if (this.reading?.revision !== revision) this.reading = { revision, done: this.read(revision) };
    await this.reading.done;
    if (this.revision() !== revision) await this.load();
  }

  private async read(revision: number): Promise<void> {
    try {
      const tree = await this.context.engine.call('outline.get', { docId: this.docId }, { priority: PRIORITY.outline });
      if (this.revision() === revision) this.store.setState(afterReading(this.state, tree, this.sent));
    } catch (error) {
      if (this.revision() === revision) toastFailure(this.context)(error);
    }
  }

  private revision(): number | undefined {
    return tabFor(this.docId)?.info.revision;
  }
}
