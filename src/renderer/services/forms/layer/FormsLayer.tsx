// The controls that lie over a page's form fields. They are see-through: the values are part of the page's picture.
import { PenLine } from 'lucide-react';
import { memo, useEffect, useMemo, useRef, useState } from 'react';
import type { TextLine } from '../../../../shared/operations/core';
import { PRIORITY } from '../../../engine-client/priorities';
import { pctRect, usePageScale } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { engine } from '../../../state/engine';
import { textFontsLoaded } from '../../annotations/editors/textBoxes';
import { hasControl, useForms, type Widget } from '../formsStore';
import { DropDown, ListBox, TextField, ToggleField, type ControlProps } from './controls';
import './FormsLayer.css';
import { wordsBeside } from './wordsBeside';

/** What the layer needs to offer "Sign here". */
export interface Signing {
  sign(widget: Widget): void;
  holdsPicture(widget: Widget): boolean;
}

export function FormsLayer({ page, signing }: { page: PageGeometry; signing?: Signing }) {
  const element = useRef<HTMLDivElement>(null);
  const scale = usePageScale(element, page);
  const highlight = useForms(state => state.highlight);
  useEffect(() => void textFontsLoaded(''), []);
  const widgets = useForms(state => state.widgets);
  const lines = useLines(page);
  const own = widgets.filter(widget => widget.pageId === page.pageId && widget.docId === page.docId && hasControl(widget));
  const places = JSON.stringify(own.map(({ id, type, rect, name }) => ({ id, type, rect, name })));
  const words = useMemo(() => wordsBeside(JSON.parse(places), lines), [places, lines]);
  return (
    <div
      ref={element}
      className="forms-layer pellix-passive"
      data-highlight={highlight}
      onPointerDown={press => press.stopPropagation()}
    >
      {own.map(widget =>
        widget.type === 'signature' ? (
          signing && !widget.signed && <SignHere key={widget.id} widget={widget} page={page} signing={signing} />
        ) : (
          <Control key={widget.id} widget={widget} page={page} scale={scale} words={words.get(widget.id)} />
        ),
      )}
    </div>
  );
}

function ControlOfKind(props: ControlProps) {
  const { type, editable } = props.widget;
  if (type === 'checkbox' || type === 'radio') return <ToggleField {...props} />;
  if (type === 'listbox') return <ListBox {...props} />;
  return type === 'combobox' && !editable ? <DropDown {...props} /> : <TextField {...props} />;
}

/** Every listing brings all widgets anew, and nearly all of them as they were. */
const Control = memo(ControlOfKind, (before, now) => JSON.stringify(before) === JSON.stringify(now));

/** None until they are read, and where they can't be. */
function useLines({ docId, pageId }: PageGeometry): TextLine[] {
  const [found, setFound] = useState<TextLine[]>([]);
  useEffect(() => {
    const run = new AbortController();
    engine.call('core.text', { docId, pageId }, { priority: PRIORITY.text, signal: run.signal }).then(
      ({ lines }) => setFound(lines),
      () => {},
    );
    return () => run.abort();
  }, [docId, pageId]);
  return found;
}

function SignHere({ widget, page, signing }: { widget: Widget; page: PageGeometry; signing: Signing }) {
  return (
    <button
      type="button"
      className="sign-here"
      data-holds-picture={signing.holdsPicture(widget)}
      style={pctRect(page, widget.rect)}
      onClick={() => signing.sign(widget)}
    >
      <PenLine size={14} />
      Sign here
    </button>
  );
}
