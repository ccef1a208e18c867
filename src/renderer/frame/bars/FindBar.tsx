// The row below the viewer in which the user searches the document.
import { ChevronDown, ChevronUp, Search, X } from 'lucide-react';
import { useLayoutEffect, useRef, type KeyboardEvent } from 'react';
import { brokenPagesText, pageCountText, pageNumbersText } from '../../../shared/plural';
import { closeFind, stepHit } from '../../app/find';
import { useFrame } from '../../app/frameStore';
import { IconButton } from '../../kit/Button';
import { typeHeldKeys } from '../../kit/dialogs/keysForDialog';
import { Check } from '../../kit/forms';
import { Toolbar } from '../../kit/groups';
import { hiddenWordsText } from '../../services/hidden-words/hiddenWordsText';
import { useHiddenWords } from '../../services/hidden-words/useHiddenWords';
import { useApp } from '../../state/store';
import './FindBar.css';
import { focusLineToRead } from '../focusViewer';

export function FindBar() {
  const caseSensitive = useApp(state => state.caseSensitive);
  const wholeWord = useApp(state => state.wholeWord);
  const hitCount = useApp(state => state.hits.length);
  const hitIndex = useApp(state => state.hitIndex);
  const searching = useFrame(state => state.searching);
  const unsearched = useFrame(state => state.unsearched);
  const broken = useFrame(state => state.broken);
  const otherwise = useFrame(state => state.otherwise);
  return (
    <div className="find-bar" role="search" onKeyDown={closeOnEscape}>
      <Search />
      <FindField />
      <span className="count" aria-live="polite">
        {hitCount > 0 ? `${hitIndex + 1} of ${hitCount}${searching ? ' so far' : ''}` : searching ? 'Searching…' : '0 results'}
      </span>
      {Object.keys(otherwise).length > 0 && (
        <span className="unsearched cut" role="status" title={otherwiseText(otherwise)}>
          {otherwiseText(otherwise)}
        </span>
      )}
      {unsearched > 0 && (
        <span className="unsearched cut" role="status">
          {pageCountText(unsearched)} could not be searched
        </span>
      )}
      {broken > 0 && (
        <span className="unsearched cut" role="status">
          {brokenPagesText(broken)}
        </span>
      )}
      <HiddenWordsNotice />
      <Check label="Case" checked={caseSensitive} onChange={caseSensitive => useApp.setState({ caseSensitive })} />
      <Check label="Word" checked={wholeWord} onChange={wholeWord => useApp.setState({ wholeWord })} />
      <Toolbar label="Matches">
        <IconButton label="Previous match" disabled={hitCount === 0} onClick={() => stepHit(-1)}>
          <ChevronUp />
        </IconButton>
        <IconButton label="Next match" disabled={hitCount === 0} onClick={() => stepHit(1)}>
          <ChevronDown />
        </IconButton>
        <IconButton label="Close find" onClick={close}>
          <X />
        </IconButton>
      </Toolbar>
    </div>
  );
}

/** A letterhead is told only where it may hold what was not found. */
function HiddenWordsNotice() {
  const docId = useApp(state => state.activeId ?? '');
  const hasQuery = useApp(state => state.query !== '');
  const hasHits = useApp(state => state.hits.length > 0);
  const searching = useFrame(state => state.searching);
  const { hidden } = useHiddenWords(docId, hasQuery && !searching);
  const told = new Map([...hidden].filter(([, words]) => words !== 'few' || !hasHits));
  if (!hasQuery || !told.size) return null;
  return (
    <span className="unsearched cut" role="status" title={hiddenWordsText(told)}>
      {hiddenWordsText(told)}
    </span>
  );
}

/** "Spelled otherwise: “Dvořák” on page 1, “dvorák” on pages 3, 5". */
function otherwiseText(otherwise: Record<string, number[]>): string {
  const places = Object.entries(otherwise).map(
    ([words, pages]) => `“${words}” on ${pages.length === 1 ? 'page' : 'pages'} ${pageNumbersText(pages)}`,
  );
  return `Spelled otherwise: ${places.join('; ')}`;
}

function FindField() {
  const query = useApp(state => state.query);
  const findRequests = useFrame(state => state.findRequests);
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    field.current!.focus();
    field.current!.select();
    queueMicrotask(typeHeldKeys);
  }, [findRequests]);
  return (
    <input
      ref={field}
      aria-label="Find text"
      placeholder="Find in document"
      spellCheck={false}
      data-own-undo
      value={query}
      onChange={event => useApp.setState({ query: event.target.value })}
      onKeyDown={stepOnEnter}
    />
  );
}

function stepOnEnter(event: KeyboardEvent): void {
  if (event.key === 'Enter' && !event.nativeEvent.isComposing) stepHit(event.shiftKey ? -1 : 1);
}

function closeOnEscape(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
  event.stopPropagation();
  close();
}

function close(): void {
  closeFind();
  focusLineToRead();
}
