// Opens an editor on a paragraph or a new box, once its picture and its fonts are at hand.
import type { NewTextBox } from '../../../../shared/operations/text';
import type { Matrix, Point } from '../../../../shared/pageSpaces';
import type { TextStyle } from '../../../../shared/text/paragraphs';
import { pRectToU } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import type { Turn } from '../../../state/DocumentQueue';
import { queueOf } from '../../../state/engine';
import { holdEdit } from '../../../state/openEditors';
import { useApp } from '../../../state/store';
import { KeysAhead } from '../../../viewer/edit-overlay/KeysAhead';
import { findAgain } from '../../../viewer/edit-overlay/selectionItems';
import { placeLines } from '../editor/frameGeometry';
import { paragraphContent } from '../editor/paragraphContent';
import { linesOnPage } from '../editor/shownLines';
import { plainText } from '../editor/styledText';
import { addPreviewFaces, facesAtHand } from '../fonts/editorFaces';
import { hitParagraph, NEW_BOX, PROVIDER, type ParagraphItem } from '../paragraphItems';
import type { TextEditing } from '../TextEditing';
import { commitSession, saveSession, unsentChange } from './commitSession';
import { coverRequest } from './coverPicture';
import { plainMessage } from './plainMessage';
import type { TextSession } from './TextSession';

const SCAN_NOTICE = 'This changes searchable text only. The scan stays unchanged.';
const NEW_STYLE: TextStyle = {
  family: 'Liberation Sans',
  size: 12,
  color: [0, 0, 0],
  bold: false,
  italic: false,
  charSpacing: 0,
};
const NEW_LEADING = 14.4;

type Beginning = Omit<
  TextSession,
  'edits' | 'history' | 'keys' | 'docId' | 'pageId' | 'original' | 'editing' | 'told' | 'shown' | 'commit' | 'release'
>;

interface Opening {
  /** They wait for the editor. */
  keys: KeysAhead;
  point?: Point<'page'>;
  /** The editor in whose place it comes. */
  before?: TextSession;
}

/** Answers the open editor. Unless it is to take the place of another, none is open on the page: the press has applied it. */
export async function openParagraph(
  editing: TextEditing,
  page: PageGeometry,
  item: ParagraphItem,
  opening: Opening,
): Promise<TextSession | undefined> {
  const { keys, point, before } = opening;
  const { selection, ui } = editing.context;
  if (item.data.readOnly) return void ui.toast(item.data.reason ?? 'This text is read-only.');
  editing.opening = item;
  try {
    const { current, fonts, content, preview: answer, lines: planned } = await readParagraph(editing, page, item, point);
    const paragraph = current.data;
    const { png, area, faces: programs, grow } = answer;
    // Fonts of recognised text have no letters, but blanks or black boxes.
    const { faces, removeFaces } = await addPreviewFaces(paragraph.invisible ? [] : programs);
    const preview = { address: URL.createObjectURL(new Blob([png], { type: 'image/png' })), area };
    const { dominantStyle: style, alignment, leading, layoutToPage: toPage } = paragraph;
    const notice = paragraph.invisible ? SCAN_NOTICE : undefined;
    const text = { page, paragraph, toPage, grow, content, style, alignment, leading };
    const lines = placeLines(text, planned ?? linesOnPage(paragraph, content.text));
    const beginning = { ...text, ...lines, point, preview, fonts, faces, notice };
    const isStillWanted = () => {
      const [selected, ...others] = selection.get();
      return keys.isTyped || (selected?.id === item.id && others.length === 0);
    };
    const free = () => {
      URL.revokeObjectURL(preview.address);
      removeFaces();
    };
    const session = await show(editing, { ...beginning, dirty: false }, { keys, isStillWanted, free, before });
    if (session && session.paragraph?.id !== current.id)
      return isStillWanted() ? openParagraph(editing, page, item, opening) : undefined;
    if (session && selection.get()[0]?.id !== current.id) selection.set([current]);
    if (session && notice) ui.toast(notice);
    return session;
  } catch (error) {
    ui.toast(`Cannot open text editor: ${plainMessage(error)}`);
  } finally {
    if (editing.opening === item) editing.opening = undefined;
  }
}

/**
 * What the page holds there now. A change that was under way at the click, such as an undo, has given the paragraph another
 * text since, or other ids.
 */
