// Makes a list of pages take drops at its gaps: its own pages move, those of other documents and of files are inserted.
import { useEffect, useEffectEvent, useRef, useState, type DragEvent as ReactDragEvent, type RefObject } from 'react';
import { shallow } from 'zustand/shallow';
import { queueOf } from '../../../state/engine';
import { reportFailure } from '../../../state/ui';
import { heldGap } from '../commands/heldGap';
import { copyPagesTo, insertFiles } from '../commands/insertFiles';
import { movePages } from '../commands/movePages';
import { notifyCopied } from '../commands/pageClipboard';
import { readDroppedFiles } from '../commands/sourceFiles';
import { selectionOf, selectionToCome, selectPages } from '../store';
import { edgeScroller } from './edgeScroller';
import { acceptsDrop, draggedPages, droppedPages, endPageDrag, onDragPointer, usePageDrag, type PageDrag } from './pageDrag';

export type Pointer = Pick<MouseEvent, 'clientX' | 'clientY'>;

interface ListDropOptions<Mark> {
  docId: string;
  scroller: RefObject<HTMLElement | null>;
  /** How near to an edge a drag scrolls the list, in pixels. */
  band: number;
  /** Whether it goes on scrolling while the drag is held above or below the list. */
  scrollsFromOutside: boolean;
  markAt(pointer: Pointer): Mark;
  /** Told after a drop, with the pages of this document that it has moved. */
  onDropped(moved: number[]): void;
}

/** Pages win over files. Answers the pages that have moved within the document. */
async function dropAt(docId: string, gap: () => number, drag: PageDrag | null, files: File[]): Promise<number[]> {
  const queue = queueOf(docId);
  if (drag?.docId === docId) {
    const haveMoved = await queue.changeAll(turn => {
      // With a key held that adds to what is selected, the press has left that as it was.
      if (!selectionOf(docId).ids.includes(drag.ids[0]!)) selectPages(docId, drag.ids);
      return movePages(docId, drag.ids, gap(), turn);
    });
    return haveMoved ? drag.ids : [];
  }
  if (drag) {
    const count = await copyPagesTo(drag.docId, drag.ids, docId, gap);
    if (count) notifyCopied(count);
  } else {
    const reading = readDroppedFiles(files);
    await queue.changeAll(async turn => {
      const select = selectionToCome(docId);
      return insertFiles(docId, gap(), await reading, { turn, select });
    });
  }
  return [];
}

/** For measuring from outside. */
function publishHandlingTimes(list: HTMLElement, times: number[]): void {
  const total = times.reduce((sum, time) => sum + time, 0);
  list.dataset.dragEvents = String(times.length);
  list.dataset.dragWorstMs = times.reduce((worst, time) => Math.max(worst, time), 0).toFixed(1);
  list.dataset.dragMeanMs = (total / (times.length || 1)).toFixed(1);
}

/** The handlers belong on the scrolling element. There is a mark while a drop is possible. */
export function useListDrop<Mark extends { gap: number }>(options: ListDropOptions<Mark>) {
  const { docId, scroller, band, scrollsFromOutside, markAt, onDropped } = options;
  const [mark, setMark] = useState<Mark>();
  /** Known while the drag is over the list. */
  const pointer = useRef<Pointer>(undefined);
  const handlingTimes = useRef<number[]>([]);

  function placeMark(at: Pointer | undefined): void {
    pointer.current = at;
    const next = at && markAt(at);
    setMark(now => (shallow(now, next) ? now : next));
  }
  const onScrolled = useEffectEvent(() => placeMark(pointer.current));
  const onGone = useEffectEvent(() => placeMark(undefined));

  useEffect(() => {
    const list = scroller.current!;
    const edges = edgeScroller(list, () => onScrolled(), band);
    function follow(event: DragEvent | null): void {
      if (!event) onGone();
      if (event && acceptsDrop(event.dataTransfer) && isWithin(list, event, scrollsFromOutside)) edges.at(event.clientY);
      else edges.stop();
    }
    const stops = [
      edges.stop,
      onDragPointer(follow),
      usePageDrag.subscribe(drag => (drag ? (handlingTimes.current = []) : follow(null))),
    ];
    return () => stops.forEach(stop => stop());
  }, [scroller, band, scrollsFromOutside]);

  function onDragOver(event: ReactDragEvent): void {
    if (!acceptsDrop(event.dataTransfer)) return;
    const start = performance.now();
    event.preventDefault();
    event.stopPropagation();
    event.dataTransfer.dropEffect = draggedPages()?.docId === docId ? 'move' : 'copy';
    placeMark({ clientX: event.clientX, clientY: event.clientY });
    handlingTimes.current.push(performance.now() - start);
  }

  function onDragLeave({ currentTarget, relatedTarget }: ReactDragEvent): void {
    if (!currentTarget.contains(relatedTarget as Node | null)) placeMark(undefined);
  }

  function onDrop(event: ReactDragEvent<HTMLElement>): void {
    if (!acceptsDrop(event.dataTransfer)) return;
    event.preventDefault();
    const drag = droppedPages(event.dataTransfer);
    placeMark(undefined);
    publishHandlingTimes(event.currentTarget, handlingTimes.current.splice(0));
    endPageDrag();
    const files = [...event.dataTransfer.files];
    dropAt(docId, heldGap(docId, markAt(event).gap), drag, files).then(onDropped, reportFailure);
  }

  return { mark, handlers: { onDragEnter: onDragOver, onDragOver, onDragLeave, onDrop } };
}

function isWithin(list: HTMLElement, { clientX, clientY }: Pointer, wholeColumn: boolean): boolean {
  const { left, right, top, bottom } = list.getBoundingClientRect();
  return clientX >= left && clientX <= right && (wholeColumn || (clientY >= top && clientY <= bottom));
}
