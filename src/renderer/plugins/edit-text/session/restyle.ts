// Changes of style in an open editor: to the selected text where there is some, else to all of it.
import type { TextStyle } from '../../../../shared/text/paragraphs';
import { looseLines } from '../editor/shownLines';
import { marksAt, restyled, type Marks } from '../editor/styledText';
import { planLayout } from './planLayout';
import type { TextEditing } from '../TextEditing';
import type { TextSession } from './TextSession';

/** The style that a change starts from. */
export function styleInForce(session: TextSession): TextStyle {
  const range = rangeOf(session);
  return { ...session.style, ...(range ? session.content.marks[range.from] : session.typing?.marks) };
}

export function restyle(editing: TextEditing, session: TextSession, patch: Marks): void {
  if (!session.editing) return;
  const { content, lines, style } = session;
  const range = rangeOf(session);
  session.surface?.rememberForUndo(JSON.stringify([Object.keys(patch), range]));
  const changed = {
    content: restyled(content, patch, range),
    lines: range ? looseLines(lines, range) : [],
    edits: [],
    dirty: true,
  };
  editing.update(session, range ? changed : { ...changed, style: { ...style, ...patch } });
  planLayout(editing, session);
}

export function toggleStyle(editing: TextEditing, session: TextSession, flag: 'bold' | 'italic'): void {
  if (session.typing) toggleByKey(editing, session, flag);
  else restyle(editing, session, { [flag]: !styleInForce(session)[flag] });
}

/** Without selected text, a key changes what is typed next, and the panel the whole paragraph. */
export function toggleByKey(editing: TextEditing, session: TextSession, flag: 'bold' | 'italic'): void {
  const caret = session.surface?.selection();
  if (!caret || caret.from < caret.to) return toggleStyle(editing, session, flag);
  const marks = session.typing?.marks ?? marksAt(session.content, caret);
  const isOn = { ...session.style, ...marks }[flag];
  editing.update(session, { typing: { at: caret.from, marks: { ...marks, [flag]: !isOn } } });
}

/** These belong to the paragraph as a whole. */
export function changeWhole(
  editing: TextEditing,
  session: TextSession,
  patch: Partial<Pick<TextSession, 'alignment' | 'leading'>>,
) {
  if (!session.editing) return;
  session.surface?.rememberForUndo(Object.keys(patch).join());
  editing.update(session, { ...patch, ...(patch.alignment && { lines: [] }), edits: [], dirty: true });
  planLayout(editing, session);
}

function rangeOf(session: TextSession) {
  const range = session.surface?.selection();
  return range && range.from < range.to ? range : session.savedRange;
}
