// Types a text box's text in its place on the page.
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { BOX_PADDING, LINE_HEIGHT } from '../../../../shared/boxText';
import type { Rect } from '../../../../shared/pageSpaces';
import { pageSize, pctRect } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { rgbToHex } from '../../../kit/colors';
import { useFocusReturn } from '../../../kit/focus';
import { refOf, reopenEditor, sameRef, useAnnots, type Annotation, type AnnotationDraft } from '../store/annotationStore';
import { EDITOR_PROPS, editorKeys, takeFocusAndSelect } from './editorFrame';
import { fitText, letteringOf, letteringOfItem, ontoPage, sideRoom, TEXT_FONT, textFontsLoaded } from './textBoxes';
import { draftTarget, useDraftText, type TextTarget } from './useDraftText';
import { newTextCall } from './writeText';

interface OnPage {
  page: PageGeometry;
  scale: number;
}

export function NewTextEditor({ draft, ...place }: OnPage & { draft: AnnotationDraft }) {
  const [x, y] = draft.point;
  const target = draftTarget(draft, 'Edit text box', text => newTextCall(draft, text));
  return <Editor {...place} {...letteringOf(draft.spec)} label="New text" box={[x, y, x, y]} target={target} />;
}

export function TextEditor({ item, refusedText, ...place }: OnPage & { item: Annotation; refusedText?: string }) {
  const target: TextTarget = {
    docId: item.docId,
    item,
    refusedText,
    label: 'Edit text box',
    close: () => useAnnots.setState(state => (sameRef(state.editing, item) ? { editing: null } : state)),
    reopen: text => reopenEditor(item.docId, { editing: { ...refOf(item), refusedText: text } }),
  };
  return <Editor {...place} {...letteringOfItem(item)} label="Edit text" box={item.rect ?? item.bounds} target={target} />;
}

type EditorProps = OnPage & ReturnType<typeof letteringOf> & { label: string; box: Rect<'shown'>; target: TextTarget };

function Editor({ page, scale, fontSize, color, label, box: [x0, y0, x1, y1], target }: EditorProps) {
  const { text, setText, commit, leave, dismiss } = useDraftText(target);
  const field = useRef<HTMLTextAreaElement>(null);
  useFocusReturn(field);
  useLayoutEffect(() => takeFocusAndSelect(field.current), []);
  useTextFonts(text);
  const [pageWidth, pageHeight] = pageSize(page);
  const most = Math.max(pageWidth, x1 - x0);
  const [width, height] = fitText(text, fontSize, Math.max(x1 - x0 - sideRoom(fontSize), 6 * fontSize), most);
  const area = ontoPage([x0, y0, x0 + width, Math.max(y0 + height, y1)], [pageWidth, pageHeight]);
  return (
    <textarea
      {...EDITOR_PROPS}
      ref={field}
      className="annot-text-editor"
      aria-label={label}
      dir="auto"
      wrap={width < most ? 'off' : 'soft'}
      spellCheck
      style={{
        ...pctRect(page, area),
        font: `${fontSize * scale}px/${LINE_HEIGHT} ${TEXT_FONT}`,
        color: rgbToHex(color),
        padding: `${BOX_PADDING.top * scale}px ${BOX_PADDING.side * scale}px`,
      }}
      value={text}
      onChange={event => setText(event.target.value)}
      onKeyDown={editorKeys(dismiss, commit)}
      onBlur={leave}
    />
  );
}

/** Draws the component again once the fonts of its text are there to be measured. */
function useTextFonts(text: string): void {
  const [, setLoaded] = useState('');
  useEffect(() => void textFontsLoaded(text).then(() => setLoaded(text)), [text]);
}
