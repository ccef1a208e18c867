// The state of text editing: the paragraphs that were read, and the open editors, at most one on a page.
import type { OnPage } from '../../../shared/operations/core';
import { PRIORITY } from '../../engine-client/priorities';
import { pageModel } from '../../geometry';
import { Listeners } from '../../host/Listeners';
import type { PluginContext, SelectionItem } from '../../host/types';
import { systemFontsOf, type SystemFonts } from '../../services/fonts/SystemFonts';
import { tabFor } from '../../state/store';
import { reportFailure } from '../../state/ui';
import { isSelectionHeld } from '../../viewer/edit-overlay/editSteps';
import { PageReadings } from '../../viewer/edit-overlay/PageReadings';
import { findAgain, isOnPage, pageKey } from '../../viewer/edit-overlay/selectionItems';
import { NEW_BOX, paragraphItems, PROVIDER } from './paragraphItems';
import type { TextSession } from './session/TextSession';

export class TextEditing {
  /** By page key. */
  readonly sessions = new Map<string, TextSession>();
  readonly systemFonts: SystemFonts;
  readonly readings = new PageReadings(async page => {
    const { docId, pageId } = page;
    const reading = await this.context.engine.call('text.paragraphs', { docId, pageId }, { priority: PRIORITY.text });
    return { ...reading, items: paragraphItems(page, reading.paragraphs) };
  });

  private version = 0;
  private awaited?: SelectionItem;
  private readonly listeners = new Listeners(reportFailure);

  constructor(readonly context: PluginContext) {
    this.systemFonts = systemFontsOf(context.engine);
  }

  readonly subscribe = (listener: () => void) => this.listeners.add(listener);
  readonly snapshot = () => this.version;

  emit(): void {
    this.version++;
    this.listeners.notify();
  }

  /** The paragraph whose editor is on its way, and looks for itself what has become of it. */
  get opening(): SelectionItem | undefined {
    return this.awaited;
  }

  set opening(item: SelectionItem | undefined) {
    this.awaited = item;
    // In the same version: an open editor isn't drawn anew for it.
    this.listeners.notify();
  }

  sessionOn(page: OnPage): TextSession | undefined {
    return this.sessions.get(pageKey(page));
  }

  isOpen(session: TextSession): boolean {
    return this.sessionOn(session) === session;
  }

  /** In the place of the one that was open on its page. */
  add(session: TextSession): void {
    this.sessionOn(session)?.release();
    this.sessions.set(pageKey(session), session);
    this.emit();
  }

  update(session: TextSession, patch: Partial<TextSession>): void {
    Object.assign(session, patch);
    this.emit();
  }

  /** Sends nothing to the engine. */
  close(session: TextSession): void {
    if (!this.isOpen(session)) return;
    this.sessions.delete(pageKey(session));
    session.release();
    if (session.box) this.deselect(session);
    this.emit();
  }

  closeWhere(goes: (session: TextSession) => boolean): void {
    for (const session of [...this.sessions.values()].filter(goes)) this.close(session);
  }

  deselect(page: OnPage): void {
    const { selection } = this.context;
    selection.set(selection.get().filter(item => item.providerId !== PROVIDER || !isOnPage(item, page)));
  }

  /** After a change, selected paragraphs take their new ids, and those that are gone leave the selection. */
  async reconcile(docId: string): Promise<void> {
    const { selection } = this.context;
    const isOwn = (item: SelectionItem) =>
      item.providerId === PROVIDER && item.docId === docId && item.id !== NEW_BOX && item !== this.opening;
    const stale = selection.get().filter(isOwn);
    if (stale.length === 0 || isSelectionHeld()) return;
    const info = tabFor(docId)?.info.pages.find(page => page.id === stale[0]!.pageId);
    const reading = info && (await this.readings.read(pageModel(docId, info)).catch(() => undefined));
    if (!stale.every(item => selection.get().includes(item))) return;
    selection.set([...selection.get().filter(item => !stale.includes(item)), ...findAgain(stale, reading?.items ?? [])]);
  }
}
