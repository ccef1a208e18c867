// The context menu of a page: what plugins have added for the page and for the document.
import { useState, type MouseEvent } from 'react';
import { reporting } from '../../host/Listeners';
import type { ContextMenuItem } from '../../host/types';
import { ContextMenu } from '../../kit/ContextMenu';
import { host } from '../../state/host';
import { reportFailure } from '../../state/ui';

export function usePageMenu() {
  const [open, setOpen] = useState<{ x: number; y: number; items: ContextMenuItem[] }>();
  const close = () => setOpen(undefined);

  function onContextMenu(event: MouseEvent) {
    const items = ['page', 'document'].flatMap(target => host.menus.get(target) ?? []);
    if (event.defaultPrevented || !items.length) return;
    event.preventDefault();
    setOpen({ x: event.clientX, y: event.clientY, items });
  }

  function choose(item: ContextMenuItem) {
    close();
    reporting(reportFailure, () => item.run());
  }

  const menu = open && (
    <ContextMenu x={open.x} y={open.y} onClose={close} label="Page">
      {open.items.map((item, index) => (
        <button key={index} type="button" role="menuitem" onClick={() => choose(item)}>
          {item.label}
        </button>
      ))}
    </ContextMenu>
  );
  return { onContextMenu, menu };
}
