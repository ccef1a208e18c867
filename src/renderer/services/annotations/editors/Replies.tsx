// A comment's replies and the field for one more, in the note's pop-up and in the panel alike.
import { Button } from '../../../kit/Button';
import { repliesTo, useAnnots, type Annotation } from '../store/annotationStore';
import { replyToAnnotation } from '../store/changes';
import { when } from '../store/descriptions';
import './editors.css';
import { useHeldText } from './heldEdits';

export function Replies({ parent, label, placeholder }: { parent: Annotation; label: string; placeholder: string }) {
  const items = useAnnots(state => state.items);
  const { field, commit } = useHeldText(parent.docId, '', async text => !text.trim() || replyToAnnotation(parent, text.trim()));
  return (
    <>
      {repliesTo(parent, items).map(({ id, author, created, contents }) => (
        <div key={id} className="annot-reply">
          <strong>{author || 'Reply'}</strong> <small className="muted">{when(created)}</small>
          <p dir="auto">{contents}</p>
        </div>
      ))}
      <form
        className="annot-reply-form"
        onSubmit={event => {
          event.preventDefault();
          void commit();
        }}
      >
        <input {...field} aria-label={label} placeholder={placeholder} autoComplete="off" spellCheck />
        <Button type="submit" disabled={!field.value.trim()}>
          Reply
        </Button>
      </form>
    </>
  );
}
