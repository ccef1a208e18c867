// Changes of style in an open editor: to the selected text where there is some, else to all of it.
import type { TextStyle } from '../../../../shared/text/paragraphs';
import { restyled, type Marks } from '../editor/styledText';
import { planFonts } from '../fonts/planFonts';
import type { TextEditing } from '../TextEditing';
import type { TextSession } from './TextSession';

/** The style that a change starts from. */
export function styleInForce(session: TextSession): TextStyle {
  const range = rangeOf(session);
  return { ...session.style, ...(range && session.content.marks[range.from]) };
}

export function restyle(editing: TextEditing, session: TextSession, patch: Marks): void {
  if (!session.editing) return;
  const { content, style } = session;
  const range = rangeOf(session);
  session.surface?.rememberForUndo();
  if (range) editing.update(session, { content: restyled(content, patch, range), dirty: true });
  else editing.update(session, { content: restyled(content, patch), style: { ...style, ...patch }, dirty: true });
  planFonts(editing, session);
}

export function toggleStyle(editing: TextEditing, session: TextSession, flag: 'bold' | 'italic'): void {
  restyle(editing, session, { [flag]: !styleInForce(session)[flag] });
}

function rangeOf(session: TextSession) {
  const range = session.surface?.selection();
  return range && range.from < range.to ? range : session.savedRange;
}
