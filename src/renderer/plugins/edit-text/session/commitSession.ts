// Puts what was done in an editor into the document: new text, a deletion or a move.
import type { EngineCall } from '../../../../shared/engineOperations';
import type { Point } from '../../../../shared/pageSpaces';
import { transformPoint } from '../../../geometry';
import { queueOf } from '../../../state/engine';
import { tabFor, useApp } from '../../../state/store';
import { speak } from '../../../state/ui';
import { markUnsaved } from '../../../state/unsavedWork';
import { translation } from '../../../viewer/edit-overlay/gestures';
import { KeysAhead } from '../../../viewer/edit-overlay/KeysAhead';
import { whenRedrawn } from '../../../viewer/pageElements';
import { doubtFound, revealRect } from '../../../viewer/viewerHandle';
import type { ParagraphItem } from '../paragraphItems';
import type { TextEditing } from '../TextEditing';
import { currentTarget, requestFor } from './editRequest';
import { plainMessage } from './plainMessage';
import { untold, whenShown, type TextSession } from './TextSession';

const LONGEST_WAIT_MILLISECONDS = 500;

export async function commitSession(editing: TextEditing, session: TextSession): Promise<boolean> {
  if (!editing.isOpen(session)) return true;
  session.surface?.endComposition();
  if (!session.dirty || (isEmpty(session) && session.box)) {
    editing.close(session);
    return true;
  }
  if (!(await change(editing, session, 'Text was not changed', () => sendText(editing, session)))) return false;
  speak('Text changed');
  return leave(editing, session);
}

/** Applies it, and has the person type on where it then stands: `openAgain` puts another editor in the place of this one. */
export async function saveSession(
  editing: TextEditing,
  session: TextSession,
  openAgain: (item: ParagraphItem, keys: KeysAhead) => Promise<TextSession | undefined>,
): Promise<boolean> {
  if (!editing.isOpen(session) || !session.dirty) return true;
  if (isEmpty(session)) return session.box !== undefined || commitSession(editing, session);
  session.surface?.endComposition();
  const before = session.content.text.slice(0, session.surface?.selection()?.to);
  const letters = before.replace(/\s/g, '').length;
  const isAfterBlank = before.endsWith(' ');
  const keys = new KeysAhead(session);
  keys.claim();
  let paragraphId: string | undefined;
  const isApplied = await change(editing, session, 'Text was not changed', async () => {
    if (editing.isOpen(session)) paragraphId = await sendText(editing, session);
  });
  if (isApplied) {
    session.dirty = false;
    session.next = typeOn();
  } else keys.end(session.surface);
  return isApplied;

  async function typeOn(): Promise<TextSession | undefined> {
    try {
      const item = (await editing.readings.read(session.page)).items.find(({ id }) => id === paragraphId);
      if (item) editing.context.selection.set([item]);
      const next = item && (await openAgain(item, keys));
      if (!next) return void (await leave(editing, session));
      const surface = await whenShown(next);
      surface?.placeCaret(placeBehind(next.content.text, letters), isAfterBlank);
      keys.end(surface);
      return next;
    } finally {
      keys.end();
    }
  }
}

const isEmpty = ({ content }: TextSession) => content.text.trim() === '';

/** The text may come back with other blanks and line ends. */
function placeBehind(text: string, letters: number): number {
  const places = Array.from(text.matchAll(/\S/g), match => match.index);
  return letters > 0 ? (places[letters - 1] ?? text.length - 1) + 1 : 0;
}

/** What the engine is asked to put a session's text into the document. */
export async function unsentChange(editing: TextEditing, session: TextSession): Promise<EngineCall[]> {
  if (!session.dirty || (isEmpty(session) && session.box)) return [];
  if (!isEmpty(session)) return [{ method: 'text.commit', args: await requestFor(editing, session) }];
  const { docId, pageId } = session;
  const { paragraphId } = await currentTarget(editing, session);
  return [{ method: 'text.delete', args: { docId, pageId, paragraphIds: [paragraphId!] } }];
}

/** Answers what the paragraph is called from then on. */
async function sendText(editing: TextEditing, session: TextSession): Promise<string | undefined> {
  const { engine, ui } = editing.context;
  const [call] = await unsentChange(editing, session);
  if (call?.method === 'text.delete') await engine.call(call.method, call.args);
  if (call?.method !== 'text.commit') return undefined;
  const { notices, paragraphId } = await engine.call(call.method, call.args);
  const news = untold(session, notices);
  if (news) ui.toast(news);
  return paragraphId;
}

/** For a paragraph without unapplied changes. */
export async function moveParagraph(editing: TextEditing, session: TextSession, offset: Point<'shown'>): Promise<void> {
  const { docId, pageId, page } = session;
  const [a, b, c, d] = page.viewToPage;
  const matrix = translation(transformPoint<'shown', 'page'>([a, b, c, d, 0, 0], offset));
  const isMoved = await change(editing, session, 'Text was not moved', async () => {
    const { paragraphId } = await currentTarget(editing, session);
    const { engine, ui } = editing.context;
    const { notices } = await engine.call('text.transform', { docId, pageId, paragraphIds: [paragraphId!], matrix });
    if (notices.length > 0) ui.toast(notices.join(' '));
  });
  if (isMoved) await leave(editing, session);
}

async function change(editing: TextEditing, session: TextSession, failure: string, send: () => Promise<unknown>) {
  // The editor, which says so else, goes when another mode is chosen.
  const endMark = markUnsaved(session.docId);
  editing.update(session, { editing: false });
  try {
    await queueOf(session.docId).change(send);
    doubtFound();
  } catch (error) {
    editing.update(session, { editing: true, offset: undefined });
    bringBack(session);
    // The press on a page that was to apply it has taken the focus, and what is typed next would act on the window.
    if (document.activeElement?.matches('.edit-overlay, .keys-ahead')) session.surface?.focus();
    editing.context.ui.toast(`${failure}: ${plainMessage(error)}`);
    return false;
  } finally {
    endMark();
  }
  return true;
}

async function leave(editing: TextEditing, session: TextSession): Promise<true> {
  // Until the page is drawn anew, its old picture would show the old text.
  await whenRedrawn(session.surface?.element, LONGEST_WAIT_MILLISECONDS);
  editing.deselect(session);
  editing.close(session);
  return true;
}

/** Out of sight, a refused edit would keep the document from being saved, and nobody could see why. */
function bringBack({ docId, pageId, paragraph, box }: TextSession): void {
  const index = tabFor(docId)?.info.pages.findIndex(({ id }) => id === pageId) ?? -1;
  if (index < 0) return;
  useApp.setState({ activeId: docId, mode: 'Edit' });
  revealRect(docId, index, (paragraph ?? box!).bbox);
}
