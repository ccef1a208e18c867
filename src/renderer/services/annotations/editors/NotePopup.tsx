// The small window beside a sticky note, for its text and its replies.
import { StickyNote, Trash2, X } from 'lucide-react';
import { useRef, type ComponentProps, type ReactNode } from 'react';
import { NOTE_SIZE } from '../../../../shared/operations/annots';
import type { Point } from '../../../../shared/pageSpaces';
import { pageSize, pctPoint, transformPoint, viewMatrix } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { IconButton } from '../../../kit/Button';
import { useFocusReturn } from '../../../kit/focus';
import { useAnnots, type Annotation, type AnnotationDraft } from '../store/annotationStore';
import { authorName, creation, deleteAnnotation } from '../store/changes';
import { when } from '../store/descriptions';
import { EDITOR_PROPS, editorKeys, takeFocus } from './editorFrame';
import { useHeldText } from './heldEdits';
import { Replies } from './Replies';
import { draftTarget, useDraftText } from './useDraftText';
import { useKeptInViewer } from './useKeptInViewer';
import { changeText } from './writeText';

/** Beyond this share of the page, the pop-up opens the other way. */
const FAR_SIDE = 0.62;

export function NewNotePopup({ page, draft }: { page: PageGeometry; draft: AnnotationDraft }) {
  const [x, y] = draft.point;
  const create = async (contents: string) =>
    creation(draft, { type: 'Text', rect: [x, y, x + NOTE_SIZE, y + NOTE_SIZE], contents, ...draft.spec });
  const { text, setText, leave, dismiss } = useDraftText(draftTarget(draft, 'Edit note', create));
  return (
    <Popup page={page} anchor={[x + NOTE_SIZE, y]} onClose={dismiss} onLeave={leave}>
      <NoteText value={text} onChange={event => setText(event.target.value)} />
    </Popup>
  );
}

export function NotePopup({ page, item }: { page: PageGeometry; item: Annotation }) {
  const { field, commit } = useHeldText(item, 'contents', text => changeText(item, text, 'Edit note'));
  const close = () => useAnnots.setState({ popup: null });
  const author = authorName();
  return (
    <Popup page={page} anchor={[item.bounds[2], item.bounds[1]]} item={item} onClose={close}>
      <NoteText {...field} onBlur={commit} />
      <Replies parent={item} label="Reply" placeholder={author ? `Reply as ${author}` : 'Reply'} />
    </Popup>
  );
}

function NoteText(props: ComponentProps<'textarea'>) {
  return (
    <textarea {...props} ref={takeFocus} aria-label="Note text" placeholder="Add a note" dir="auto" spellCheck data-own-undo />
  );
}

/** The pop-up stays upright in a turned view, and opens towards the middle of the page as it is seen. */
function placement(page: PageGeometry, anchor: Point<'shown'>) {
  const turn = page.viewRotation ?? 0;
  const [width, height] = pageSize(page);
  const [x, y] = transformPoint(viewMatrix(width, height, turn), anchor);
  const [seenWidth, seenHeight] = turn % 180 === 0 ? [width, height] : [height, width];
  const across = x > FAR_SIDE * seenWidth ? 'calc(-100% - 28px)' : '8px';
  const down = y > FAR_SIDE * seenHeight ? 'calc(-100% + 24px)' : '0';
  return { ...pctPoint(page, anchor), transform: `rotate(${-turn}deg) translate(${across}, ${down}) var(--shift,)` };
}

interface PopupProps {
  page: PageGeometry;
  anchor: Point<'shown'>;
  item?: Annotation;
  onClose(): void;
  onLeave?(): void;
  children: ReactNode;
}

function Popup({ page, anchor, item, onClose, onLeave, children }: PopupProps) {
  const ref = useRef<HTMLDivElement>(null);
  useKeptInViewer(ref);
  useFocusReturn(ref);
  return (
    <div
      {...EDITOR_PROPS}
      ref={ref}
      className="annot-popup"
      tabIndex={-1}
      style={placement(page, anchor)}
      onKeyDown={editorKeys(onClose, onClose)}
      onBlur={event => event.currentTarget.contains(event.relatedTarget) || onLeave?.()}
    >
      <header>
        <StickyNote />
        <div>
          <strong className="cut">{item?.author || authorName() || 'Note'}</strong>
          <small className="muted cut">{when(item?.modified || item?.created)}</small>
        </div>
        {item && (
          <IconButton label="Delete note" className="small" onClick={() => deleteAnnotation(item)}>
            <Trash2 />
          </IconButton>
        )}
        <IconButton label="Close note" className="small" onClick={onClose}>
          <X />
        </IconButton>
      </header>
      {children}
    </div>
  );
}
