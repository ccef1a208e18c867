// The state of the object tools: what pages hold, the one action that runs, and the selection after each edit.
import type { ImageFit, ObjectAction } from '../../../shared/operations/objects';
import type { Matrix, Rect } from '../../../shared/pageSpaces';
import { PRIORITY } from '../../engine-client/priorities';
import { pageModel } from '../../geometry';
import { Listeners } from '../../host/Listeners';
import type { PageGeometry, PluginContext, SelectionItem } from '../../host/types';
import { errorText } from '../../kit/errorText';
import { queueOf } from '../../state/engine';
import { activeTab } from '../../state/store';
import { reportFailure } from '../../state/ui';
import { isSelectionHeld } from '../../viewer/edit-overlay/editSteps';
import { PageReadings } from '../../viewer/edit-overlay/PageReadings';
import { findAgain, isOnPage, type NewIds } from '../../viewer/edit-overlay/selectionItems';
import { about, alignment, boxInView, fromView, hostToUserMatrix, type AlignMode, type Flip } from './objectGeometry';
import { hasSlippedBehindClip, isObjectItem, objectItems, refusal, type ObjectCapability, type ObjectItem } from './objectItems';

const BEHIND_CLIP = 'This object shows only inside a frame that it shares with others, and has left it. Undo brings it back.';

export interface Crop {
  page: PageGeometry;
  /** Its bounds are the part that can be seen. */
  item: ObjectItem;
  rect: Rect<'page'>;
}

export interface ToolState {
  crop?: Crop;
  /** Whether Alt is held, which lets a page's background be selected. */
  alt: boolean;
  fit: ImageFit;
  allUses: boolean;
  /** The picture that the next pasted one replaces. */
  pasteTarget?: { docId: string; id: string };
  /** The page that has just got a picture. Its overlay takes the focus, so that the keys move or delete that. */
  addedTo?: PageGeometry;
}

interface PageObjects {
  userToPage: Matrix<'user', 'shown'>;
  items: ObjectItem[];
}

function pageAt(index: number): PageGeometry | undefined {
  const tab = activeTab();
  const info = tab?.info.pages[index];
  return info && { ...pageModel(tab.info.docId, info), viewRotation: tab.rotation };
}

function followed(before: NewIds, newIds: NewIds): NewIds {
  return Object.fromEntries(Object.entries(before).map(([id, ids]) => [id, ids.flatMap(now => newIds[now] ?? now)]));
}

export class ObjectsController {
  state: ToolState = { alt: false, fit: 'contain', allUses: false };
  /** Rises whenever what was read of pages is dropped. */
  contentVersion = 0;
  readonly readings = new PageReadings(page => this.inspect(page));

  private version = 0;
  private pendingEdits = 0;
  private actionsUnderWay = 0;
  /** What the targets of the last edits have become, for those that have waited behind them. */
  private lastNewIds: NewIds = {};
  private readonly listeners = new Listeners(reportFailure);

  constructor(readonly context: PluginContext) {}

  readonly subscribe = (listener: () => void) => this.listeners.add(listener);
  readonly snapshot = () => this.version;

  get busy(): boolean {
    return this.actionsUnderWay > 0;
  }

  emit(): void {
    this.version++;
    this.listeners.notify();
  }

  set(patch: Partial<ToolState>): void {
    this.state = { ...this.state, ...patch };
    this.emit();
  }

  invalidate(docId: string): void {
    this.readings.clear(docId);
    this.contentVersion++;
    this.emit();
  }

  own(): ObjectItem[] {
    return this.context.selection.get().filter(isObjectItem);
  }

  /** The page of the selected objects, else the one in view. */
  page(): PageGeometry | undefined {
    const first = this.context.selection.get().find(isObjectItem);
    const tab = activeTab();
    const index = first && tab?.info.docId === first.docId ? tab.info.pages.findIndex(page => page.id === first.pageId) : -1;
    return index < 0 ? this.pageInView() : pageAt(index);
  }

  pageInView(): PageGeometry | undefined {
    return pageAt(activeTab()?.page ?? 0);
  }

  async items(page: PageGeometry): Promise<ObjectItem[]> {
    return (await this.readings.read(page)).items;
  }

  /** The items as the page holds them now: any edit since they were selected has given them other ids. */
  async current(items: SelectionItem[], page: PageGeometry): Promise<ObjectItem[]> {
    const found = findAgain(items, await this.items(page), this.lastNewIds);
    if (found.length < items.length) throw new Error('The page has changed. Select the object again.');
    return found;
  }

  async edit(action: ObjectAction, page = this.page()): Promise<void> {
    if (!page) return;
    const { docId, pageId } = page;
    const { engine, selection, documents } = this.context;
    this.pendingEdits++;
    try {
      const current = await this.withNewIds(action, page);
      const { newIds, selectedIds } = await engine.call('objects.edit', { docId, pageId, action: current });
      this.lastNewIds = this.actionsUnderWay > 1 ? { ...followed(this.lastNewIds, newIds), ...newIds } : newIds;
      this.invalidate(docId);
      const chosen = new Set(selectedIds);
      const items = (await this.items(page)).filter(item => chosen.has(item.id));
      if (documents.active()?.docId === docId) selection.set([...selection.get().filter(item => !isObjectItem(item)), ...items]);
    } finally {
      this.pendingEdits--;
    }
  }

