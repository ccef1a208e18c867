// A comment's replies and the field for one more, in the note's pop-up and in the panel alike.
import { useMemo } from 'react';
import { create } from 'zustand';
import type { Dispose } from '../../../host/types';
import { Button } from '../../../kit/Button';
import { holdDraft } from '../../../state/openEditors';
import { speak } from '../../../state/ui';
import { markUnsaved, useUnsavedMark } from '../../../state/unsavedWork';
import { useAnnots, type Annotation, type AnnotRef } from '../store/annotationStore';
import { replyTo, replyToAnnotation } from '../store/changes';
import { when } from '../store/descriptions';
import { threadsOf } from '../store/threads';
import './editors.css';
import { untilTaken } from './heldEdits';

/** By comment. Only the person sends a reply: until then its text waits here, or until its document is closed. */
const useUnsentReplies = create<Record<string, string>>(() => ({}));
const releases = new Map<string, Dispose>();

const keyOf = ({ docId, id }: AnnotRef) => `${docId} ${id}`;
const unsentReply = (parent: AnnotRef) => useUnsentReplies.getState()[keyOf(parent)] ?? '';

function typeReply(parent: AnnotRef, text: string): void {
  const key = keyOf(parent);
  useUnsentReplies.setState({ [key]: text });
  const releaseEarlier = releases.get(key);
  releases.delete(key);
  if (text.trim()) releases.set(key, holdReply(parent, text.trim()));
  releaseEarlier?.();
}

/** A crash must not lose it either, also while another comment or document is in front. */
function holdReply(parent: AnnotRef, text: string): Dispose {
  const unmark = markUnsaved(parent.docId, { isShown: false });
  const release = holdDraft(parent.docId, () => sendReply(parent), { unsent: () => [replyTo(parent, text)] });
  return () => {
    release();
    unmark();
  };
}

/** A refused reply comes back into its field. */
async function sendReply(parent: AnnotRef): Promise<boolean> {
  const text = unsentReply(parent);
  if (!text.trim()) return true;
  typeReply(parent, '');
  const isSent = await untilTaken(parent.docId, replyToAnnotation(parent, text.trim()));
  if (isSent) speak('Reply added');
  else typeReply(parent, text + unsentReply(parent));
  return isSent;
}

export function Replies({ parent, label, placeholder }: { parent: Annotation; label: string; placeholder: string }) {
  const items = useAnnots(state => state.items);
  const replies = useMemo(() => threadsOf(items).repliesTo(parent), [items, parent]);
  const text = useUnsentReplies(() => unsentReply(parent));
  useUnsavedMark(parent.docId, text.trim() !== '');
  return (
    <>
      {replies.map(reply => (
        <div key={reply.id} className="annot-reply">
          <strong>{reply.author || 'Reply'}</strong> <small className="muted">{when(reply.created)}</small>
          <p dir="auto">{reply.contents}</p>
        </div>
      ))}
      <form
        className="annot-reply-form"
        onSubmit={event => {
          event.preventDefault();
          void sendReply(parent);
        }}
      >
        <input
          aria-label={label}
          placeholder={placeholder}
          autoComplete="off"
          dir="auto"
          spellCheck
          data-own-undo={text ? '' : undefined}
          value={text}
          onChange={event => typeReply(parent, event.target.value)}
        />
        <Button type="submit" disabled={!text.trim()}>
          Reply
        </Button>
      </form>
    </>
  );
}
