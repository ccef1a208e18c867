// Lets dragged pages land on the tab of another document, and brings a tab forward that they are held over.
import { switchToTab } from '../../app/tabs';
import type { Dispose } from '../../host/types';
import { copyPagesTo } from '../../services/pages/commands/insertFiles';
import {
  carriesPages,
  draggedPages,
  droppedPages,
  endPageDrag,
  tellPointer,
  type PageDrag,
} from '../../services/pages/drag/pageDrag';
import { groupedPlural } from '../../services/pages/pageTexts';
import { tabFor, useApp } from '../../state/store';
import type { DocumentTab } from '../../state/types';
import { reportFailure } from '../../state/ui';
import { toast } from '../../state/ui';

const TAB_HOLD_MS = 500;
const TARGET_MARK = 'organize-tab-target';

let hold: { element: Element; timer: ReturnType<typeof setTimeout> } | undefined;

const tabElementAt = (target: EventTarget | null) => (target instanceof Element ? target.closest('.document-tab') : null);

function documentOf(element: Element): DocumentTab | undefined {
  return useApp.getState().tabs[[...document.querySelectorAll('.document-tab')].indexOf(element)];
}

function releaseHold(): void {
  clearTimeout(hold?.timer);
  hold = undefined;
}

function holdOver(element: Element, docId: string): void {
  if (hold?.element === element) return;
  releaseHold();
  const timer = setTimeout(() => {
    releaseHold();
    if (draggedPages() && tabFor(docId)) switchToTab(docId);
  }, TAB_HOLD_MS);
  hold = { element, timer };
}

function finishDrag(): void {
  releaseHold();
  for (const marked of document.querySelectorAll(`.${TARGET_MARK}`)) marked.classList.remove(TARGET_MARK);
  endPageDrag();
  tellPointer(null);
}

function consume(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

function onDragOver(event: DragEvent): void {
  tellPointer(event);
  const element = tabElementAt(event.target);
  const drag = draggedPages();
  if (!element || !drag || !carriesPages(event.dataTransfer)) return releaseHold();
  consume(event);
  const docId = documentOf(element)?.info.docId;
  const isOther = docId !== drag.docId;
  event.dataTransfer!.dropEffect = isOther ? 'copy' : 'none';
  element.classList.toggle(TARGET_MARK, isOther);
  if (docId === undefined || docId === useApp.getState().activeId) releaseHold();
  else holdOver(element, docId);
}

function onDragLeave({ target, relatedTarget }: DragEvent): void {
  if (!relatedTarget) tellPointer(null);
  const element = tabElementAt(target);
  if (!element || element === tabElementAt(relatedTarget)) return;
  element.classList.remove(TARGET_MARK);
  if (hold?.element === element) releaseHold();
}

function onDrop(event: DragEvent): void {
  releaseHold();
  const element = tabElementAt(event.target);
  const drag = droppedPages(event.dataTransfer);
  // The list that takes this drop has yet to read the drag.
  if (!element || !drag) return void setTimeout(finishDrag);
  consume(event);
  finishDrag();
  const tab = documentOf(element);
  if (tab && tab.info.docId !== drag.docId) appendTo(tab, drag).catch(reportFailure);
}

async function appendTo({ info, file }: DocumentTab, drag: PageDrag): Promise<void> {
  const count = await copyPagesTo(drag.docId, drag.ids, info.docId, () => tabFor(info.docId)?.info.pageCount ?? 0);
  if (count) toast(`Copied ${groupedPlural(count, 'page')} to the end of ${file.name}.`);
}

/** Hears of every drag in the window before anything else does. */
export function watchTabDrops(): Dispose {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  document.addEventListener('dragenter', onDragOver, options);
  document.addEventListener('dragover', onDragOver, options);
  document.addEventListener('dragleave', onDragLeave, options);
  document.addEventListener('drop', onDrop, options);
  document.addEventListener('dragend', finishDrag, options);
  return () => {
    releaseHold();
    listening.abort();
  };
}
