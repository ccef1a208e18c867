// Dragging one row of the tree onto another.
import { useState, type ComponentProps, type DragEvent } from 'react';
import type { OutlineNode } from '../../../../shared/operations/outline';
import { contains, dropPosition, type DropPosition } from './tree';

const PICTURE_OFFSET = 16;

const positionOf = (event: DragEvent) => dropPosition(event, event.currentTarget.getBoundingClientRect());

export function useRowDrag(onDrop: (id: string, targetId: string, position: DropPosition) => void) {
  const [dragged, setDragged] = useState<OutlineNode>();
  const [drop, setDrop] = useState<{ id: string; position: DropPosition }>();

  function end(): void {
    setDragged(undefined);
    setDrop(undefined);
  }

  function asSource(node: OutlineNode): ComponentProps<'li'> {
    return {
      draggable: true,
      onDragStart({ dataTransfer, currentTarget }) {
        // Beside the pointer: a picture of the whole row would cover the mark that tells where it will land.
        dataTransfer.setDragImage(currentTarget.querySelector('.cut')!, -PICTURE_OFFSET, -PICTURE_OFFSET);
        dataTransfer.effectAllowed = 'move';
        dataTransfer.setData('text/plain', node.title);
        setDragged(node);
      },
      onDragEnd: end,
    };
  }

  /** The dragged bookmark's own branch takes no drop, and shows none. */
  function asTarget({ id }: OutlineNode): ComponentProps<'li'> {
    if (!dragged || contains(dragged, id)) return {};
    function onDragOver(event: DragEvent): void {
      event.preventDefault();
      setDrop({ id, position: positionOf(event) });
    }
    return {
      className: drop?.id === id ? `drop-${drop.position}` : undefined,
      onDragEnter: onDragOver,
      onDragOver,
      onDragLeave(event) {
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setDrop(now => (now?.id === id ? undefined : now));
      },
      onDrop(event) {
        event.preventDefault();
        end();
        onDrop(dragged.id, id, positionOf(event));
      },
    };
  }

  return { draggedId: dragged?.id, asSource, asTarget };
}
