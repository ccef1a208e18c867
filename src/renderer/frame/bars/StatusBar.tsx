// The bottom row: where the reader is, and the state of the document.
import { ChevronLeft, ChevronRight, ShieldCheck } from 'lucide-react';
import { useState } from 'react';
import { useFrame } from '../../app/frameStore';
import { IconButton } from '../../kit/Button';
import { NumberInput } from '../../kit/inputs';
import { useLongWork } from '../../state/longWork';
import { activeTab, showPage, useApp } from '../../state/store';
import type { DocumentTab } from '../../state/types';
import { useHasUnsavedWork } from '../../state/unsavedWork';
import { focusViewerByKey } from '../focusViewer';
import { sizeText } from './sizeText';
import './StatusBar.css';

export function StatusBar() {
  const tab = useApp(activeTab);
  const starting = useFrame(state => state.starting);
  const work = useLongWork(({ works }) => works[0]?.label);
  return (
    <footer className="status-bar">
      {tab ? (
        <DocumentStatus tab={tab} work={work} />
      ) : (
        <span className="ready">{starting ? 'Opening…' : (work ?? 'Ready')}</span>
      )}
      <span className="local">
        <ShieldCheck />
        Local workspace
      </span>
    </footer>
  );
}

function DocumentStatus({ tab: { info, page, layout }, work }: { tab: DocumentTab; work?: string }) {
  const { docId, pages, pageCount } = info;
  const isUnsaved = useHasUnsavedWork(docId);
  const shown = pages[page];
  return (
    <>
      <span className="pages">
        <IconButton label="Previous page" disabled={page === 0} onClick={() => showPage(docId, page - 1)}>
          <ChevronLeft />
        </IconButton>
        Page <PageField docId={docId} page={page} pageCount={pageCount} /> of {pageCount}
        <IconButton label="Next page" disabled={page === pageCount - 1} onClick={() => showPage(docId, page + 1)}>
          <ChevronRight />
        </IconButton>
      </span>
      {shown && <span>{sizeText(shown.width, shown.height)}</span>}
      <span className="work" aria-live="polite">
        {work}
      </span>
      <span className="layout">{layout.replace('-', ' ')}</span>
      <span>{isUnsaved ? 'Unsaved changes' : 'All changes saved'}</span>
    </>
  );
}

function PageField({ docId, page, pageCount }: { docId: string; page: number; pageCount: number }) {
  // What is typed stays as it is, also when it names no page, until the page changes otherwise or the field is left.
  const [typed, setTyped] = useState<{ text: string; page: number }>();

  function type(text: string): void {
    const number = Number(text);
    const exists = Number.isInteger(number) && number >= 1 && number <= pageCount;
    setTyped({ text, page: exists ? number - 1 : page });
    if (exists) showPage(docId, number - 1);
  }

  return (
    <NumberInput
      aria-label="Page number"
      min={1}
      max={pageCount}
      style={{ width: `${Math.max(3, String(pageCount).length) + 2}ch` }}
      value={typed?.page === page ? typed.text : page + 1}
      onFocus={event => event.target.select()}
      onChange={event => type(event.target.value)}
      onBlur={() => setTyped(undefined)}
      onKeyDown={event => event.key === 'Enter' && focusViewerByKey(event)}
    />
  );
}
