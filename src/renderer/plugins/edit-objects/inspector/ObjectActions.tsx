// The buttons that act on the selected objects: in the inspector, in their dialog and in their menu.
import {
  ArrowDown,
  ArrowUp,
  BringToFront,
  ClipboardPaste,
  Crop,
  FlipHorizontal2,
  FlipVertical2,
  ImageDown,
  Replace,
  RotateCcw,
  RotateCw,
  SendToBack,
  Trash2,
  Ungroup,
} from 'lucide-react';
import { useEffect, useRef, useSyncExternalStore } from 'react';
import type { ObjectAction, StackingDirection } from '../../../../shared/operations/objects';
import type { Icon } from '../../../host/types';
import { Button } from '../../../kit/Button';
import { holdTyping } from '../../../state/openEditors';
import { useUI } from '../../../state/ui';
import { KeysAhead } from '../../../viewer/edit-overlay/KeysAhead';
import type { Flip } from '../objectGeometry';
import { isPicture, type ObjectCapability, type ObjectItem } from '../objectItems';
import type { ObjectsController } from '../ObjectsController';
import { armPaste, beginCrop, extractPicture, replacePicture } from '../pictureActions';
import './inspector.css';

type Action = [label: string, icon: Icon, capability: ObjectCapability, act: () => unknown];

function actionsFor(controller: ObjectsController, items: ObjectItem[]): Action[] {
  const ids = items.map(item => item.id);
  const only = items.length === 1 ? items[0] : undefined;
  const edit = (action: ObjectAction) => () => controller.runEdit(page => controller.edit(action, page));
  const reorder = (direction: StackingDirection) => edit({ type: 'reorder', ids, direction });
  const turn = (degrees: number, flip?: Flip) => () =>
    controller.runEdit((page, now) => controller.rotate(page, now, degrees, flip));
  const forPicture: Action[] = [
    ['Replace image', Replace, 'replace', () => replacePicture(controller)],
    ['Replace from clipboard', ClipboardPaste, 'replace', () => armPaste(controller)],
    ['Crop image', Crop, 'crop', () => controller.run(() => beginCrop(controller))],
    ['Extract image', ImageDown, 'extract', () => extractPicture(controller)],
  ];
  const forForm: Action[] = [['Edit contents', Ungroup, 'editForm', edit({ type: 'expandForm', id: ids[0]! })]];
  return [
    ...(only && isPicture(only) ? forPicture : []),
    ['Rotate left', RotateCcw, 'move', turn(-90)],
    ['Rotate right', RotateCw, 'move', turn(90)],
    ['Flip horizontal', FlipHorizontal2, 'move', turn(0, 'horizontal')],
    ['Flip vertical', FlipVertical2, 'move', turn(0, 'vertical')],
    ['Bring to front', BringToFront, 'reorder', reorder('front')],
    ['Forward', ArrowUp, 'reorder', reorder('forward')],
    ['Backward', ArrowDown, 'reorder', reorder('backward')],
    ['Send to back', SendToBack, 'reorder', reorder('back')],
    ...(only?.kind === 'form' ? forForm : []),
    ['Delete object', Trash2, 'delete', edit({ type: 'delete', ids })],
  ];
}

/** The button is meant for what was clicked on the page right before, which isn't selected yet. Saving waits for it, as for keys. */
async function chooseBehindClick(controller: ObjectsController, label: string, capability: ObjectCapability): Promise<void> {
  const { promise: asked, resolve } = Promise.withResolvers<void>();
  const endHold = holdTyping(
    controller.page()!.docId,
    () => asked,
    () => {},
  );
  while (KeysAhead.current) await KeysAhead.current.whenOver;
  const items = controller.own();
  const [, , , act] = actionsFor(controller, items).find(([name]) => name === label) ?? [];
  if (!controller.reason(capability, items)) void act?.();
  endHold();
  resolve();
}

interface ObjectActionsProps {
  controller: ObjectsController;
  /** As the entries of a menu. */
  compact?: boolean;
  onChosen?(): void;
}

export function ObjectActions({ controller, compact, onChosen }: ObjectActionsProps) {
  useSyncExternalStore(controller.subscribe, controller.snapshot);
  const items = controller.own();
  return actionsFor(controller, items).map(([label, ActionIcon, capability, act]) => {
    const reason = controller.reason(capability, items);
    function choose(): void {
      onChosen?.();
      if (KeysAhead.current) void chooseBehindClick(controller, label, capability);
      else void act();
    }
    return (
      <Button
        key={label}
        role={compact ? 'menuitem' : undefined}
        disabled={Boolean(reason)}
        title={reason ?? label}
        onClick={choose}
      >
        <ActionIcon />
        {label}
      </Button>
    );
  });
}

export function ObjectActionsDialog({ controller }: { controller: ObjectsController }) {
  const version = useSyncExternalStore(controller.subscribe, controller.snapshot);
  const body = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // A crop happens on the page, which the dialog would keep from the pointer.
    if (controller.state.crop) return useUI.getState().request?.resolve(null);
    // A button loses the focus while it is disabled.
    if (controller.busy || body.current!.closest('.dialog')?.contains(document.activeElement)) return;
    body.current!.querySelector<HTMLElement>('button:enabled')?.focus();
  }, [controller, version]);
  return (
    <div ref={body} className="actions object-actions">
      <ObjectActions controller={controller} />
    </div>
  );
}
