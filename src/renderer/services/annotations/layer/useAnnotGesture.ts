// Feeds a move or a resize from the pointer, and sends it at the release.
import { useCallback, useEffect, useRef, useState, type PointerEvent } from 'react';
import type { Point } from '../../../../shared/pageSpaces';
import { pageSize, type ResizeHandle } from '../../../geometry';
import type { PageGeometry } from '../../../host/types';
import { isClick } from '../../../kit/presses';
import { sameRef, select, showTransformed, useAnnots, type Annotation } from '../store/annotationStore';
import { transformAnnotation } from '../store/changes';
import { isMovable } from '../store/descriptions';
import { beginGesture, dragTo, type AnnotGesture } from './gesture';

/** In milliseconds. The inspector moves the page, and a double-click has to end on what it began on. */
const DOUBLE_CLICK = 400;

export type BeginGesture = (event: PointerEvent, item: Annotation, handle?: ResizeHandle) => void;

export function useAnnotGesture(page: PageGeometry, pointOf: (event: PointerEvent) => Point<'shown'>) {
  const [gesture, show] = useState<AnnotGesture>();
  const current = useRef<AnnotGesture>(undefined);
  /** Opening the inspector may move the page under a pointer that is held still, so it waits. */
  const toInspect = useRef<Annotation>(undefined);
  const inspecting = useRef<ReturnType<typeof setTimeout>>(undefined);
  const set = (next?: AnnotGesture) => show((current.current = next));

  // Who has gone on to another mode or document meanwhile has no use for the inspector there.
  useEffect(() => () => clearTimeout(inspecting.current), []);

  const isUnderWay = gesture !== undefined;
  useEffect(() => {
    if (!isUnderWay) return;
    const onKeyDown = ({ key }: KeyboardEvent) => key === 'Escape' && cancel();
    window.addEventListener('keydown', onKeyDown, true);
    return () => window.removeEventListener('keydown', onKeyDown, true);
  }, [isUnderWay]);

  const begin = useCallback<BeginGesture>(
    (event, item, handle) => {
      if (event.button !== 0) return;
      event.preventDefault();
      event.stopPropagation();
      // Else Delete and the arrows would go on acting on the field that was typed in last.
      event.currentTarget.closest<HTMLElement>('.viewer')?.focus({ preventScroll: true });
      // A press that follows at once may be a drag, and has it wait anew.
      clearTimeout(inspecting.current);
      if (!sameRef(item, useAnnots.getState().selected)) toInspect.current = item;
      select(item);
      event.currentTarget.setPointerCapture(event.pointerId);
      if (isMovable(item)) set(beginGesture(item, pointOf(event), handle));
    },
    [pointOf],
  );

  function move(event: PointerEvent): void {
    if (current.current) set(dragTo(current.current, pointOf(event), event.shiftKey, [0, 0, ...pageSize(page)]));
  }

  function end(): void {
    const ended = current.current;
    if (toInspect.current) inspecting.current = setTimeout(inspect, DOUBLE_CLICK);
    set(undefined);
    if (!ended?.moved || isClick()) return;
    showTransformed(ended.ref, ended.matrix);
    void transformAnnotation(ended.ref, ended.matrix, ended.handle ? 'Resize comment' : 'Move comment');
  }

  function inspect(): void {
    const item = toInspect.current;
    toInspect.current = undefined;
    if (item && sameRef(item, useAnnots.getState().selected)) select(item, { inspector: true });
  }

  function cancel(): void {
    toInspect.current = undefined;
    set(undefined);
  }

  /** The press was the beginning of something else, such as scrolling by a finger. */
  function giveUp(): void {
    if (toInspect.current) select(null);
    cancel();
  }

  return { gesture, begin, move, end, giveUp };
}