  /** A button names the objects as they were when it was pressed, and a nudge may have been on its way. */
  private async withNewIds(action: ObjectAction, page: PageGeometry): Promise<ObjectAction> {
    if (!('ids' in action || 'id' in action)) return action;
    const known = new Set((await this.items(page)).map(({ id }) => id));
    const now = (id: string) => (known.has(id) ? id : (this.lastNewIds[id]?.[0] ?? id));
    return 'ids' in action ? { ...action, ids: action.ids.map(now) } : { ...action, id: now(action.id) };
  }

  /** After a change made elsewhere: selected objects that the page no longer reports leave the selection. */
  async reconcile(docId: string): Promise<void> {
    const page = this.page();
    if (this.pendingEdits > 0 || isSelectionHeld() || page?.docId !== docId) return;
    const { selection } = this.context;
    const isHere = (item: SelectionItem) => isObjectItem(item) && isOnPage(item, page);
    const idsHere = () => selection.get().flatMap(item => (isHere(item) ? item.id : []));
    const noted = idsHere();
    if (noted.length === 0) return;
    const fresh = await this.items(page);
    if (this.page()?.docId !== docId || idsHere().join('|') !== noted.join('|')) return;
    const ids = new Set(noted);
    selection.set([...selection.get().filter(item => !isHere(item)), ...fresh.filter(item => ids.has(item.id))]);
  }

  async transform(items: SelectionItem[], matrix: Matrix<'page'>, page = this.page()): Promise<void> {
    if (!page || items.length === 0) return;
    const found = await this.current(items, page);
    const inUserSpace = hostToUserMatrix(page, found[0]!.data.userToPage, matrix);
    await this.edit({ type: 'transform', ids: found.map(item => item.id), matrix: inUserSpace }, page);
    const moved = findAgain(found, await this.items(page), this.lastNewIds);
    const isHidden = (item: ObjectItem, index: number) => hasSlippedBehindClip(item, moved[index]!, page);
    if (moved.length === found.length && found.some(isHidden)) this.context.ui.toast(BEHIND_CLIP);
  }

  async rotate(page: PageGeometry, items: ObjectItem[], degrees: number, flip?: Flip): Promise<void> {
    if (items.length === 0) return;
    await this.transform(items, fromView(page, about(boxInView(page, items), degrees, flip)), page);
  }

  async align(page: PageGeometry, items: ObjectItem[], mode: AlignMode): Promise<void> {
    if (items.length < 2) return;
    const { userToPage } = items[0]!.data;
    const seen = items.map(item => ({ id: item.id, bounds: boxInView(page, [item]) }));
    const transforms = alignment(seen, mode).map(({ id, matrix }) => ({
      id,
      matrix: hostToUserMatrix(page, userToPage, fromView(page, matrix)),
    }));
    await this.edit({ type: 'transformMany', transforms }, page);
  }

  /** Runs one action of the user; while another runs, it does nothing. A failure is told. Answers whether it was done. */
  async run(action: () => unknown): Promise<boolean> {
    const docId = this.activeId();
    // An action asks for the page in view once its turn has come.
    return !this.busy && this.runBehind(docId, () => this.activeId() === docId && action());
  }

  /** The same for an edit of what is selected now. It is made also when another document is in front by its turn. */
  async runEdit(edit: (page: PageGeometry, items: ObjectItem[]) => unknown): Promise<boolean> {
    const [page, chosen] = [this.page(), this.own()];
    if (this.busy || !page) return false;
    return this.runBehind(page.docId, async () => {
      const selected = this.own().filter(item => isOnPage(item, page));
      return edit(page, selected.length > 0 ? selected : await this.current(chosen, page));
    });
  }

  /** For what the person has seen happen already: it waits for the running action. */
  async runBehind(docId: string, action: () => unknown): Promise<boolean> {
    const done = await this.whileBusy(async () => {
      await queueOf(docId).change(action);
      return true;
    });
    return done ?? false;
  }

  /** For what waits for the person, such as the choice of a file: edits go on meanwhile. Nothing when it fails, which is told. */
  async prepare<Answer>(work: () => Promise<Answer>): Promise<Answer | undefined> {
    return this.busy ? undefined : this.whileBusy(work);
  }

  /** Why the action is not available; nothing when it is. */
  reason(capability: ObjectCapability, items = this.own()): string | undefined {
    return items.length > 0 && this.busy ? 'Finish the current edit first.' : this.reasonForField(capability, items);
  }

  /** The same for a field, where a person types on while the number before is being applied. */
  reasonForField(capability: ObjectCapability, items = this.own()): string | undefined {
    if (items.length === 0) return 'Select an object first.';
    if (this.state.crop) return 'Apply or cancel the crop first.';
    return refusal(capability, items);
  }

  private async whileBusy<Answer>(work: () => Promise<Answer>): Promise<Answer | undefined> {
    this.actionsUnderWay++;
    this.emit();
    try {
      return await work();
    } catch (error) {
      this.context.ui.toast(errorText(error));
      return undefined;
    } finally {
      this.actionsUnderWay--;
      this.emit();
    }
  }

  private activeId(): string {
    return this.context.documents.active()?.docId ?? '';
  }

  private async inspect(page: PageGeometry): Promise<PageObjects> {
    const { docId, pageId } = page;
    const inspected = await this.context.engine.call('objects.inspect', { docId, pageId }, { priority: PRIORITY.text });
    return { userToPage: inspected.userToPage, items: objectItems(page, inspected) };
  }
}
