// The layer over a page through which a tool picks, moves and types into annotations, and hears of the empty page.
import { useCallback, useEffect, useMemo, useRef, type MouseEvent, type PointerEvent, type ReactNode } from 'react';
import type { Point, Quad } from '../../../../shared/pageSpaces';
import { eventToP, usePageScale } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { activeTab } from '../../../state/store';
import { speak, toast } from '../../../state/ui';
import { besideFound, useEnterAsClick } from '../../../viewer/input/useEnterAsClick';
import { pageIndexOf } from '../../../viewer/pageElements';
import { NewNotePopup, NotePopup } from '../editors/NotePopup';
import { NewTextEditor, TextEditor } from '../editors/TextEditor';
import { findItem, isOnPage, NOTHING_CHOSEN, useAnnots, type Annotation } from '../store/annotationStore';
import './AnnotLayer.css';
import { HitAreas } from './HitAreas';
import { SelectionFrame } from './SelectionFrame';
import { useAnnotGesture } from './useAnnotGesture';

interface AnnotLayerProps {
  page: PageGeometry;
  /** Which annotations can be picked; none without it. */
  selectable?(item: Annotation): boolean;
  /** Whether the layer takes the pointer on the empty page, for the handlers below. */
  capture?: boolean;
  onBackgroundDown?(point: Point<'shown'>, event: PointerEvent): void;
  /** `points` are all that the pointer has passed since the last call. */
  onBackgroundMove?(point: Point<'shown'>, event: PointerEvent, points: Point<'shown'>[]): void;
  onBackgroundUp?(point: Point<'shown'>, event: PointerEvent): void;
  /** For a tool that needs only one point: a release on the empty page, or Enter, after which it may be where the thing begins. */
  onPlace?(point: Point<'shown'>, isBeginning?: boolean): void;
  /** For a tool that marks words: Enter gives it those that were found. */
  onFound?(words: Quad<'shown'>[]): void;
  /** The system has taken the pointer away in the middle of a press. */
  onBackgroundCancel?(): void;
  onBackgroundDoubleClick?(point: Point<'shown'>): void;
  onHover?(point: Point<'shown'>): void;
  onLeave?(): void;
  /** Lies below the annotations; the children lie above them. */
  underlay?: ReactNode;
  children?: ReactNode;
}

const FIND_FIRST = 'Find the words first. Enter then marks them.';

export function AnnotLayer({ page, selectable, capture = false, underlay, children, ...on }: AnnotLayerProps) {
  const element = useRef<HTMLDivElement>(null);
  const isPressed = useRef(false);
  const scale = usePageScale(element, page);
  const pointOf = useCallback((event: { clientX: number; clientY: number }) => eventToP(page, event, element.current!), [page]);
  const { gesture, begin, move, end, giveUp } = useAnnotGesture(page, pointOf);
  useEnterAsClick(element, place => {
    on.onPlace?.(pointOf(place), place.found !== undefined);
    if (place.found) on.onFound?.(place.found);
    else if (on.onFound) toast(FIND_FIRST);
  });
  const [isPlacing, isMarking, isDrawing] = [on.onPlace, on.onFound, on.onBackgroundDown].map(does => does !== undefined);
  /** The tool that selects marks words, too, but what is selected can be reached by keys. */
  const isSelecting = selectable !== undefined;
  useEffect(() => {
    if (isSelecting || !(isPlacing || isMarking || isDrawing) || pageIndexOf(element.current!) !== activeTab()?.page) return;
    const isFound = besideFound(element.current!) !== undefined;
    if (isMarking) speak(isFound ? 'Enter marks the words that you have found.' : FIND_FIRST);
    else if (!isPlacing) speak('This tool needs a pointer.');
    else speak(`Enter places it ${isFound ? 'beside the words that you have found' : 'in the middle of the view'}.`);
  }, [isSelecting, isPlacing, isMarking, isDrawing]);

  const all = useAnnots(state => state.items);
  const items = useMemo(
    () => all.filter(item => isOnPage(item, page) && !item.hidden && selectable?.(item)),
    [all, page, selectable],
  );
  const selected = useAnnots(state => findItem(state.selected, items));

  function onPointerDown(event: PointerEvent): void {
    if (event.button !== 0 || event.target !== event.currentTarget) return;
    event.stopPropagation();
    // A tap ends with a press of the mouse, which would take the focus from what it has opened.
    if (event.pointerType === 'touch' && isDrawing && !isSelecting) event.preventDefault();
    event.currentTarget.setPointerCapture(event.pointerId);
    isPressed.current = true;
    // The second press of a double-click doesn't give up what the first has placed.
    useAnnots.setState(({ awaited }) => ({ ...NOTHING_CHOSEN, awaited }));
    on.onBackgroundDown?.(pointOf(event), event);
  }

  function onPointerMove(event: PointerEvent): void {
    move(event);
    if (!isPressed.current) return on.onHover?.(pointOf(event));
    const samples = event.nativeEvent.getCoalescedEvents?.() ?? [];
    const points = samples.length ? samples.map(pointOf) : [pointOf(event)];
    on.onBackgroundMove?.(points.at(-1)!, event, points);
  }

  function onPointerUp(event: PointerEvent): void {
    end();
    if (!isPressed.current) return;
    isPressed.current = false;
    on.onBackgroundUp?.(pointOf(event), event);
    if (event.pointerType !== 'touch') on.onPlace?.(pointOf(event));
  }

  /** Of a finger only a tap counts, and not what scrolls or stops the pages. The click also comes behind all that takes the focus. */
  function onClick(event: MouseEvent): void {
    const { pointerType } = event.nativeEvent as globalThis.PointerEvent;
    if (pointerType === 'touch' && event.target === event.currentTarget) on.onPlace?.(pointOf(event));
  }

  function onPointerCancel(): void {
    giveUp();
    if (isPressed.current) on.onBackgroundCancel?.();
    isPressed.current = false;
  }

  return (
    <div
      ref={element}
      className="annot-layer"
      data-capture={capture}
      data-draws={isDrawing && !isSelecting}
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onPointerUp={onPointerUp}
      onClick={onClick}
      onContextMenu={onClick} // a finger that is held for long makes no click
      onPointerCancel={onPointerCancel}
      onPointerLeave={on.onLeave}
      onDoubleClick={event => event.target === event.currentTarget && on.onBackgroundDoubleClick?.(pointOf(event))}
    >
      {underlay}
      <HitAreas page={page} items={items} selected={selected} begin={begin} />
      {selected && <SelectionFrame page={page} scale={scale} item={selected} gesture={gesture} begin={begin} />}
      <OpenEditors page={page} scale={scale} items={items} />
      {children}
    </div>
  );
}

function OpenEditors({ page, scale, items }: { page: PageGeometry; scale: number; items: Annotation[] }) {
  const editing = useAnnots(state => state.editing);
  const note = useAnnots(state => findItem(state.popup, items));
  const draft = useAnnots(state => (isOnPage(state.draft, page) ? state.draft : null));
  const box = findItem(editing, items);
  const draftKey = `${draft?.point} ${draft?.refusedText}`;
  return (
    <>
      {box && (
        <TextEditor
          key={`${box.id} ${editing?.refusedText}`}
          page={page}
          scale={scale}
          item={box}
          refusedText={editing?.refusedText}
        />
      )}
      {draft?.kind === 'freetext' && <NewTextEditor key={draftKey} page={page} scale={scale} draft={draft} />}
      {note && <NotePopup key={note.id} page={page} item={note} />}
      {draft?.kind === 'note' && <NewNotePopup key={draftKey} page={page} draft={draft} />}
    </>
  );
}
