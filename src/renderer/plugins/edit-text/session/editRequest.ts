// What the engine is asked for a session, to plan its fonts or to apply it.
import type { TextEditRequest } from '../../../../shared/operations/text';
import type { Paragraph, TextStyle } from '../../../../shared/text/paragraphs';
import { frameBox } from '../editor/frameGeometry';
import { NO_MARKS, spansOf } from '../editor/styledText';
import type { TextEditing } from '../TextEditing';
import type { TextSession } from './TextSession';

const SAME_PLACE = 0.01;

function sameStyle(a: TextStyle, b: TextStyle): boolean {
  const fields = ['fontKey', 'family', 'size', 'bold', 'italic', 'charSpacing'] as const;
  return (
    fields.every(field => a[field] === b[field]) && a.color.every((channel, index) => Math.abs(channel - b.color[index]!) <= 1e-5)
  );
}

function isSameParagraph(a: Paragraph, b: Paragraph): boolean {
  return a.text === b.text && a.bbox.every((edge, index) => Math.abs(edge - b.bbox[index]!) <= SAME_PLACE);
}

/** How the page names the session's paragraph now: a change elsewhere in the document must not keep it from being applied. */
export async function currentTarget(editing: TextEditing, { page, paragraph }: TextSession) {
  const { revision, paragraphs } = await editing.readings.read(page);
  if (!paragraph) return { expectedRevision: revision, paragraphId: undefined };
  const same = paragraphs.filter(other => isSameParagraph(other, paragraph));
  const found = same.find(other => other.id === paragraph.id) ?? same[0];
  if (!found) throw new Error('This paragraph has changed since the editor was opened.');
  return { expectedRevision: revision, paragraphId: found.id };
}

/** Also sends the engine the system's faces that the request may need. */
export async function requestFor(editing: TextEditing, session: TextSession): Promise<TextEditRequest> {
  const { docId, pageId, paragraph, box, style, alignment, leading, content } = session;
  // Text without any style would get back that of the old letters, also of those that the person has removed.
  const hadMarks = session.original.marks.some(marks => marks !== NO_MARKS);
  const spans = spansOf(content).map(span => (hadMarks ? { ...span, style: span.style ?? {} } : span));
  const frame = frameBox(session);
  const request = {
    docId,
    pageId,
    box,
    spans,
    style: paragraph && sameStyle(style, paragraph.dominantStyle) ? undefined : style,
    width: session.width ?? (box?.autoWidth === false ? frame[2] - frame[0] : undefined),
    alignment: alignment === paragraph?.alignment ? undefined : alignment,
    leading: leading === paragraph?.leading ? undefined : leading,
  };
  const styles = [style, ...spans.map(span => ({ ...style, ...span.style }))];
  await editing.systemFonts.registerNeeded(docId, content.text, styles, session.fonts);
  return { ...request, ...(await currentTarget(editing, session)) };
}
