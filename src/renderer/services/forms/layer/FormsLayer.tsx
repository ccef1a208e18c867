// The controls that lie over a page's form fields. They are see-through: the values are part of the page's picture.
import { PenLine } from 'lucide-react';
import { useRef } from 'react';
import { pctRect, usePageScale } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { hasControl, useForms, type Widget } from '../formsStore';
import { DropDown, ListBox, TextField, ToggleField, type ControlProps } from './controls';
import './FormsLayer.css';

/** What the layer needs to offer "Sign here". */
export interface Signing {
  sign(widget: Widget): void;
  holdsPicture(widget: Widget): boolean;
}

export function FormsLayer({ page, signing }: { page: PageGeometry; signing?: Signing }) {
  const element = useRef<HTMLDivElement>(null);
  const scale = usePageScale(element, page);
  const highlight = useForms(state => state.highlight);
  const widgets = useForms(state => state.widgets);
  const own = widgets.filter(widget => widget.pageId === page.pageId && widget.docId === page.docId && hasControl(widget));
  return (
    <div
      ref={element}
      className="forms-layer pellix-passive"
      data-highlight={highlight}
      onPointerDown={press => press.stopPropagation()}
    >
      {own.map(widget => (
        <Control key={widget.id} widget={widget} page={page} scale={scale} signing={signing} />
      ))}
    </div>
  );
}

function Control({ signing, ...props }: ControlProps & { signing?: Signing }) {
  const { widget, page } = props;
  switch (widget.type) {
    case 'text':
      return <TextField {...props} />;
    case 'checkbox':
    case 'radio':
      return <ToggleField {...props} />;
    case 'combobox':
      return widget.editable ? <TextField {...props} /> : <DropDown {...props} />;
    case 'listbox':
      return <ListBox {...props} />;
    default:
      return signing && !widget.signed && <SignHere widget={widget} page={page} signing={signing} />;
  }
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