async function readParagraph(editing: TextEditing, page: PageGeometry, item: ParagraphItem, point?: Point<'page'>) {
  const { docId, pageId } = page;
  for (;;) {
    const reading = await editing.readings.read(page);
    const { fonts } = reading;
    const current = findAgain([item], reading.items)[0] ?? (point && hitParagraph(reading.items, point));
    if (!current) throw new Error('This paragraph changed. Select it again before editing.');
    await editing.systemFonts.registerOwnFamily(page, current.data, fonts);
    const content = paragraphContent(current.data, fonts);
    const { engine } = editing.context;
    const paragraph = { docId, pageId, paragraphId: current.id };
    const unchanged = { ...paragraph, expectedRevision: reading.revision, spans: [{ text: content.text }] };
    const [preview, plan] = await Promise.allSettled([
      engine.call('text.preview', { ...paragraph, ...coverRequest(page, current.data.bbox) }),
      engine.call('text.fonts', unchanged),
    ]);
    if (editing.readings.peek(page) !== reading) continue;
    if (preview.status === 'rejected') throw preview.reason;
    const lines = plan.status === 'fulfilled' && plan.value.kept ? plan.value.lines : undefined;
    return { current, fonts, content, preview: preview.value, lines };
  }
}

export async function openNewBox(
  editing: TextEditing,
  page: PageGeometry,
  keys: KeysAhead,
  boxIn: (toPage: Matrix<'layout', 'shown'>) => NewTextBox,
): Promise<TextSession | undefined> {
  const { engine, selection, ui } = editing.context;
  const { docId, pageId } = page;
  if ((await editing.sessionOn(page)?.commit()) === false) return undefined;
  try {
    const { fonts, layoutToPage: toPage } = await editing.readings.read(page);
    const box = boxIn(toPage);
    const room = { docId, pageId, bbox: box.bbox, size: NEW_STYLE.size };
    const grow = box.autoWidth ? await engine.call('text.room', room).catch(() => undefined) : undefined;
    const beginning = {
      page,
      box,
      toPage,
      grow,
      fonts,
      faces: {},
      content: plainText(''),
      lines: [],
      style: NEW_STYLE,
      leading: NEW_LEADING,
    };
    const session = await show(editing, { ...beginning, alignment: 'left', dirty: true }, { keys });
    if (session)
      selection.set([{ id: NEW_BOX, providerId: PROVIDER, kind: 'text', docId, pageId, bounds: pRectToU(page, box.bbox) }]);
    return session;
  } catch (error) {
    ui.toast(`Cannot open text editor: ${plainMessage(error)}`);
  }
}

interface Showing extends Pick<Opening, 'keys' | 'before'> {
  isStillWanted?(): boolean;
  free?(): void;
}

/** Nothing when the person has turned to something else meanwhile. */
async function show(
  editing: TextEditing,
  beginning: Beginning,
  { keys, isStillWanted = () => true, free = () => {}, before }: Showing,
): Promise<TextSession | undefined> {
  const { page } = beginning;
  const { docId, pageId } = page;
  let applying: Promise<boolean> | undefined;
  let saving: Promise<boolean> | undefined;
  const openAgain = (item: ParagraphItem, ahead: KeysAhead) =>
    openParagraph(editing, page, item, { keys: ahead, before: session });
  const session: TextSession = {
    ...beginning,
    docId,
    pageId,
    original: beginning.content,
    keys,
    edits: [],
    history: { past: [], future: [] },
    editing: true,
    told: new Set(),
    shown: Promise.withResolvers(),
    commit: () =>
      (applying ??= queueOf(docId)
        .change(commitWhenTyped)
        .finally(() => (applying = undefined))),
    release() {
      endHold();
      session.shown.resolve(undefined);
      free();
    },
  };
  async function commitWhenTyped(turn: Turn): Promise<boolean> {
    await Promise.all([saving, keys.whenOver]);
    let latest = session;
    for (let next; (next = await latest.next);) latest = next;
    // Not through its own `commit`: what that one was asked for since then waits for this turn.
    return turn.join(() => commitSession(editing, latest));
  }
  await facesAtHand(session, editing.systemFonts);
  await KeysAhead.whenComposed();
  const { mode, activeId } = useApp.getState();
  if (mode !== 'Edit' || activeId !== docId || editing.sessionOn(session) !== before || keys.isOver || !isStillWanted()) {
    free();
    return before ? undefined : editing.sessionOn(session);
  }
  const endHold = holdEdit(docId, session.commit, {
    // Behind a press elsewhere nobody types on here.
    save: () =>
      applying ??
      saving ??
      (session.dirty && KeysAhead.current
        ? session.commit()
        : (saving = saveSession(editing, session, openAgain).finally(() => (saving = undefined)))),
    unsent: () => unsentChange(editing, session),
    discard: () => editing.close(session),
  });
  editing.add(session);
  return session;
}
