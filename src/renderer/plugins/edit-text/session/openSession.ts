// Opens an editor on a paragraph or a new box, once its picture and its fonts are at hand.
import type { NewTextBox } from '../../../../shared/operations/text';
import type { Matrix, Point } from '../../../../shared/pageSpaces';
import type { TextStyle } from '../../../../shared/text/paragraphs';
import { pRectToU } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { holdEdit } from '../../../state/pendingEdits';
import { useApp } from '../../../state/store';
import { paragraphContent } from '../editor/paragraphContent';
import { plainText } from '../editor/styledText';
import { addPreviewFaces, facesAtHand } from '../fonts/editorFaces';
import { NEW_BOX, PROVIDER, type ParagraphItem } from '../paragraphItems';
import type { TextEditing } from '../TextEditing';
import { commitSession } from './commitSession';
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

type Beginning = Omit<TextSession, 'docId' | 'pageId' | 'original' | 'editing' | 'told' | 'commit' | 'release'>;

/** The press that selected the item has applied the editor that was open, so the item is of the page as it is now. */
export async function openParagraph(editing: TextEditing, page: PageGeometry, item: ParagraphItem, point?: Point<'page'>) {
  const { engine, selection, ui } = editing.context;
  const { docId, pageId } = page;
  const paragraph = item.data;
  if (paragraph.readOnly) return ui.toast(paragraph.reason ?? 'This text is read-only.');
  if (editing.sessionOn(page)) return;
  try {
    const { fonts } = await editing.readings.read(page);
    await editing.systemFonts.registerOwnFamily(page, paragraph, fonts);
    const request = { docId, pageId, paragraphId: paragraph.id, ...coverRequest(page, paragraph.bbox) };
    const { png, area, faces: programs, grow } = await engine.call('text.preview', request);
    const { faces, removeFaces } = await addPreviewFaces(programs);
    const preview = { address: URL.createObjectURL(new Blob([png], { type: 'image/png' })), area };
    const { dominantStyle: style, alignment, leading, layoutToPage: toPage } = paragraph;
    const notice = paragraph.invisible ? SCAN_NOTICE : undefined;
    const content = paragraphContent(paragraph, fonts);
    const beginning = { page, paragraph, toPage, grow, point, preview, fonts, faces, content, style, alignment, leading, notice };
    const isStillWanted = () => selection.get().length === 1 && selection.get()[0]!.id === item.id;
    const opened = await show(editing, { ...beginning, dirty: false }, isStillWanted, () => {
      URL.revokeObjectURL(preview.address);
      removeFaces();
    });
    if (opened && notice) ui.toast(notice);
  } catch (error) {
    ui.toast(`Cannot open text editor: ${plainMessage(error)}`);
  }
}

export async function openNewBox(
  editing: TextEditing,
  page: PageGeometry,
  boxIn: (toPage: Matrix<'layout', 'shown'>) => NewTextBox,
) {
  const { engine, selection, ui } = editing.context;
  const { docId, pageId } = page;
  if ((await editing.sessionOn(page)?.commit()) === false) return;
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
      style: NEW_STYLE,
      leading: NEW_LEADING,
    };
    if (!(await show(editing, { ...beginning, alignment: 'left', dirty: true }))) return;
    selection.set([{ id: NEW_BOX, providerId: PROVIDER, kind: 'text', docId, pageId, bounds: pRectToU(page, box.bbox) }]);
  } catch (error) {
    ui.toast(`Cannot open text editor: ${plainMessage(error)}`);
  }
}

/** False when the person has turned to something else meanwhile. */
async function show(editing: TextEditing, beginning: Beginning, isStillWanted = () => true, free = () => {}): Promise<boolean> {
  const { docId, pageId } = beginning.page;
  let applying: Promise<boolean> | undefined;
  const session: TextSession = {
    ...beginning,
    docId,
    pageId,
    original: beginning.content,
    editing: true,
    told: new Set(),
    commit: () => (applying ??= commitSession(editing, session).finally(() => (applying = undefined))),
    release() {
      endHold();
      free();
    },
  };
  await facesAtHand(session, editing.systemFonts);
  const { mode, activeId } = useApp.getState();
  if (mode !== 'Edit' || activeId !== docId || editing.sessionOn(session) || !isStillWanted()) {
    free();
    return false;
  }
  const endHold = holdEdit(docId, session.commit);
  editing.add(session);
  return true;
}
