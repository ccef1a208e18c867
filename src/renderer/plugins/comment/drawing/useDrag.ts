// A drag on the empty page, as handlers for the annotation layer.
import { useRef, useState, type PointerEvent } from 'react';
import type { Point } from '../../../../shared/pageSpaces';
import { isClick } from '../../../kit/presses';

type Place = Point<'shown'>;
export interface Drag {
  from: Place;
  to: Place;
}

/** `withShift` moves the drag's end while Shift is held. */
export function useDrag(onRelease: (drag: Drag, releasedAt: Place) => void, withShift?: (from: Place, to: Place) => Place) {
  const [drag, show] = useState<Drag>();
  const current = useRef<Drag>(undefined);
  const set = (next?: Drag) => show((current.current = next));
  const handlers = {
    onBackgroundDown: (point: Place) => set({ from: point, to: point }),
    onBackgroundMove(point: Place, { shiftKey }: PointerEvent) {
      const from = current.current?.from ?? point;
      set({ from, to: shiftKey && withShift ? withShift(from, point) : point });
    },
    onBackgroundUp(point: Place) {
      const { from, to } = current.current ?? {};
      if (from && to) onRelease({ from, to: isClick() ? from : to }, isClick() ? from : point);
      set(undefined);
    },
    onBackgroundCancel: () => set(undefined),
  };
  return { drag, handlers };
}
