// The properties of the selected annotation.
import { Layers, Trash2 } from 'lucide-react';
import type { SelectionItem } from '../../../host/types';
import { Button } from '../../../kit/Button';
import { Field } from '../../../kit/forms';
import { useHeldText } from '../../../services/annotations/editors/heldEdits';
import { changeText } from '../../../services/annotations/editors/writeText';
import type { Annotation } from '../../../services/annotations/store/annotationStore';
import { deleteAnnotation, updateAnnotation } from '../../../services/annotations/store/changes';
import { labelFor, when } from '../../../services/annotations/store/descriptions';
import { flattenComment } from '../flattenComments';
import { StyleRows } from './StyleRows';

/** The store publishes the selection anew with every listing, so its record is the current one. */
export function AnnotationInspector({ selection }: { selection: SelectionItem[] }) {
  const item = selection[0]?.data as Annotation | undefined;
  return item && <Properties key={`${item.docId} ${item.pageId} ${item.id}`} item={item} />;
}

function datesOf({ created, modified }: Annotation): string {
  const dates = [created && `Created ${when(created)}`, modified && modified !== created && `Changed ${when(modified)}`];
  return dates.filter(Boolean).join(' · ');
}

function Properties({ item }: { item: Annotation }) {
  const text = useHeldText(item, 'contents', typed => changeText(item, typed, 'Edit comment'));
  const author = useHeldText(item, 'author', typed => updateAnnotation(item, { author: typed }, 'Change comment author'));
  const isTextBox = item.type === 'FreeText';
  return (
    <>
      <section className="group">
        <h3 className="panel-title">
          {labelFor(item)}
          <small className="muted">Page {item.pageIndex + 1}</small>
        </h3>
        {item.locked ? (
          <small className="muted">This comment is locked. Only its text can be changed.</small>
        ) : (
          <StyleRows item={item} />
        )}
      </section>
      <section className="group">
        <Field label={isTextBox ? 'Text' : 'Comment'} stacked>
          <textarea {...text.field} aria-label={isTextBox ? 'Text box text' : 'Comment text'} spellCheck onBlur={text.commit} />
        </Field>
        <Field label="Author" stacked>
          <input {...author.field} autoComplete="off" readOnly={item.locked} onBlur={author.commit} />
        </Field>
      </section>
      <section className="group actions">
        <Button onClick={() => deleteAnnotation(item)}>
          <Trash2 />
          Delete
        </Button>
        <Button onClick={() => flattenComment(item)}>
          <Layers />
          Flatten
        </Button>
      </section>
      <p className="hint">{datesOf(item)}</p>
    </>
  );
}
