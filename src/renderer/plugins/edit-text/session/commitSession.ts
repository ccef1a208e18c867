// Puts what was done in an editor into the document: new text, a deletion or a move.
import type { Point } from '../../../../shared/pageSpaces';
import { transformPoint } from '../../../geometry';
import { host } from '../../../state/host';
import { translation } from '../../../viewer/edit-overlay/gestures';
import { whenRedrawn } from '../../../viewer/pageElements';
import type { TextEditing } from '../TextEditing';
import { currentTarget, requestFor } from './editRequest';
import { plainMessage } from './plainMessage';
import { untold, type TextSession } from './TextSession';

const LONGEST_WAIT_MILLISECONDS = 500;

export async function commitSession(editing: TextEditing, session: TextSession): Promise<boolean> {
  if (!editing.isOpen(session)) return true;
  session.surface?.endComposition();
  const { engine, ui } = editing.context;
  const { docId, pageId } = session;
  const isEmpty = session.content.text.trim() === '';
  if (!session.dirty || (isEmpty && session.box)) {
    editing.close(session);
    return true;
  }
  return change(editing, session, 'Text was not changed', async () => {
    if (isEmpty) {
      const { paragraphId } = await currentTarget(editing, session);
      return void (await engine.call('text.delete', { docId, pageId, paragraphIds: [paragraphId!] }));
    }
    const { notices } = await engine.call('text.commit', await requestFor(editing, session));
    const news = untold(session, notices);
    if (news) ui.toast(news);
  });
}

/** For a paragraph without unapplied changes. */
export async function moveParagraph(editing: TextEditing, session: TextSession, offset: Point<'shown'>): Promise<void> {
  const { docId, pageId, page } = session;
  const [a, b, c, d] = page.viewToPage;
  const matrix = translation(transformPoint<'shown', 'page'>([a, b, c, d, 0, 0], offset));
  await change(editing, session, 'Text was not moved', async () => {
    const { paragraphId } = await currentTarget(editing, session);
    const { engine, ui } = editing.context;
    const { notices } = await engine.call('text.transform', { docId, pageId, paragraphIds: [paragraphId!], matrix });
    if (notices.length > 0) ui.toast(notices.join(' '));
  });
}

async function change(editing: TextEditing, session: TextSession, failure: string, send: () => Promise<void>): Promise<boolean> {
  editing.update(session, { editing: false });
  try {
    // It would otherwise become a part of a step that is being recorded, and fall with it.
    await host.whenRecorded();
    await send();
  } catch (error) {
    editing.update(session, { editing: true, offset: undefined });
    editing.context.ui.toast(`${failure}: ${plainMessage(error)}`);
    return false;
  }
  // Until the page is drawn anew, its old picture would show the old text.
  await whenRedrawn(session.surface?.element, LONGEST_WAIT_MILLISECONDS);
  editing.deselect(session);
  editing.close(session);
  return true;
}
