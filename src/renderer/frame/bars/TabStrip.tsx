// One tab for each open document. They share the room, and the strip scrolls when that is used up.
import { FileText, X } from 'lucide-react';
import { useRef, type DragEvent, type KeyboardEvent } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { closeTab } from '../../app/closeTab';
import { moveTab, switchToTab } from '../../app/tabs';
import { IconButton } from '../../kit/Button';
import { Tabs } from '../../kit/groups';
import { tabFor, useApp } from '../../state/store';
import { reportFailure } from '../../state/ui';
import { focusViewerByKey } from '../focusViewer';
import './TabStrip.css';
import { useResize } from '../../kit/useResize';
import { useHasUnsavedWork } from '../../state/unsavedWork';

/** The drag's data is the document id. */
const TAB_DRAG = 'application/x-pellix-tab';
/** Narrower tabs show no file icon. */
const ROOMY_TAB = 130;
const MIDDLE_BUTTON = 1;

export function TabStrip() {
  const docIds = useApp(useShallow(state => state.tabs.map(tab => tab.info.docId)));
  const activeId = useApp(state => state.activeId);
  const strip = useRef<HTMLDivElement>(null);
  useResize(strip, fitTabs, [activeId, ...docIds].join());
  return (
    <Tabs
      ref={strip}
      className="tab-strip"
      aria-label="Open documents"
      onScroll={event => markHiddenEnds(event.currentTarget)}
      onWheel={event => event.currentTarget.scrollBy(event.deltaY, 0)}
    >
      {docIds.map(docId => (
        <DocumentTab key={docId} docId={docId} selected={docId === activeId} />
      ))}
    </Tabs>
  );
}

function fitTabs(strip: HTMLElement): void {
  strip.classList.toggle(
    'crowded',
    [...strip.children].some(tab => tab.clientWidth < ROOMY_TAB),
  );
  strip.querySelector('[aria-selected="true"]')?.scrollIntoView({ inline: 'nearest', block: 'nearest' });
  markHiddenEnds(strip);
}

function markHiddenEnds(strip: HTMLElement): void {
  strip.classList.toggle('more-before', strip.scrollLeft > 1);
  strip.classList.toggle('more-after', strip.scrollLeft + strip.clientWidth < strip.scrollWidth - 1);
}

function DocumentTab({ docId, selected }: { docId: string; selected: boolean }) {
  const name = useApp(state => tabFor(docId, state)?.file.name);
  const isUnsaved = useHasUnsavedWork(docId);
  const close = () => closeTab(docId).catch(reportFailure);
  return (
    <div
      role="tab"
      className="document-tab"
      aria-label={name}
      aria-selected={selected}
      tabIndex={selected ? 0 : -1}
      draggable
      onClick={() => switchToTab(docId)}
      onAuxClick={event => event.button === MIDDLE_BUTTON && close()}
      onKeyDown={onTabKey}
      onDragStart={event => event.dataTransfer.setData(TAB_DRAG, docId)}
      onDragEnter={acceptTabDrag}
      onDragOver={acceptTabDrag}
      onDrop={event => moveTab(event.dataTransfer.getData(TAB_DRAG), docId)}
    >
      <FileText />
      <span className="cut" title={name}>
        {name}
      </span>
      {isUnsaved && <span className="dirty" role="img" aria-label="Unsaved changes" />}
      <IconButton
        label={`Close ${name}`}
        tabIndex={selected ? 0 : -1}
        onClick={event => {
          event.stopPropagation();
          void close();
        }}
      >
        <X />
      </IconButton>
    </div>
  );
}

function acceptTabDrag(event: DragEvent): void {
  if (event.dataTransfer.types.includes(TAB_DRAG)) event.preventDefault();
}

/** The arrows bring the neighbours to the front, and Enter goes into the document. */
function onTabKey(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget: tab } = event;
  if (key === 'Enter' && target === tab) return focusViewerByKey(event);
  const { firstElementChild: first, lastElementChild: last } = tab.parentElement!;
  const byKey: Record<string, Element | null> = {
    ArrowLeft: tab.previousElementSibling ?? last,
    ArrowRight: tab.nextElementSibling ?? first,
    Home: first,
    End: last,
  };
  const next = byKey[key];
  if (!(next instanceof HTMLElement)) return;
  next.focus();
  next.click();
}
