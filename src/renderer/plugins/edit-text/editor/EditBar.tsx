// The bar of an open editor: the move grip, Apply and Cancel, and its notice.
import { Check, GripVertical, X } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { createPortal } from 'react-dom';
import { toolbarDock } from '../../../frame/toolbarDock';
import { Button, IconButton } from '../../../kit/Button';
import { classNames } from '../../../kit/classNames';
import type { PlacedBar } from '../bar-placement/useBarPlace';
import type { TextSession } from '../session/TextSession';
import type { TextEditing } from '../TextEditing';
import type { GripHandlers } from './useGrips';

interface EditBarProps {
  editing: TextEditing;
  session: TextSession;
  bar: PlacedBar;
  moveGrip: GripHandlers;
}

export function EditBar({ editing, session, bar: { ref, place, style }, moveGrip }: EditBarProps) {
  /** Plain keys are no commands of the window here, and letters go on into the text. A blank presses the button. */
  function onKeyDown(event: KeyboardEvent): void {
    const isCommand = event.ctrlKey || event.metaKey;
    if (!isCommand) event.stopPropagation();
    if (event.key === 'Escape') void session.commit();
    if (isCommand || event.altKey || [...event.key].length > 1 || event.key === ' ' || !session.surface) return;
    event.preventDefault();
    session.surface.type([new KeyboardEvent('keydown', event.nativeEvent)]);
  }
  const dock = place?.slot === 'docked' ? toolbarDock() : null;
  const bar = (
    <div
      ref={ref}
      role="toolbar"
      aria-label="Text editor"
      className={classNames('page-bar text-bar', place?.column && 'column', dock && 'docked')}
      style={dock ? undefined : style}
      onMouseDown={event => event.preventDefault()}
      onKeyDown={onKeyDown}
    >
      <div dir={session.paragraph?.direction}>
        <IconButton label="Move paragraph" title="Drag to move text" className="move-grip" {...moveGrip}>
          <GripVertical />
        </IconButton>
        <Button className="primary" aria-label="Apply" title="Apply (Ctrl+Enter)" onClick={() => session.commit()}>
          <Check />
          <span>Apply</span>
        </Button>
        <Button className="quiet" aria-label="Cancel" title="Cancel" onClick={() => session.editing && editing.close(session)}>
          <X />
          <span>Cancel</span>
        </Button>
      </div>
      {session.notice && <p role="status">{session.notice}</p>}
    </div>
  );
  return dock ? createPortal(bar, dock) : bar;
}
